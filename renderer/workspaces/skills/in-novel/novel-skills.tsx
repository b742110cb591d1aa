/*
 * Shows the skills of a novel in groups and lets the reader switch them. The data, the running
 * change and the errors come from `useNovelSkills`; this component holds just the key of the open
 * row. A switch calls `toggle`, and where a choice between styles is pending, the question below
 * the groups decides how `takeOn` is called.
 */
import { useNavigate } from '@tanstack/react-router'
import { useState } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { Button, Heading } from '../../../kit/index.ts'
import { Delayed, ErrorState, LoadingState, type MessageKey, useTranslation } from '../../../shell/index.ts'
import { SkillRow } from './skill-row.tsx'
import type { NovelSkillGroups } from './skill-rows.ts'
import { StyleQuestion } from './style-question.tsx'
import { useNovelSkills } from './use-novel-skills.ts'

/**
 * The order here is the order on the page. A group without rows is left out, together with its
 * heading.
 */
const GROUPS: readonly [keyof NovelSkillGroups, MessageKey][] = [
  ['project', 'novel.settings.skills.groupProject'],
  ['available', 'novel.settings.skills.groupAvailable'],
  ['global', 'novel.settings.skills.groupGlobal'],
  ['command', 'novel.settings.skills.groupCommand'],
]

/** Which skills the assistant follows in one novel, among them its ways of writing. */
export function NovelSkills({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const novel = useNovelSkills(project)
  // `groups` is missing until something has been loaded. Failure is shown independently of it, so
  // groups already there stay in sight below the error.
  const { groups, choice } = novel
  /** Of the one row that shows its text. */
  const [openKey, setOpenKey] = useState<string>()
  // One pending key makes all rows busy, so that no second change starts meanwhile, while an error
  // goes to the row whose key it bears. Replacing hands the followed styles to `takeOn`; adding
  // leaves them out, and they stay bound.
  return (
    <section aria-labelledby="novel-skills" className="flex flex-col gap-8">
      <header className="flex items-start justify-between gap-6">
        <div>
          <Heading level={2} accessibilityLevel={1} id="novel-skills">
            {t('novel.settings.nav.skills')}
          </Heading>
          <p className="text-(--color-text-secondary)">{t('novel.settings.skills.description')}</p>
        </div>
        <Button label={t('novel.settings.skills.manage')} onClick={() => void navigate({ to: '/skills' })} />
      </header>
      {novel.hasFailed && (
        <ErrorState retry={() => novel.retry()}>{t('novel.settings.skills.loadFailed')}</ErrorState>
      )}
      {!groups && !novel.hasFailed && (
        <Delayed>
          <LoadingState>{t('novel.settings.skills.loading')}</LoadingState>
        </Delayed>
      )}
      {groups &&
        GROUPS.filter(([group]) => groups[group].length > 0).map(([group, titleKey]) => (
          <section key={group} aria-labelledby={`novel-skills-${group}`}>
            <Heading level={3} accessibilityLevel={2} id={`novel-skills-${group}`} className="mb-2">
              {t(titleKey)}
            </Heading>
            <ul>
              {groups[group].map((row) => (
                <SkillRow
                  key={row.key}
                  row={row}
                  group={group}
                  projectId={project.id}
                  isOpen={row.key === openKey}
                  onOpenChange={(isOpen) => setOpenKey(isOpen ? row.key : undefined)}
                  isBusy={novel.pendingKey !== undefined}
                  error={novel.errors[row.key]}
                  onToggle={() => novel.toggle(row)}
                />
              ))}
            </ul>
          </section>
        ))}
      {choice && (
        <StyleQuestion
          choice={choice}
          isBusy={novel.pendingKey !== undefined}
          onReplace={() => void novel.takeOn(choice.wanted, choice.followed)}
          onAdd={() => void novel.takeOn(choice.wanted)}
          onCancel={novel.leaveChoice}
        />
      )}
    </section>
  )
}
