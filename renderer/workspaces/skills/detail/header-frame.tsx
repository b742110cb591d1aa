/*
 * Lays out a skill's header from pieces that the caller has ready, and works out the activation
 * badge itself from canAutoTrigger. TargetBadges is the read-only filling for the targets slot; a
 * caller may put a control there instead. The description starts folded to one line and gets its
 * button only where there is more to see.
 */
import { ChevronDown, ChevronUp } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { SkillAgent } from '../../../../shared/skills/index.ts'
import { Badge, Button, Icon, useTruncation } from '../../../kit/index.ts'
import { cn, useTranslation } from '../../../shell/index.ts'
import { SKILL_TARGET_KEYS } from '../../../skills/index.ts'

interface HeaderFrameProps {
  /** The heading, and what stands beside it. */
  name: ReactNode
  /**
   * Set in small secondary type in a row that wraps, so several pieces can be passed as one
   * fragment.
   */
  facts: ReactNode
  description: string
  /**
   * Just the badges or the control: the words before them are drawn here.
   */
  targets: ReactNode
  canAutoTrigger: boolean
  actions: ReactNode
}

/** What a skill is, wherever it comes from. */
export function HeaderFrame({
  name,
  facts,
  description,
  targets,
  canAutoTrigger,
  actions,
}: HeaderFrameProps) {
  const { t } = useTranslation()
  return (
    <header className="flex items-start gap-6 @max-[520px]:flex-col @max-[520px]:items-stretch @max-[520px]:gap-3">
      <div className="min-w-0 grow">
        <div className="flex min-w-0 flex-wrap items-center gap-2">{name}</div>
        <Facts className="mt-1">{facts}</Facts>
        <SkillDescription text={description} />
        <Facts className="mt-2">
          <span className="flex items-center gap-1.5">
            {t('settings.skills.detailTargets')}
            {targets}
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

/**
 * Walks SKILL_TARGET_KEYS and not targetAgents, so the badges keep one order however the skill
 * lists its agents. An agent that has no entry there gets no badge.
 */
export function TargetBadges({ targetAgents }: { targetAgents: readonly SkillAgent[] }) {
  const { t } = useTranslation()
  return SKILL_TARGET_KEYS.filter(([agent]) => targetAgents.includes(agent)).map(([agent, labelKey]) => (
    <Badge key={agent} label={t(labelKey)} />
  ))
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

function SkillDescription({ text }: { text: string }) {
  const { t } = useTranslation()
  // Belongs to the mounted component and not to the text: a new description in the same place
  // stays unfolded if the old one was.
  const [isWhole, setWhole] = useState(false)
  // An unfolded text is no longer cut, so isTruncated alone can't keep the button: isWhole is
  // tested beside it below, or there would be no way to fold the text again. A text that fits on
  // its one line while folded gets no button.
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
