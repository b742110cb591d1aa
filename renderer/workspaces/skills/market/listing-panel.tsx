/*
 * Shows one listing of the marketplace with its texts, and offers either to add it or to withdraw
 * it. The outer panel reads the listing and leaves loading and failure to the frame; the inner one
 * compares its id with the author's own shares to decide between the two offers. Adding goes
 * through the download call, and whether a listing counts as added is read from the author's
 * skills and not from the outcome of that call.
 */
import { Check, Plus } from 'lucide-react'
import { useState } from 'react'
import type { MarketplaceSkillDetail } from '../../../../shared/skills/index.ts'
import { Button, Heading } from '../../../kit/index.ts'
import {
  type MessageKey,
  PROJECT_LANGUAGE_OPTIONS,
  quillVane,
  StatusMessage,
  useAction,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { SkillTexts, useSkills } from '../../../skills/index.ts'
import { DetailFrame } from '../detail/detail-frame.tsx'
import { HeaderFrame, TargetBadges } from '../detail/header-frame.tsx'
import { ListingAuthor } from './listing-author.tsx'
import { useSharedSkills } from './use-market.ts'
import { WithdrawDialog } from './withdraw-dialog.tsx'

interface ListingPanelProps {
  id: number
  onBack: () => void
}

/** One skill of the marketplace, to be read before it is added. */
export function ListingPanel({ id, onBack }: ListingPanelProps) {
  const { t } = useTranslation()
  // The id is part of the key, so each listing is a read of its own. Loading and failure count
  // only while there is no value: a listing that is there stays in view when a later read fails.
  const {
    value: listing,
    error,
    refresh,
  } = useRead(`marketplace skill:${id}`, () => quillVane.getMarketplaceSkill({ id }))
  return (
    <DetailFrame
      label={listing?.slug ?? t('settings.skills.market.title')}
      isLoading={!listing && error === undefined}
      hasFailed={!listing && error !== undefined}
      onRetry={refresh}
      onBack={onBack}
    >
      {listing && <Listing listing={listing} onWithdrawn={onBack} />}
    </DetailFrame>
  )
}

function Listing({ listing, onWithdrawn }: { listing: MarketplaceSkillDetail; onWithdrawn: () => void }) {
  const { t, lang } = useTranslation()
  const { id, slug, category, authorLabel, authorIsAnonymous } = listing
  // While `shares` is undefined, neither offer is shown, so an author never sees Add on a listing
  // that turns out to be their own. With shares of id 9 alone, listing 9 can be withdrawn and
  // listing 7 can be added.
  const { value, error, refresh: refreshShares } = useSharedSkills()
  // What others share can be added also while the author's own can't be read.
  const shares = value ?? (error === undefined ? undefined : [])
  // Kept here and not beside the button, because the dialog is rendered outside the header.
  const [isWithdrawing, setWithdrawing] = useState(false)
  return (
    <>
      <HeaderFrame
        name={
          <Heading level={2} className="wrap-anywhere">
            {slug}
          </Heading>
        }
        facts={
          <>
            <ListingAuthor
              isOfficial={category === 'official'}
              name={authorIsAnonymous ? undefined : authorLabel}
            />
            <span>{PROJECT_LANGUAGE_OPTIONS.find(({ value }) => value === listing.language)?.label}</span>
            <span>
              {t('settings.skills.market.count', { count: listing.downloadCount.toLocaleString(lang) })}
            </span>
          </>
        }
        description={listing.description}
        targets={<TargetBadges targetAgents={listing.targetAgents} />}
        canAutoTrigger={listing.canAutoTrigger}
        actions={
          shares?.some(({ skill }) => skill.id === id) && (
            <Button
              variant="ghost"
              label={t('settings.skills.share.withdraw')}
              onClick={() => setWithdrawing(true)}
            />
          )
        }
      />
      {shares && !shares.some(({ skill }) => skill.id === id) && <AddListing id={id} />}
      <div
        tabIndex={0}
        role="group"
        aria-label={t('settings.skills.documents.mainTitle')}
        className="mt-5 min-h-0 grow overflow-y-auto border-t border-(--color-border) pt-5 pb-8"
      >
        <SkillTexts
          bodyMarkdown={listing.bodyMarkdown}
          references={listing.references.map((reference, position) => ({ ...reference, position }))}
        />
      </div>
      {isWithdrawing && (
        <WithdrawDialog
          listingId={id}
          onDone={() => {
            // Leaves first: once the refreshed shares lack this id, a panel still open would offer
            // to add the listing that has just been withdrawn.
            onWithdrawn()
            void refreshShares()
          }}
          onCancel={() => setWithdrawing(false)}
        />
      )}
    </>
  )
}

/**
 * Rendered only for listings that aren't among the author's own shares.
 */
function AddListing({ id }: { id: number }) {
  const { t } = useTranslation()
  const { value: skills } = useSkills()
  // Undefined while the skills are being read, which shows the button as not yet added. It also
  // turns true for a listing that was added long before this panel opened.
  const isAdded = skills?.some(({ marketplaceId }) => marketplaceId === id)
  // Holds the key and not the text, so the message follows a change of language. It is shown only
  // once `isAdded` is true as well, and a listing added earlier therefore has no message.
  const [outcomeKey, setOutcomeKey] = useState<MessageKey>()
  const adding = useAction(async () => {
    // Nothing here refreshes the skills: the button turns to its added state when `useSkills`
    // brings a list that holds this `marketplaceId`.
    const { installed, budgetDeferred } = await quillVane.downloadMarketplaceSkill({ id })
    const isOffKey = budgetDeferred ? 'settings.skills.market.isDeferred' : 'settings.skills.market.isOff'
    // Being on outranks the rest, and `budgetDeferred` only tells why a skill is off. Off with
    // `budgetDeferred` gives the deferred message, off without it the plain one.
    setOutcomeKey(installed.enabled ? 'settings.skills.market.isOn' : isOffKey)
  }, 'settings.skills.market.addFailed')
  return (
    <div className="mt-4 flex flex-wrap items-center gap-3">
      <Button
        variant={isAdded ? 'secondary' : 'primary'}
        icon={isAdded ? Check : Plus}
        label={t(isAdded ? 'settings.skills.market.added' : 'settings.skills.market.add')}
        isDisabled={isAdded}
        isLoading={adding.isPending}
        onClick={() => void adding.run()}
      />
      {adding.error && <StatusMessage tone="error">{adding.error}</StatusMessage>}
      {isAdded && outcomeKey && (
        <StatusMessage tone={outcomeKey === 'settings.skills.market.isOn' ? 'success' : 'warning'}>
          {t(outcomeKey)}
        </StatusMessage>
      )}
    </div>
  )
}
