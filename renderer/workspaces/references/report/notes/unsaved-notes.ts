import { useSyncExternalStore } from 'react'
import { dropUnsaved, keepUnsaved, readUnsaved } from '../../../../shell/index.ts'
import type { NoteDraft, ReportReading } from './report-reading.ts'

// What was written beside a report and neither saved nor given up. Notes are as safe as prose: whoever leaves one by Escape,
// for another report or by a crash finds it in the drawer.

const keyOf = (reportId: string) => `quillVane_reportNotes:${reportId}`

const listeners = new Set<() => void>()
let changes = 0

export interface UnsavedNote extends NoteDraft {
  /** The comment that was stored when its author began; earlier versions have not kept it. */
  before?: string
}

export const unsavedNotes = (reportId: string): UnsavedNote[] =>
  (readUnsaved(keyOf(reportId))?.value as UnsavedNote[] | undefined) ?? []

export function useUnsavedNotes(reportId: string): UnsavedNote[] {
  useSyncExternalStore(subscribe, () => changes)
  return unsavedNotes(reportId)
}

/** Of all that the author has written beside the report, saved or not. */
export function useNoteCount({ reportId, notes }: Pick<ReportReading, 'reportId' | 'notes'>): number {
  const unsaved = useUnsavedNotes(reportId).filter(({ id }) => !notes.some((note) => note.id === id))
  return notes.length + unsaved.length
}

export function keepUnsavedNote(reportId: string, draft: UnsavedNote): void {
  write(reportId, [...unsavedNotes(reportId).filter(({ id }) => id !== draft.id), draft])
}

export function dropUnsavedNote(reportId: string, noteId: string): void {
  const notes = unsavedNotes(reportId)
  const others = notes.filter(({ id }) => id !== noteId)
  if (others.length < notes.length) write(reportId, others)
}

/** The report is gone, and with it every passage that they were about. */
export const dropUnsavedNotes = (reportId: string): void => write(reportId, [])

function write(reportId: string, notes: readonly UnsavedNote[]): void {
  if (notes.length > 0) keepUnsaved(keyOf(reportId), notes)
  else dropUnsaved(keyOf(reportId))
  changes++
  for (const listener of listeners) listener()
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
