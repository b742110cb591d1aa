import { Check, ChevronDown, ChevronUp, Lock } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { SkillDetail } from '../../../../shared/skills/index.ts'
import {
  Badge,
  type BadgeVariant,
  Button,
  Heading,
  Icon,
  MultiSelector,
  useTruncation,
} from '../../../kit/index.ts'
import {
  cn,
  ErrorState,
  type MessageKey,
  quillVane,
  requireSignedInAccount,
  skillSourceKeys,
  Tooltip,
  useAction,
  useTranslation,
} from '../../../shell/index.ts'
import { TARGET_KEYS } from '../targets.ts'
import { useBoundProjectCount } from '../use-bound-project-count.ts'

interface SkillDetailHeaderProps {
  skill: SkillDetail
  isEdited?: boolean
  actions: ReactNode
}

/** What a skill is, when the assistant uses it, and where. */
export function SkillDetailHeader({ skill, isEdited = false, actions }: SkillDetailHeaderProps) {
  const { t } = useTranslation()
  const { name, displayName, source, canAutoTrigger, targetAgents } = skill
  const novels = useBoundProjectCount(skill)
  const status = resolveSkillStatusPill(skill)
  const lockNote = skill.protected
    ? t('settings.skills.protectedLockNote')
    : source === 'built_in' && t('settings.skills.builtInLockNote')
  return (
    <header className="flex items-start gap-6 @max-[520px]:flex-col @max-[520px]:items-stretch @max-[520px]:gap-3">
      <div className="min-w-0 grow">
        <div className="flex min-w-0 flex-wrap items-center gap-2">
          <Heading level={2} className={cn('wrap-anywhere', source === 'user' && 'manuscript')}>
            {displayName || name}
          </Heading>
          {displayName && <Badge label={`/${name}`} className="font-(family-name:--font-family-code)" />}
          {lockNote && (
            <Tooltip content={lockNote}>
              <span tabIndex={0} role="img" aria-label={lockNote} className="flex rounded-(--radius-inner)">
                <Icon icon={Lock} color="secondary" />
              </span>
            </Tooltip>
          )}
        </div>
        <Facts className="mt-1">
          <Badge
            variant={status.variant}
            icon={status.variant === 'success' ? Check : undefined}
            label={t(status.labelKey)}
          />
          <span>
            {t('settings.skills.documents.sourceLabel')}
            {t(skillSourceKeys[source])}
          </span>
          {novels !== undefined && novels > 0 && (
            <span>{t('settings.skills.boundNovels', { count: novels })}</span>
          )}
        </Facts>
        <SkillDescription text={skill.description} />
        <Facts className="mt-2">
          <span className="flex items-center gap-1.5">
            {t('settings.skills.detailTargets')}
            {source === 'user' && !isEdited ? (
              <TargetChoice skill={skill} />
            ) : (
              TARGET_KEYS.filter(([agent]) => targetAgents.includes(agent)).map(([agent, labelKey]) => (
                <Badge key={agent} label={t(labelKey)} />
              ))
            )}
          </span>
          <span className="flex items-center gap-1.5">
            {t('settings.skills.detailActivation')}
            <Badge
              label={t(
                canAutoTrigger
                  ? 'settings.skills.activationAutoBadge'
                  : 'settings.skills.activationManualBadge',
              )}
            />
          </span>
        </Facts>
      </div>
      <div className="flex shrink-0 items-center gap-2">{actions}</div>
    </header>
  )
}

const Facts = ({ className, children }: { className: string; children: ReactNode }) => (
  <div
    className={cn(
      'flex flex-wrap items-center gap-x-4 gap-y-1 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)',
      className,
    )}
  >
    {children}
  </div>
)

/** The first that is true of it. */
function resolveSkillStatusPill(skill: SkillDetail): { labelKey: MessageKey; variant: BadgeVariant } {
  if (skill.quarantined) return { labelKey: 'settings.skills.takedown.statusLabel', variant: 'error' }
  if (skill.protected) return { labelKey: 'settings.skills.alwaysOn', variant: 'success' }
  if (skill.enabled) return { labelKey: 'settings.skills.enabledOn', variant: 'success' }
  return { labelKey: 'settings.skills.enabledOff', variant: 'neutral' }
}

function SkillDescription({ text }: { text: string }) {
  const { t } = useTranslation()
  const [isWhole, setWhole] = useState(false)
  const { ref, isTruncated } = useTruncation({ maxLines: isWhole ? 0 : 1 })
  return (
    <div className="mt-3 flex max-w-140 items-start gap-1">
      <p ref={ref} className={cn('min-w-0 wrap-anywhere select-text', !isWhole && 'truncate')}>
        {text}
      </p>
      {(isTruncated || isWhole) && (
        <Button
          variant="ghost"
          size="sm"
          label={t(isWhole ? 'settings.skills.descriptionCollapse' : 'settings.skills.descriptionExpand')}
          endContent={<Icon icon={isWhole ? ChevronUp : ChevronDown} size="sm" />}
          aria-expanded={isWhole}
          className="-my-1 shrink-0"
          onClick={() => setWhole(!isWhole)}
        />
      )}
    </div>
  )
}

/** A skill works somewhere: the last place can't be taken away. */
function TargetChoice({ skill: { id, targetAgents } }: { skill: SkillDetail }) {
  const { t } = useTranslation()
  const changing = useAction(
    (chosen: string[]) =>
      quillVane.updateAgentSkill({
        id,
        targetAgents: TARGET_KEYS.map(([agent]) => agent).filter((agent) => chosen.includes(agent)),
      }),
    'settings.skills.toggleFailed',
  )
  return (
    <>
      <MultiSelector
        size="sm"
        label={t('settings.skills.detailTargets')}
        isLabelHidden
        value={targetAgents}
        options={TARGET_KEYS.map(([agent, labelKey]) => ({
          value: agent,
          label: t(labelKey),
          disabled: targetAgents.length === 1 && targetAgents[0] === agent,
        }))}
        formatValue={(options) => options.map(({ label }) => label).join(t('settings.skills.listSeparator'))}
        isDisabled={changing.isPending}
        onChange={(chosen) => {
          if (chosen.length > 0 && requireSignedInAccount()) void changing.run(chosen)
        }}
      />
      {changing.error && <ErrorState>{changing.error}</ErrorState>}
    </>
  )
}
