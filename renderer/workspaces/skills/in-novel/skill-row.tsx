import { ChevronRight } from 'lucide-react'
import { useId, useState } from 'react'
import type { SkillSummary } from '../../../../shared/skills/index.ts'
import { useAiAssistantStore } from '../../../assistant/index.ts'
import { Badge, Button, Icon, Switch } from '../../../kit/index.ts'
import {
  cn,
  Delayed,
  ErrorState,
  LoadingState,
  SkillTexts,
  skillSourceKeys,
  type Translate,
  useSkill,
  useTranslation,
} from '../../../shell/index.ts'
import { CommandChip } from './command-chip.tsx'
import { isStyle, type NovelSkillGroups, type NovelSkillRow } from './skill-rows.ts'

interface SkillRowProps {
  row: NovelSkillRow
  group: keyof NovelSkillGroups
  projectId: string
  /** Some skill of the novel is being switched. */
  isBusy: boolean
  error: string | undefined
  onToggle: () => void
}

export function SkillRow({ row, group, projectId, isBusy, error, onToggle }: SkillRowProps) {
  const { t } = useTranslation()
  const { skill, binding, label } = row
  const [isOpen, setOpen] = useState(false)
  const id = useId()
  const isEverywhere = group === 'global'
  return (
    <li className="border-t border-(--color-border) py-2">
      <div className="flex min-h-10 items-center gap-3">
        <button
          type="button"
          aria-label={label}
          aria-expanded={isOpen}
          aria-controls={isOpen ? id : undefined}
          className="flex min-w-0 grow items-start gap-2 rounded-(--radius-inner) text-start"
          onClick={() => setOpen(!isOpen)}
        >
          <Icon
            icon={ChevronRight}
            color="secondary"
            className={cn(
              'mt-0.5 shrink-0 transition-transform duration-(--duration-fast)',
              isOpen && 'rotate-90',
            )}
          />
          <span className="min-w-0">
            <span className="flex flex-wrap items-center gap-x-2 gap-y-1">
              <span className={cn('wrap-anywhere', skill?.source === 'user' && 'manuscript font-semibold')}>
                {label}
              </span>
              {isStyle(row) && <Badge label={t('novel.settings.skills.styleTag')} />}
              {skill && (
                <span className="text-sm text-(--color-text-secondary)">
                  {t(skillSourceKeys[skill.source])}
                </span>
              )}
              {!skill && <Badge variant="warning" label={t('novel.settings.skills.unresolved')} />}
              {binding?.isTooLong && <Badge variant="warning" label={t('novel.settings.skills.tooLong')} />}
              {binding?.truncated && <Badge variant="warning" label={t('novel.settings.skills.truncated')} />}
            </span>
            <span
              className={cn(
                'block text-sm leading-5 text-(--color-text-secondary)',
                !isOpen && 'line-clamp-2',
              )}
            >
              {hintOf(row, group, t)}
            </span>
          </span>
        </button>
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
          {skill && isStyle(row) && skill.source !== 'user' && (
            <Button
              size="sm"
              label={t('novel.settings.skills.derive')}
              onClick={() =>
                derive(projectId, t('novel.settings.skills.derivePrompt', { name: label, slug: skill.name }))
              }
            />
          )}
        </div>
      )}
    </li>
  )
}

function hintOf({ skill, binding }: NovelSkillRow, group: keyof NovelSkillGroups, t: Translate): string {
  if (!skill) return t('novel.settings.skills.unresolvedHint')
  if (binding?.truncated) return t('novel.settings.skills.truncatedHint')
  if (binding?.isTooLong) return t('novel.settings.skills.tooLongHint')
  if (group === 'global' && skill.protected) return t('novel.settings.skills.builtinDisciplineHint')
  return skill.description
}

function Texts({ skill: { id } }: { skill: SkillSummary }) {
  const { t } = useTranslation()
  const { value: skill, error } = useSkill(id)
  if (skill) return <SkillTexts {...skill} />
  if (error !== undefined || skill === null)
    return <ErrorState>{t('novel.settings.skills.bodyError')}</ErrorState>
  return (
    <Delayed>
      <LoadingState>{t('novel.settings.skills.bodyLoading')}</LoadingState>
    </Delayed>
  )
}

/** A style of the author's own begins in a conversation of the novel, whose chapters the assistant can read. */
function derive(projectId: string, request: string): void {
  const { requestNewDraft, openAssistantWithComposerPrefill } = useAiAssistantStore.getState()
  requestNewDraft({ scopeType: 'project', projectId })
  openAssistantWithComposerPrefill(`/create-skill ${request}`)
}
