import { useRef, useState } from 'react'
import type { AssetDetail, CreateAssetInput } from '../../../../shared/story/index.ts'
import { quillVane, useAction, useAppStore } from '../../../shell/index.ts'
import { type ReadRecord, readAssetRecord } from '../detail/use-asset-record.ts'
import { type AssetForm, withoutStored } from './asset-form.ts'
import { type CaughtUp, catchUp } from './catch-up.ts'
import { createAssetFromForm, updateAssetFromForm } from './save-asset.ts'

interface SavedAsset {
  /** Absent for a new one. */
  id: string | undefined
  /** What its form held at first. */
  opened: AssetForm
  openProjectId: string | undefined
  /** Called instead of a save when the author has rewritten texts whose latest words they have not seen. */
  onUnseen: (now: CaughtUp) => void
  /** Called with the asset as it is stored, also when something of it could not be saved. */
  onSaved: (asset: AssetDetail, isInNovel: boolean) => void
  /** Called when all but the picture is stored: what the author changes from then on is a change of that. */
  onLeftCover: (stored: ReadRecord) => void
}

/**
 * Saves what the form holds. An asset that was made before something failed is taken over by the next attempt; one that
 * somebody has deleted meanwhile is made once more, if the author wants that.
 */
export function useSavingAsset({
  id: storedId,
  opened,
  openProjectId,
  onUnseen,
  onSaved,
  onLeftCover,
}: SavedAsset) {
  const [isGone, setGone] = useState(false)
  const made = useRef<{ id: string; form: AssetForm }>(undefined)
  const savedCover = useRef<string>(undefined)
  const cover = useAction(async (assetId: string, stagedToken: string) => {
    if (savedCover.current === stagedToken) return true
    const { overQuota } = await quillVane.commitAssetCover({ assetId, stagedToken })
    savedCover.current = stagedToken
    if (overQuota) useAppStore.getState().notifyStorageBlocked()
    return true
  }, 'media.coverFailed')

  const saving = useAction(
    async (form: AssetForm, coverToken?: string) => {
      const known = made.current?.id ?? (isGone ? undefined : storedId)
      try {
        const id = known ?? (await create(form))
        if (made.current) {
          await updateAssetFromForm(id, made.current.form, withoutStored(form))
        } else {
          const stored = await quillVane.getAsset({ id })
          if (!stored) return noteGone()
          const now = catchUp(opened, form, stored)
          if (Object.keys(now.unseen).length > 0) {
            onUnseen(now)
            return false
          }
          await updateAssetFromForm(id, now.opened, now.form)
        }
        // Without its picture the rest is saved, and the author hears of it.
        const hasCover = !coverToken || (await cover.run(id, coverToken))
        const { asset } = await readAssetRecord(id, openProjectId)
        if (!asset) return noteGone()
        onSaved(asset, !openProjectId || form.linkedProjectId === openProjectId)
        if (hasCover) return true
        const stored = await readAssetRecord(id, form.linkedProjectId ?? undefined)
        if (!stored.asset) return noteGone()
        made.current = undefined
        setGone(false)
        onLeftCover({ ...stored, asset: stored.asset })
        return false
      } catch (error) {
        const asset = known && (await quillVane.getAsset({ id: known }).catch(() => undefined))
        if (asset === null) return noteGone()
        throw error
      }
    },
    storedId ? 'assets.workspace.updateAssetError' : 'assets.workspace.createAssetError',
  )

  /** The rest of the form is written as a change of what has been made. */
  async function create(form: AssetForm): Promise<string> {
    const { id } = await createAssetFromForm(form)
    const left: Omit<AssetForm, keyof CreateAssetInput> = {
      supplementarySettings: '',
      otherDetails: {},
      removesCover: false,
      linkedPlotlineIds: [],
      stateRows: [],
      knowledgeRows: [],
    }
    made.current = { id, form: { ...form, ...left } }
    return id
  }

  function noteGone(): false {
    made.current = undefined
    setGone(true)
    return false
  }

  return { ...saving, error: saving.error ?? cover.error, isGone }
}
