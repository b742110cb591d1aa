import { useCallback } from 'react'
import type { ReportNote } from '../../../../../shared/research/index.ts'
import { type ChangeSignal, quillVane, useRead } from '../../../../shell/index.ts'
import type { NoteDraft } from './report-reading.ts'
import { dropUnsavedNote } from './unsaved-notes.ts'

/** Another window may have written some. */
const windowCameForward: ChangeSignal = (listener) => {
  window.addEventListener('focus', listener)
  return () => window.removeEventListener('focus', listener)
}
const SIGNALS = [windowCameForward]
const NONE: readonly ReportNote[] = []

export function useReportNotes(reportId: string) {
  const { value, error, refresh, patch } = useRead<ReportNote[]>(
    `report-notes:${reportId}`,
    () => quillVane.listReportNotes({ reportId }),
    { refetchOn: SIGNALS },
  )
  const save = useCallback(
    async ({ id, sectionId, start, end, quote, comment }: NoteDraft) => {
      const saved = await quillVane.saveReportNote({ id, reportId, sectionId, start, end, quote, comment })
      dropUnsavedNote(reportId, id)
      patch((notes) =>
        notes.some((note) => note.id === id)
          ? notes.map((note) => (note.id === id ? saved : note))
          : [...notes, saved],
      )
      // In the order in which their passages are read.
      void refresh()
      return saved
    },
    [reportId, patch, refresh],
  )
  const remove = useCallback(
    async (id: string) => {
      await quillVane.deleteReportNote({ reportId, id })
      dropUnsavedNote(reportId, id)
      patch((notes) => notes.filter((note) => note.id !== id))
      void refresh()
    },
    [reportId, patch, refresh],
  )
  return { notes: value ?? NONE, failed: error !== undefined, retry: () => void refresh(), save, remove }
}
