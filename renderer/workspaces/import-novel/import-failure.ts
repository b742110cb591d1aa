/*
 * Turns whatever failed during an import into the key of a message. `REASONS` covers both files
 * the shell could not read and refusals by the main process, and its keys are also how
 * `refusalReason` recognizes a refusal.
 */
import type { ImportRefusal } from '../../../shared/novel/index.ts'
import {
  describeIpcError,
  type MessageKey,
  type UnreadableManuscript,
  UnreadableManuscriptError,
} from '../../shell/index.ts'

const REASONS: Record<ImportRefusal | UnreadableManuscript, MessageKey> = {
  unknown_format: 'import.dialog.unknownFormat',
  misnamed: 'import.dialog.misnamed',
  too_large: 'import.dialog.tooLarge',
  damaged: 'import.dialog.damaged',
  pattern: 'import.dialog.badPattern',
  empty: 'import.dialog.empty',
  too_many_chapters: 'import.dialog.tooManyChapters',
  outdated_preview: 'import.dialog.previewFailed',
}

/** What was wrong with the manuscript, else with the request, else `fallback`. */
export function importFailureKey(error: unknown, fallback: MessageKey): MessageKey {
  if (error instanceof UnreadableManuscriptError) return REASONS[error.reason]
  const reason = refusalReason(error)
  if (reason) return REASONS[reason]
  const { kind, messageKey } = describeIpcError(error)
  // The general kinds give way to the caller's `fallback`, which names the step that failed; other
  // kinds, such as a full disk, keep their own message.
  return kind === 'server' || kind === 'validation' ? fallback : messageKey
}

/** Why the main process has refused the manuscript; undefined for any other failure. */
export function refusalReason(error: unknown): ImportRefusal | undefined {
  const { details } = error as { details?: { reason?: string } }
  const reason = details?.reason
  // `Object.hasOwn` keeps inherited names such as `toString` from passing as reasons.
  return reason !== undefined && Object.hasOwn(REASONS, reason) ? (reason as ImportRefusal) : undefined
}
