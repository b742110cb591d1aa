/*
 * Asks for confirmation and then deletes the given assets one by one. Those that went are reported
 * to the owner, and the dialog closes only when all are gone; otherwise it stays with an error,
 * and confirming again works on whatever assets the owner passes by then.
 */
import { useState } from 'react'
import type { AssetSummary } from '../../../../shared/story/index.ts'
import { ConfirmDialog, quillVane, useTranslation } from '../../../shell/index.ts'

interface AssetDeletionProps {
  assets: readonly AssetSummary[]
  /** Called for those that are gone, also when others could not be deleted. */
  onDeleted: (ids: ReadonlySet<string>) => void
  onClose: () => void
}

/** Asks before assets are gone for good, and again for those that would not go. */
export function AssetDeletion({ assets, onDeleted, onClose }: AssetDeletionProps) {
  const { t } = useTranslation()
  const [isPending, setPending] = useState(false)
  const [hasFailed, setFailed] = useState(false)

  const confirm = async () => {
    setPending(true)
    const deleted = new Set<string>()
    // A rejected deletion is passed over so that the rest are still tried; it shows only as an id
    // missing from the set.
    for (const { id } of assets) {
      await quillVane.deleteAsset({ id }).then(
        () => deleted.add(id),
        () => {},
      )
    }
    setPending(false)
    // With three assets and one failure the set holds 2, so the error appears and the dialog
    // stays.
    setFailed(deleted.size < assets.length)
    // Also called with an empty set when every deletion failed.
    onDeleted(deleted)
    if (deleted.size === assets.length) onClose()
  }
  return (
    <ConfirmDialog
      open
      title={
        assets.length === 1
          ? t('assets.workspace.deleteConfirm', { name: assets[0]!.name })
          : t('assets.workspace.batchDeleteConfirm', { count: assets.length })
      }
      description={[
        t('assets.workspace.deleteNote'),
        assets.some(({ scope }) => scope === 'global') && t('assets.workspace.deleteSharedNote'),
      ]
        .filter(Boolean)
        .join(' ')}
      confirmLabel={t('common.delete')}
      cancelLabel={t('common.cancel')}
      pending={isPending}
      error={hasFailed && t('assets.workspace.deleteFailed')}
      onConfirm={() => void confirm()}
      onCancel={onClose}
    />
  )
}
