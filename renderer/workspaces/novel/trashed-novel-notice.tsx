/*
 * Asks whether the novel can still be read by its id and, if not, shows a warning with a button
 * that restores it.
 */
import { useState } from 'react'
import { Button } from '../../kit/index.ts'
import { quillVane, StatusMessage, useRead, useTranslation } from '../../shell/index.ts'

/** Another window, or the assistant, may put a novel into the trash while somebody writes in it. */
export function TrashedNovelNotice({ projectId }: { projectId: string }) {
  const { t } = useTranslation()
  const { value: isThere } = useRead(
    `novel is there:${projectId}`,
    async () => (await quillVane.getProject({ id: projectId })) !== null,
    { shows: ['novels'], projectId },
  )
  const [hasFailed, setFailed] = useState(false)
  // Both outcomes are handled, so this promise doesn't reject. Success hides nothing by itself:
  // the notice goes when the read answers anew.
  const restore = () =>
    quillVane.restoreProject({ id: projectId }).then(
      () => setFailed(false),
      () => setFailed(true),
    )
  // Undefined is no answer yet. With `!isThere` the warning would flash up during the first read.
  if (isThere !== false) return null
  return (
    <StatusMessage
      tone="warning"
      className="border-b border-(--color-border) bg-(--color-background-surface) px-4 py-2"
      action={<Button variant="ghost" size="sm" label={t('trash.restore')} clickAction={restore} />}
    >
      {t(hasFailed ? 'trash.restoreFailed' : 'novel.workspace.inTrash')}
    </StatusMessage>
  )
}
