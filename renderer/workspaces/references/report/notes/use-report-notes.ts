/*
 * Reads the notes of a report and gives the functions that save and remove them. Both wait for the
 * stored change, then drop the unsaved words and patch the list that was read, so it need not be
 * fetched again. A save names the comment it expects to replace; on a conflict the list is read
 * anew, and the save is either tried again or handed back to the author.
 */
import { useCallback } from 'react'
import type { ReportNote } from '../../../../../shared/research/index.ts'
import { hidesNews, isConflict, quillVane, useRead } from '../../../../shell/index.ts'
import type { NoteDraft } from './report-reading.ts'
import { dropUnsavedNote } from './unsaved-notes.ts'

/**
 * One shared array, so that `notes` keeps its identity while nothing has been read; effects and
 * memos depend on it.
 */
const NONE: readonly ReportNote[] = []

export function useReportNotes(reportId: string) {
  const { value, error, refresh, patch } = useRead<ReportNote[]>(
    `report-notes:${reportId}`,
    () => quillVane.listReportNotes({ reportId }),
    { shows: ['reports'] },
  )
  const save = useCallback(
    async (draft: NoteDraft, before: string) => {
      const { id } = draft
      const saved = await saveNote(reportId, draft, before, (now) => patch(() => now))
      if (!saved) return undefined
      // After the save, never before: if that throws or returns undefined, the words stay in the
      // store.
      dropUnsavedNote(reportId, id)
      patch((notes) =>
        notes.some((note) => note.id === id)
          ? notes.map((note) => (note.id === id ? saved : note))
          : [...notes, saved],
      )
      return saved
    },
    [reportId, patch],
  )
  const remove = useCallback(
    async (id: string) => {
      // Comes first for the same reason: a failed removal leaves both the list and the unsaved
      // words as they were.
      await quillVane.deleteReportNote({ reportId, id })
      dropUnsavedNote(reportId, id)
      patch((notes) => notes.filter((note) => note.id !== id))
    },
    [reportId, patch],
  )
  return { notes: value ?? NONE, failed: error !== undefined, retry: () => void refresh(), save, remove }
}

/** Undefined where another window has saved other words, which the author has to see first. */
async function saveNote(
  reportId: string,
  { id, sectionId, start, end, quote, comment }: NoteDraft,
  before: string,
  onNews: (notes: ReportNote[]) => void,
): Promise<ReportNote | undefined> {
  const note = { id, reportId, sectionId, start, end, quote, comment }
  // Ends by a return or a throw. If "a" was expected but "b" is stored, the first try is refused;
  // unless "b" has to be shown first, the second try expects "b". A further round needs yet
  // another stored comment. A note removed meanwhile counts as an empty one.
  for (let known = before; ;) {
    try {
      return await quillVane.saveReportNote({ ...note, before: { comment: known } })
    } catch (error) {
      if (!isConflict(error)) throw error
      const notes = await quillVane.listReportNotes({ reportId })
      const stored = commentOf(notes, id)
      // Refused for another reason, it would be refused for ever.
      if (stored === known) throw error
      // Before the decision below, so that an editor that stays open already finds the other words
      // in `notes`.
      onNews(notes)
      if (hidesNews(known, comment, stored)) return undefined
      known = stored
    }
  }
}

/** As it is stored; a note that nobody has saved yet says nothing. */
export const commentOf = (notes: readonly ReportNote[], noteId: string): string =>
  notes.find(({ id }) => id === noteId)?.comment ?? ''
