/*
 * Hands standIn note calls that work on one array in memory, so a saved note stays listed until
 * the page reloads.
 */
import type { ReportNote } from '../../../../shared/research/index.ts'
import { standIn } from '../../stand-in.ts'

const notes: ReportNote[] = []

standIn({
  // Gives back the array itself, not a copy, so a note pushed later also shows in a list handed
  // out before.
  listReportNotes: async () => notes,
  saveReportNote: async ({ id = crypto.randomUUID(), ...note }) => {
    const saved = { ...note, id, createdAt: Date.now(), updatedAt: Date.now() }
    notes.push(saved)
    return saved
  },
  keepUnsavedTexts: async () => {},
})
