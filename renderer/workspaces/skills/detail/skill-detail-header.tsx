/*
 * Turns one skill's flags and statuses into the badges, marks and notes that fill the header
 * frame. Most of it is display. The exception is the targets: a user's own skill that is not being
 * edited gets a selector that saves each choice at once, while others get plain badges. The
 * actions come from the caller and are passed through as they are.
 */
import { Check, CloudAlert, CloudUpload, Lock, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import type { SkillDetail } from '../../../../shared/skills/index.ts'
import { Badge, type BadgeVariant, Heading, Icon, MultiSelector } from '../../../kit/index.ts'
import {
  cn,
  ErrorState,
  type MessageKey,
  quillVane,
  requireSignedInAccount,
  Tooltip,
  useAction,
  useTranslation,
} from '../../../shell/index.ts'
import { SKILL_TARGET_KEYS, skillSourceKeys } from '../../../skills/index.ts'
import { ListingAuthor } from '../market/listing-author.tsx'
import { useBoundProjectCount } from '../use-bound-project-count.ts'
import { HeaderFrame, TargetBadges } from './header-frame.tsx'

interface SkillDetailHeaderProps {
  skill: SkillDetail
  /**
   * When true, even a user's own skill shows its targets as badges, without the selector.
   */
  isEdited?: boolean
  actions: ReactNode
}

/** What a skill is, when the assistant uses it, and where. */
export function SkillDetailHeader({ skill, isEdited = false, actions }: SkillDetailHeaderProps) {
  const { t } = useTranslation()
  // The display name leads where there is one, and the name then stands beside it with a slash.
  // Without it the name becomes the heading and isn't repeated. A contentSyncStatus of pending or
  // waiting gets the upload cloud, any other the alert. Its message key is built from the status
  // itself, so a new status needs a text of its own.
  const { name, displayName, source, canAutoTrigger, targetAgents, shareStatus, contentSyncStatus } = skill
  const { marketplaceOrigin, marketplaceAuthorLabel } = skill
  // Neither an undefined count nor a count of 0 is mentioned.
  const novels = useBoundProjectCount(skill)
  const status = resolveSkillStatusPill(skill)
  // Protection goes before the source: a built-in skill that is also protected gets the protected
  // note. For an unprotected skill from elsewhere this ends as false, and no lock is drawn.
  const lockNote = skill.protected
    ? t('settings.skills.protectedLockNote')
    : source === 'built_in' && t('settings.skills.builtInLockNote')
  return (
    <HeaderFrame
      name={
        <>
          <Heading level={2} className={cn('wrap-anywhere', source === 'user' && 'manuscript')}>
            {displayName || name}
          </Heading>
          {displayName && <Badge label={`/${name}`} className="font-(family-name:--font-family-code)" />}
          {contentSyncStatus && (
            <Mark
              icon={['pending', 'waiting'].includes(contentSyncStatus) ? CloudUpload : CloudAlert}
              note={t(`settings.skills.contentSync.${contentSyncStatus}`)}
            />
          )}
          {lockNote && <Mark icon={Lock} note={lockNote} />}
        </>
      }
      facts={
        <>
          <Badge
            variant={status.variant}
            icon={status.variant === 'success' ? Check : undefined}
            label={t(status.labelKey)}
          />
          <span>
            {t('settings.skills.documents.sourceLabel')}
            {t(skillSourceKeys[source])}
            {marketplaceOrigin && (
              <>
                {' · '}
                <ListingAuthor isOfficial={marketplaceOrigin === 'official'} name={marketplaceAuthorLabel} />
              </>
            )}
          </span>
          {novels !== undefined && novels > 0 && (
            <span>{t('settings.skills.boundNovels', { count: novels })}</span>
          )}
          {shareStatus && shareStatus !== 'removed' && (
            <span>{t(`settings.skills.share.${shareStatus}`)}</span>
          )}
        </>
      }
      description={skill.description}
      targets={
        source === 'user' && !isEdited ? (
          <TargetChoice skill={skill} />
        ) : (
          <TargetBadges targetAgents={targetAgents} />
        )
      }
      canAutoTrigger={canAutoTrigger}
      actions={actions}
    />
  )
}

/**
 * An icon has no words and takes no keyboard. The tabIndex lets it be reached without a mouse, and
 * the img role with the note as its label gives a screen reader something to say.
 */
const Mark = ({ icon, note }: { icon: LucideIcon; note: string }) => (
  <Tooltip content={note}>
    <span tabIndex={0} role="img" aria-label={note} className="flex rounded-(--radius-inner)">
      <Icon icon={icon} color="secondary" />
    </span>
  </Tooltip>
)

/** The first that is true of it. */
function resolveSkillStatusPill(skill: SkillDetail): { labelKey: MessageKey; variant: BadgeVariant } {
  // The order is the rule: a quarantined skill says so even if it is protected or enabled as well,
  // and a protected one counts as always on even where enabled is false.
  if (skill.quarantined) return { labelKey: 'settings.skills.takedown.statusLabel', variant: 'error' }
  if (skill.protected) return { labelKey: 'settings.skills.alwaysOn', variant: 'success' }
  if (skill.enabled) return { labelKey: 'settings.skills.enabledOn', variant: 'success' }
  return { labelKey: 'settings.skills.enabledOff', variant: 'neutral' }
}

/** A skill works somewhere: the last place can't be taken away. */
function TargetChoice({ skill: { id, targetAgents } }: { skill: SkillDetail }) {
  const { t } = useTranslation()
  // Rebuilds the choice from SKILL_TARGET_KEYS, which narrows the selector's strings to known
  // agents and fixes their order. If the keys run A, B and the author picks B and then A, [A, B]
  // is sent.
  const changing = useAction(
    (chosen: string[]) =>
      quillVane.updateAgentSkill({
        id,
        targetAgents: SKILL_TARGET_KEYS.map(([agent]) => agent).filter((agent) => chosen.includes(agent)),
      }),
    'settings.skills.toggleFailed',
  )
  // The value is the skill's own list and not the choice being saved, so the selector is disabled
  // meanwhile: a second choice would start from the old list. With [A] stored, A can't be
  // unticked, but B can be added; with [A, B], either may go.
  return (
    <>
      <MultiSelector
        size="sm"
        label={t('settings.skills.detailTargets')}
        isLabelHidden
        value={targetAgents}
        options={SKILL_TARGET_KEYS.map(([agent, labelKey]) => ({
          value: agent,
          label: t(labelKey),
          disabled: targetAgents.length === 1 && targetAgents[0] === agent,
        }))}
        formatValue={(options) => options.map(({ label }) => label).join(t('settings.skills.listSeparator'))}
        isDisabled={changing.isPending}
        onChange={(chosen) => {
          // Disabling one option doesn't rule out an empty choice by itself, so the length is
          // tested here too, and before the account, so that an empty choice asks nothing of the
          // author.
          if (chosen.length > 0 && requireSignedInAccount()) void changing.run(chosen)
        }}
      />
      {changing.error && <ErrorState>{changing.error}</ErrorState>}
    </>
  )
}
