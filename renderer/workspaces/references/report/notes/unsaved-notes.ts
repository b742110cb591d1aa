import { useSyncExternalStore } from 'react'
import { dropUnsaved, keepUnsaved, readUnsaved } from '../../../../shell/index.ts'
import type { NoteDraft } from './report-reading.ts'

// What was written beside a report and neither saved nor given up. Notes are as safe as prose: whoever leaves one by Escape,
// for another report or by a crash finds it in the drawer.

const keyOf = (reportId: string) => `quillVane_reportNotes:${reportId}`

const listeners = new Set<() => void>()
let changes = 0

export const unsavedNotes = (reportId: string): NoteDraft[] =>
  (readUnsaved(keyOf(reportId))?.value as NoteDraft[] | undefined) ?? []

export function useUnsavedNotes(reportId: string): NoteDraft[] {
  useSyncExternalStore(subscribe, () => changes)
  return unsavedNotes(reportId)
}

export function keepUnsavedNote(reportId: string, draft: NoteDraft): void {
  write(reportId, [...unsavedNotes(reportId).filter(({ id }) => id !== draft.id), draft])
}

export function dropUnsavedNote(reportId: string, noteId: string): void {
  const notes = unsavedNotes(reportId)
  const others = notes.filter(({ id }) => id !== noteId)
  if (others.length < notes.length) write(reportId, others)
}

function write(reportId: string, notes: readonly NoteDraft[]): void {
  if (notes.length > 0) keepUnsaved(keyOf(reportId), notes)
  else dropUnsaved(keyOf(reportId))
  changes++
  for (const listener of listeners) listener()
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
