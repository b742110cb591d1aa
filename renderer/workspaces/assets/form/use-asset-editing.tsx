import { type ReactNode, useRef, useState } from 'react'
import type { AssetType } from '../../../../shared/story/index.ts'
import { requireSignedInAccount, useAction } from '../../../shell/index.ts'
import { readAssetRecord } from '../detail/use-asset-record.ts'
import {
  CreateAssetWorkbenchDialog,
  type CreateAssetWorkbenchDialogProps,
  type WorkbenchSubject,
} from './asset-workbench-dialog.tsx'

interface AssetEditing {
  create: (type: AssetType) => void
  edit: (assetId: string) => void
  /** Why the form of an asset did not open. */
  error: string | undefined
  dialog: ReactNode
}

/** The form in which assets are made and changed, one at a time. */
export function useAssetEditing({
  project,
  ...library
}: Omit<CreateAssetWorkbenchDialogProps, 'subject' | 'onLeftCover' | 'onClose'>): AssetEditing {
  const [subject, setSubject] = useState<WorkbenchSubject>()
  const formsAskedFor = useRef(0)
  const opening = useAction(async (assetId: string) => {
    const mine = ++formsAskedFor.current
    const read = await readAssetRecord(assetId, project?.id)
    // A late answer would put itself under the form that the author has opened since.
    if (mine !== formsAskedFor.current) return
    // One that is gone leaves the list by itself.
    if (read.asset) setSubject({ record: { ...read, asset: read.asset } })
  }, 'assets.detail.loadFailed')
  return {
    create: (type) => {
      if (!requireSignedInAccount()) return
      formsAskedFor.current++
      setSubject({ type })
    },
    edit: (assetId) => {
      if (requireSignedInAccount()) void opening.run(assetId)
    },
    error: opening.error,
    dialog: subject && (
      <CreateAssetWorkbenchDialog
        {...library}
        project={project}
        subject={subject}
        onLeftCover={(record) => setSubject({ record })}
        onClose={() => setSubject(undefined)}
      />
    ),
  }
}
