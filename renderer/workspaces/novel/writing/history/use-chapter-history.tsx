import { type ReactNode, useMemo, useState } from 'react'
import type { ChapterRevision, OpenChapter } from '../../../../../shared/novel/index.ts'
import { AlertDialog } from '../../../../kit/index.ts'
import {
  flushEditorsForUpdate,
  quillVane,
  useAction,
  useCommandHandler,
  useTranslation,
} from '../../../../shell/index.ts'
import { ChapterRevisionDialog } from './chapter-revision-dialog.tsx'

export interface ChapterHistoryActions {
  /** Without a revision the newest is shown. */
  onCompare: (revision?: ChapterRevision) => void
  onRestore: (revision: ChapterRevision) => void
}

/** The earlier texts of the chapter on the paper, and the way back to one of them. */
export function useChapterHistory(
  chapter: OpenChapter | undefined,
  language: string,
): { actions: ChapterHistoryActions; dialog: ReactNode } {
  const { t } = useTranslation()
  const [isOpen, setOpen] = useState(false)
  const [compared, setCompared] = useState<ChapterRevision>()
  const [asked, setAsked] = useState<ChapterRevision>()
  const restoring = useAction(async ({ id }: ChapterRevision) => {
    // The last keys belong into the copy that the restore takes, not into the text that it brings.
    await flushEditorsForUpdate()
    await quillVane.restoreChapterRevision({ revisionId: id })
    setOpen(false)
    setAsked(undefined)
  }, 'editor.revision.restoreFailed')

  const { clearError } = restoring
  // The header is drawn anew only when one of its values changes, and not at every key.
  const actions = useMemo(
    (): ChapterHistoryActions => ({
      onCompare: (revision) => {
        clearError()
        setCompared(revision)
        setOpen(true)
      },
      onRestore: (revision) => {
        clearError()
        setAsked(revision)
      },
    }),
    [clearError],
  )
  useCommandHandler('editor.openRevisionDiff', () => {
    if (chapter) actions.onCompare()
  })
  return {
    actions,
    dialog: (
      <>
        {isOpen && chapter && (
          <ChapterRevisionDialog
            chapterId={chapter.id}
            language={language}
            revision={compared}
            isRestoring={restoring.isPending}
            error={restoring.error}
            onViewRevision={setCompared}
            onRestore={(revision) => void restoring.run(revision)}
            onClose={() => setOpen(false)}
          />
        )}
        {asked && (
          <AlertDialog
            isOpen
            title={t('editor.revision.restoreConfirm')}
            description={restoring.error ?? t('editor.revision.restoreNote')}
            cancelLabel={t('common.cancel')}
            actionLabel={t('editor.revision.restoreButton')}
            actionVariant="primary"
            isActionLoading={restoring.isPending}
            onAction={() => void restoring.run(asked)}
            onOpenChange={() => {
              if (!restoring.isPending) setAsked(undefined)
            }}
          />
        )}
      </>
    ),
  }
}
