/*
 * Draws one skill of a novel as a row that opens to show its text, with either a switch or the
 * command that starts it. Whether it is open and what the switch does is decided by the parent;
 * the row reports clicks and shows the state it is given. A binding may lack its skill, so the
 * badges, the hint and the opened part each have an answer for that case. The skill's text is
 * loaded by a component of its own, mounted with the opened part.
 */
import { ChevronRight } from 'lucide-react'
import { useId, useLayoutEffect, useRef } from 'react'
import type { SkillSummary } from '../../../../shared/skills/index.ts'
import { beginMessage } from '../../../assistant/index.ts'
import { Badge, Button, Icon, Switch } from '../../../kit/index.ts'
import {
  cn,
  Delayed,
  ErrorState,
  LoadingState,
  type Translate,
  useTranslation,
} from '../../../shell/index.ts'
import { skillSourceKeys, SkillTexts, useSkill } from '../../../skills/index.ts'
import { CommandChip } from './command-chip.tsx'
import { isStyle, type NovelSkillGroups, type NovelSkillRow } from './skill-rows.ts'

interface SkillRowProps {
  row: NovelSkillRow
  group: keyof NovelSkillGroups
  projectId: string
  isOpen: boolean
  /**
   * Gets the wished state. The parent keeps one key for all rows, so opening this one closes
   * another.
   */
  onOpenChange: (isOpen: boolean) => void
  /** Some skill of the novel is being switched. */
  isBusy: boolean
  /**
   * Shown below the head whether the row is open or not.
   */
  error: string | undefined
  onToggle: () => void
}

const NOTE = 'text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)'

export function SkillRow({
  row,
  group,
  projectId,
  isOpen,
  onOpenChange,
  isBusy,
  error,
  onToggle,
}: SkillRowProps) {
  const { t } = useTranslation()
  const { skill, binding, label } = row
  // Ties the button to the part it opens. `aria-controls` is set just while that part exists.
  const id = useId()
  const start = useRef<HTMLDivElement>(null)
  // A long row above may just have closed, and taken the beginning of this one out of sight.
  useLayoutEffect(() => {
    // A layout effect runs before the browser paints, so the row isn't seen in the wrong place
    // first. With `nearest`, nothing moves if the beginning is in sight already.
    if (isOpen) start.current?.scrollIntoView({ block: 'nearest' })
  }, [isOpen])
  // Such a skill is on without a binding to this novel. Its switch therefore shows on and is
  // locked, with a message that tells why.
  const isEverywhere = group === 'global'
  return (
    <li className="border-t border-(--color-border) py-2">
      {/* The head stays in sight, so it doesn't tell where the row begins. */}
      <div ref={start} />
      <div
        className={cn(
          'flex min-h-10 items-center gap-3',
          isOpen && 'sticky top-0 z-1 border-b border-(--color-border) bg-(--color-background-surface) pb-2',
        )}
      >
        <div className="min-w-0 grow">
          <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
            <button
              type="button"
              aria-expanded={isOpen}
              aria-controls={isOpen ? id : undefined}
              className="flex items-center gap-2 rounded-(--radius-inner) text-start"
              onClick={() => onOpenChange(!isOpen)}
            >
              <Icon
                icon={ChevronRight}
                color="secondary"
                className={cn(
                  'shrink-0 transition-transform duration-(--duration-fast)',
                  isOpen && 'rotate-90',
                )}
              />
              <span className={cn('wrap-anywhere', skill?.source === 'user' && 'manuscript font-semibold')}>
                {label}
              </span>
            </button>
            {isStyle(row) && <Badge label={t('novel.settings.skills.styleTag')} />}
            {skill ? (
              <span className={NOTE}>{t(skillSourceKeys[skill.source])}</span>
            ) : (
              <Badge
                variant="warning"
                label={t(
                  binding?.contentSyncStatus === 'waiting'
                    ? 'settings.skills.contentSync.waiting'
                    : 'novel.settings.skills.unresolved',
                )}
              />
            )}
            {skill?.quarantined && (
              <Badge variant="error" label={t('settings.skills.takedown.statusLabel')} />
            )}
            {binding?.isTooLong && <Badge variant="warning" label={t('novel.settings.skills.tooLong')} />}
            {binding?.truncated && <Badge variant="warning" label={t('novel.settings.skills.truncated')} />}
          </div>
          <p className={cn('ps-6', NOTE, !isOpen && 'line-clamp-2')}>{hintOf(row, group, t)}</p>
        </div>
        {skill && group === 'command' ? (
          <CommandChip command={skill.name} />
        ) : (
          <Switch
            className="shrink-0"
            size="sm"
            isLabelHidden
            label={t('novel.settings.skills.toggleAria', { name: label })}
            value={binding !== null || isEverywhere}
            isDisabled={isBusy || isEverywhere}
            disabledMessage={isEverywhere ? t('novel.settings.skills.globallyEnabled') : undefined}
            onChange={onToggle}
          />
        )}
      </div>
      {error && (
        <div className="ps-6 pt-1">
          <ErrorState>{error}</ErrorState>
        </div>
      )}
      {isOpen && (
        <div id={id} className="flex flex-col items-start gap-4 pt-3 pb-4 ps-6">
          {skill ? <Texts skill={skill} /> : <p>{t('novel.settings.skills.bodyUnavailable')}</p>}
          {skill && isStyle(row) && skill.source !== 'user' && !skill.quarantined && (
            <Button
              size="sm"
              label={t('novel.settings.skills.derive')}
              onClick={() => {
                // The wish carries the label for people and the name as the slug. The button is
                // offered for styles that are neither the user's own nor quarantined, and needs
                // the skill itself, not just a binding.
                const wish = t('novel.settings.skills.derivePrompt', { name: label, slug: skill.name })
                // There the assistant can read the chapters.
                beginMessage(`/create-skill ${wish}`, { scopeType: 'project', projectId })
              }}
            />
          )}
        </div>
      )}
    </li>
  )
}

/**
 * Picks the one line below the name, and the first case that fits wins: the state of the sync, a
 * missing skill, a shortened text, one that is too long, a protected skill that is on everywhere,
 * and last the description. A binding that is both waiting and without its skill is thus told as
 * waiting.
 */
function hintOf({ skill, binding }: NovelSkillRow, group: keyof NovelSkillGroups, t: Translate): string {
  const status = binding?.contentSyncStatus
  // That it is still to be sent concerns nobody here.
  if (status && status !== 'pending') return t(`settings.skills.contentSync.${status}`)
  // From here on the skill is there, so the lines below can read it. The sync had to be asked
  // first, since it may explain the absence.
  if (!skill) return t('novel.settings.skills.unresolvedHint')
  if (binding?.truncated) return t('novel.settings.skills.truncatedHint')
  if (binding?.isTooLong) return t('novel.settings.skills.tooLongHint')
  if (group === 'global' && skill.protected) return t('novel.settings.skills.builtinDisciplineHint')
  return skill.description
}

/**
 * Kept apart from the row so that `useSkill` runs for opened rows and not for the whole list.
 */
function Texts({ skill: { id } }: { skill: SkillSummary }) {
  const { t } = useTranslation()
  const { value: skill, error, refresh } = useSkill(id)
  // Asked before the error, so a text that is at hand stays on show even if there is an error too.
  if (skill) return <SkillTexts {...skill} />
  // Null is an answer without a skill and counts as failure, with a way to try again. Undefined
  // without an error means that the answer is still to come.
  if (error !== undefined || skill === null)
    return <ErrorState retry={refresh}>{t('novel.settings.skills.bodyError')}</ErrorState>
  return (
    <Delayed>
      <LoadingState>{t('novel.settings.skills.bodyLoading')}</LoadingState>
    </Delayed>
  )
}
