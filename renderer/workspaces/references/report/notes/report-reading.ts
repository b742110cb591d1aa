import type { ReportNote, ReportPassage, ReportPlace } from '../../../../../shared/research/index.ts'

/** A note as its author writes it. Its id is made with its first word, so that saving twice makes one note. */
export type NoteDraft = Omit<ReportPassage, 'reportId'> & Pick<ReportNote, 'id' | 'comment'>

/** What a reader does with the passages of a report. */
export interface ReportReading {
  reportId: string
  notes: readonly ReportNote[]
  activeNoteId: string | undefined
  openNote: (noteId: string) => void
  /**
   * `before` is the comment that the author knows to be stored. Undefined when another one stands there by now: it is among
   * `notes` then, and nothing was saved.
   */
  saveNote: (draft: NoteDraft, before: string) => Promise<ReportNote | undefined>
  removeNote: (id: string) => Promise<void>
  /** Takes a passage into the message to the assistant. */
  chat: (section: ReportPlace, text: string) => void
}
