import type { ChapterSaveStatus } from '../connection/outbox.ts'

/** What an author is told about saving. "idle": nothing was written since the chapter was opened. */
export type SaveState = 'idle' | 'dirty' | 'saving' | 'overdue' | 'saved' | 'error'

/** A disk that takes nothing is an error like any other here; what to do about it stands beside it. */
export const saveStateOf = (status: ChapterSaveStatus): SaveState =>
  status === 'recovery_required' ? 'error' : status
