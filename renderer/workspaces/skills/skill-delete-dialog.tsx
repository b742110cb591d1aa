/*
 * Asks for confirmation and then either deletes a skill or, for a built-in one, restores it,
 * through the same dialog with other texts. The skill's source picks the texts and the call; a
 * market listing found for it adds a checkbox. Confirming runs one action whose pending state and
 * error the dialog shows, and the parent hears of success through onDone.
 */
import { useState } from 'react'
import type { SkillSummary } from '../../../shared/skills/index.ts'
import { CheckboxInput } from '../../kit/index.ts'
import { ConfirmDialog, quillVane, useAction, useTranslation } from '../../shell/index.ts'
import { sharedListingOf } from './market/use-market.ts'
import { useBoundProjectCount } from './use-bound-project-count.ts'

interface SkillDeleteDialogProps {
  skill: SkillSummary
  onDone: () => void
  onCancel: () => void
}

/** Asks before a skill goes for good, or before a shipped one is put back as it came. */
export function SkillDeleteDialog({ skill, onDone, onCancel }: SkillDeleteDialogProps) {
  const { t } = useTranslation()
  const { id, source, displayName, name } = skill
  const isRestored = source === 'built_in'
  // No sentence about novels appears while this is undefined or 0, nor when restoring.
  const novels = useBoundProjectCount(skill)
  const listingId = sharedListingOf(skill)
  const [isWithdrawn, setWithdrawn] = useState(true)
  const action = useAction(
    async () => {
      // Withdrawing goes first: if it throws, the skill is not deleted and onDone is not called,
      // so the dialog stays with the error.
      if (listingId !== undefined && isWithdrawn)
        await quillVane.unshareSkill({ sharedMarketplaceId: listingId })
      await (isRestored ? quillVane.restoreAgentSkill({ id }) : quillVane.deleteAgentSkill({ id }))
      onDone()
    },
    isRestored ? 'settings.skills.restore.failed' : 'settings.skills.delete.failed',
  )
  const kind = isRestored ? 'restore' : 'delete'
  return (
    <ConfirmDialog
      open
      title={t(`settings.skills.${kind}.title`)}
      description={
        <>
          {t(`settings.skills.${kind}.message`, { name: displayName || name })}
          {!isRestored && novels ? ` ${t('settings.skills.delete.novels', { count: novels })}` : ''}
        </>
      }
      confirmLabel={t(`settings.skills.${kind}.confirm`)}
      cancelLabel={t('common.cancel')}
      pending={action.isPending}
      error={action.error}
      onConfirm={() => void action.run()}
      onCancel={onCancel}
    >
      {listingId !== undefined && (
        <CheckboxInput
          label={t('settings.skills.delete.withdraw')}
          value={isWithdrawn}
          onChange={setWithdrawn}
        />
      )}
    </ConfirmDialog>
  )
}
