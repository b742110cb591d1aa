/*
 * Shows the tasks of a novel as checkboxes, with a count of those done. Ticking one sends the
 * change over the bridge, and the list that comes back replaces the one on show.
 */
import type { ProjectRecord, WritingTask } from '../../../../shared/novel/index.ts'
import { CheckboxInput, Heading } from '../../../kit/index.ts'
import { ErrorState, quillVane, useAction, useRead, useTranslation } from '../../../shell/index.ts'

/** The steps that the author has set out for this novel. */
export function WritingTasks({ project: { id: projectId } }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  // Read and change fail separately: only the error of the read offers to try again.
  const { value, error, refresh, patch } = useRead(
    `writing tasks:${projectId}`,
    () => quillVane.listWritingTasks(projectId),
    { shows: ['novels'], projectId },
  )
  const change = useAction(async ({ id }: WritingTask, completed: boolean) => {
    const tasks = await quillVane.setWritingTaskCompleted({ projectId, id, completed })
    // The answer is the whole list, so no second read is needed. If the call fails this line is
    // not reached, and the box keeps the status last known, because it shows task.status and not
    // the click.
    patch(() => tasks)
  }, 'novel.tasks.saveFailed')
  const tasks = value ?? []
  // A failed read still shows the section, for its message and the retry.
  if (tasks.length === 0 && error === undefined) return null
  return (
    <section aria-labelledby="writing-tasks">
      <div className="flex min-h-10 items-baseline gap-2 pb-2">
        <Heading level={3} accessibilityLevel={2} id="writing-tasks">
          {t('novel.tasks.title')}
        </Heading>
        {tasks.length > 0 && (
          <span className="text-(--color-text-secondary) tabular-nums">
            {t('novel.tasks.progress', {
              done: tasks.filter(({ status }) => status === 'completed').length,
              total: tasks.length,
            })}
          </span>
        )}
      </div>
      {error !== undefined && <ErrorState retry={refresh}>{t('novel.tasks.loadFailed')}</ErrorState>}
      {change.error && <ErrorState>{change.error}</ErrorState>}
      <ul>
        {tasks.map((task) => (
          <li key={task.id} className="border-t border-(--color-border) py-3">
            <CheckboxInput
              label={task.title}
              description={task.goal}
              value={task.status === 'completed'}
              isDisabled={change.isPending}
              onChange={(completed) => void change.run(task, completed)}
            />
          </li>
        ))}
      </ul>
    </section>
  )
}
