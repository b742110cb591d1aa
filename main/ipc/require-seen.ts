import { IPC_ERROR_TOKENS } from '../../shared/requests/index.ts'
import { AppIpcError } from './errors/app-errors.ts'

/**
 * Refuses a save whose author has never read what it would replace. `before` holds the texts as the author knows them, if
 * the page has said so, and `stored` is the row that has them now.
 */
export function requireSeen<Row extends object>(
  before: { [Field in keyof Row]?: Row[Field] | null } | undefined,
  stored: Row,
): void {
  for (const [field, known] of Object.entries(before ?? {})) {
    if (wordsOf(known) !== wordsOf(stored[field as keyof Row]))
      throw new AppIpcError('CONFLICT', IPC_ERROR_TOKENS.conflict)
  }
}

/** Rows say "none" in two ways, and the space around a text is not always stored. */
const wordsOf = (text: unknown): string => (typeof text === 'string' ? text.trim() : '')
