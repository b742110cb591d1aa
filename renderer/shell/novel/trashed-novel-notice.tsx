import { type ReactNode, useState } from 'react'
import { Button } from '../../kit/index.ts'
import { useRead } from '../data/use-read.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { quillVane } from '../quill-vane.ts'
import { StatusMessage } from '../shared-ui/states/status-message.tsx'
import { useNovel } from './use-novel.ts'

interface TrashedNovelNoticeProps {
  projectId: string
  /** What that means here. */
  children: ReactNode
  className: string
}

/** Undefined for a novel on the shelf, and until that is known. */
export function useMissingNovel(projectId: string): 'in trash' | 'gone' | undefined {
  const { value: novel } = useNovel(projectId)
  const { value: inTrash } = useRead('trash:novels', () => quillVane.listDeletedProjects(), {
    shows: ['novels'],
    isEnabled: novel === null,
  })
  if (novel !== null || !inTrash) return undefined
  return inTrash.some(({ id }) => id === projectId) ? 'in trash' : 'gone'
}

/** Another window, or the assistant, may put a novel into the trash, or delete it for good, while somebody is at work on it. */
export function TrashedNovelNotice({ projectId, children, className }: TrashedNovelNoticeProps) {
  const { t } = useTranslation()
  const missing = useMissingNovel(projectId)
  const [hasFailed, setFailed] = useState(false)
  const restore = () =>
    quillVane.restoreProject({ id: projectId }).then(
      () => setFailed(false),
      () => setFailed(true),
    )
  if (!missing) return null
  if (missing === 'gone')
    return (
      <StatusMessage tone="warning" className={className}>
        {t('novel.workspace.gone')}
      </StatusMessage>
    )
  return (
    <StatusMessage
      tone="warning"
      className={className}
      action={
        <Button
          variant="ghost"
          size="sm"
          label={t('trash.restore')}
          clickAction={restore}
          // It goes with its notice, and whoever was writing writes on.
          onMouseDown={(event) => event.preventDefault()}
        />
      }
    >
      {hasFailed ? t('trash.restoreFailed') : children}
    </StatusMessage>
  )
}
