/*
 * Tells the author of an added skill that a newer listing exists, fetches it through the same
 * download call that adds one, and then says how that went. One place serves for the offer, the
 * error and the outcome, in this order, and it stays empty when there is none of them.
 */
import { useState } from 'react'
import type { SkillSummary } from '../../../../shared/skills/index.ts'
import { Button } from '../../../kit/index.ts'
import {
  quillVane,
  requireSignedInAccount,
  StatusMessage,
  useAction,
  useTranslation,
} from '../../../shell/index.ts'
import { useListingUpdates } from './use-market.ts'

/** Offers what the author of an added skill has published since. */
export function ListingUpdate({ skill: { marketplaceId } }: { skill: SkillSummary }) {
  const { t } = useTranslation()
  const { value: statuses, refresh } = useListingUpdates()
  const [outcome, setOutcome] = useState<{ isDeferred: boolean }>()
  // The statuses are read again after the download; until they no longer report an update, the
  // offer hides the outcome.
  const updating = useAction(async (id: number) => {
    const { budgetDeferred } = await quillVane.downloadMarketplaceSkill({ id })
    setOutcome({ isDeferred: budgetDeferred })
    await refresh()
  }, 'settings.skills.market.updateFailed')
  // Needs both the id and the flag, so a skill whose listing is unchanged gets no offer.
  const update = statuses?.find(({ id, hasUpdate }) => id === marketplaceId && hasUpdate)
  if (update || updating.error)
    return (
      <StatusMessage
        tone={updating.error ? 'error' : 'neutral'}
        className="mt-4"
        action={
          update && (
            <Button
              size="sm"
              label={t('settings.skills.market.update')}
              isLoading={updating.isPending}
              onClick={() => {
                if (requireSignedInAccount()) void updating.run(update.id)
              }}
            />
          )
        }
      >
        {updating.error ?? t('settings.skills.market.hasUpdate')}
      </StatusMessage>
    )
  return (
    outcome && (
      <StatusMessage tone={outcome.isDeferred ? 'warning' : 'success'} className="mt-4">
        {t(outcome.isDeferred ? 'settings.skills.market.isDeferred' : 'settings.skills.market.updated')}
      </StatusMessage>
    )
  )
}
