/*
 * Holds the heading of the chapter that is asked about, and the dialog exists only while there is
 * one. Confirming runs the deletion, moves the selection if need be, closes the dialog and then
 * reads the chapters again.
 */
import { type ReactNode, useState } from 'react'
import type { ChapterHeading } from '../../../../shared/novel/index.ts'
import { getNextChapterIdAfterDelete } from '../../../editor/index.ts'
import { ConfirmDialog, quillVane, useAction, useTranslation } from '../../../shell/index.ts'
import type { ShownChapter } from './use-shown-chapter.ts'
import type { WrittenChapters } from './use-written-chapters.ts'

/** Asks before a chapter goes, and shows the one beside it when it has gone. */
export function useChapterActions(
  { chapters, refresh }: WrittenChapters,
  shown: ShownChapter,
  focusProse: (options: FocusOptions) => void,
): { dialog: ReactNode; handleDeleteChapter: (chapterId: string) => void } {
  const { t } = useTranslation()
  const [asked, setAsked] = useState<ChapterHeading>()
  const deletion = useAction(async ({ id }: ChapterHeading) => {
    await quillVane.deleteChapter({ id })
    // The neighbour is looked up in the list from before the refresh, where the deleted chapter
    // still has its place. Without a neighbour, null is selected.
    if (shown.id === id) shown.select(getNextChapterIdAfterDelete(chapters, id) ?? null)
    // Reached only when the deletion went through. After a failure the dialog stays open and can
    // show the error.
    setAsked(undefined)
    await refresh()
    // The row that had the keyboard is gone. A chapter that opens takes it by itself.
    if (shown.id !== id) focusProse({ preventScroll: true })
  }, 'editor.chapter.deleteFailed')
  return {
    dialog: asked && (
      <ConfirmDialog
        open
        title={t('editor.chapter.deleteConfirm', { title: asked.title })}
        description={t('editor.chapter.deleteNote')}
        confirmLabel={t('editor.tree.deleteChapter')}
        cancelLabel={t('common.cancel')}
        pending={deletion.isPending}
        error={deletion.error}
        onConfirm={() => void deletion.run(asked)}
        onCancel={() => setAsked(undefined)}
      />
    ),
    handleDeleteChapter: (chapterId) => {
      deletion.clearError()
      // An id that is not in the list gives undefined, and no dialog opens.
      setAsked(chapters.find(({ id }) => id === chapterId))
    },
  }
}
