/*
 * Reads and saves the note of a chapter, both by way of presentChapterId. A save names the note
 * its writer started from, so one that was changed meanwhile is handed back, not overwritten.
 */
import type { NovelRequests } from '../../../shared/novel/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { recordRaisedVersion } from '../../sync/outbox/index.ts'
import { presentChapterId } from '../recovery/index.ts'

/** The author's note to the readers of a chapter, which is read and written without the chapter's text. */
export function getChapterNote(connection: Connection, chapterId: string): string | null {
  const row = connection
    .prepare('SELECT author_note AS note FROM chapters WHERE id = ? AND deleted_at IS NULL')
    .get(presentChapterId(connection, chapterId)) as { note: string | null } | undefined
  // Null means that there is no such chapter; a chapter without a note gives an empty string.
  // Saving depends on the difference.
  return row ? (row.note ?? '') : null
}

export function saveChapterNote(
  connection: Connection,
  { id, note, before }: NovelRequests['chapterSaveNote']['input'],
  env: Env = systemEnv,
): NovelRequests['chapterSaveNote']['result'] {
  const stored = getChapterNote(connection, id)
  if (stored === null) return null
  const next = note.trim()
  // Asked before the check on `before`, so repeating a save that went through succeeds without
  // raising the version again.
  if (next === stored.trim()) return { isSaved: true, note: stored }
  if (before.trim() !== stored.trim()) return { isSaved: false, note: stored }
  const presentId = presentChapterId(connection, id)
  // An emptied note is stored as NULL.
  connection
    .prepare('UPDATE chapters SET author_note = ?, updated_at = ?, version = version + 1 WHERE id = ?')
    .run(next || null, env.now(), presentId)
  recordRaisedVersion(connection, 'chapters', presentId, 'update', env)
  return { isSaved: true, note: next }
}
