/*
 * Asks for confirmation, withdraws one listing and tells the caller when that is done.
 */
import { ConfirmDialog, quillVane, useAction, useTranslation } from '../../../shell/index.ts'

interface WithdrawDialogProps {
  listingId: number
  onDone: () => void
  onCancel: () => void
}

/** Asks before a skill is no longer shared. */
export function WithdrawDialog({ listingId, onDone, onCancel }: WithdrawDialogProps) {
  const { t } = useTranslation()
  const withdrawing = useAction(async () => {
    await quillVane.unshareSkill({ sharedMarketplaceId: listingId })
    // Reached only once the withdrawal has succeeded. If it fails, the dialog stays open with the
    // error, and the author can confirm again or cancel.
    onDone()
  }, 'settings.skills.share.withdrawFailed')
  return (
    <ConfirmDialog
      open
      title={t('settings.skills.share.withdraw')}
      description={t('settings.skills.share.withdrawHint')}
      confirmLabel={t('settings.skills.share.withdraw')}
      cancelLabel={t('common.cancel')}
      pending={withdrawing.isPending}
      error={withdrawing.error}
      onConfirm={() => void withdrawing.run()}
      onCancel={onCancel}
    />
  )
}
