import { mergeUpdates } from 'yjs'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import {
  createLexicalContentFromPlainText,
  listReplayJournal,
  projectYjsState,
  seedYjsStateFromContent,
} from '../documents/index.ts'
import {
  captureExternalPayoffs,
  captureRecoveryGraph,
  type RecoveryGraph,
  type StoredRow,
} from './owned-graph.ts'

export const RETENTION_MS = 30 * 86_400_000

export type RecoveryReason = 'local-delete' | 'remote-delete'

/** What is kept of a deleted chapter, by the names of the columns, so that a restore can put it back. */
export interface ChapterRecoveryPackage {
  chapter: StoredRow
  graph: RecoveryGraph
  externalPayoffs: StoredRow[]
}

interface ChapterRow extends StoredRow {
  project_id: string
  title: string
  content: string | null
  plain_text: string | null
  yjs_state: Uint8Array | null
}

/**
 * Keeps a copy of a chapter that is about to be deleted, with every word written since its last checkpoint.
 * Runs in the deletion's own transaction: a chapter that cannot be copied is not deleted.
 */
export function captureChapterRecovery(
  connection: Connection,
  chapterId: string,
  reason: RecoveryReason,
  env: Env = systemEnv,
): void {
  const known = connection.prepare('SELECT 1 FROM chapter_recovery_packages WHERE source_chapter_id = ?')
  if (known.get(chapterId)) return
  const row = connection
    .prepare('SELECT * FROM chapters WHERE id = ? AND deleted_at IS NULL')
    .get(chapterId) as ChapterRow | undefined
  if (!row) return

  const state = writtenState(connection, chapterId, row)
  const { content, plainText, wordCount } = projectYjsState(state)
  const { yjs_state: _, ...metadata } = row
  const kept: ChapterRecoveryPackage = {
    chapter: { ...metadata, content, plain_text: plainText, word_count: wordCount },
    graph: captureRecoveryGraph(connection, chapterId),
    externalPayoffs: captureExternalPayoffs(connection, chapterId),
  }
  const now = env.now()
  connection
    .prepare(
      `INSERT INTO chapter_recovery_packages (
         id, source_chapter_id, project_id, title, reason, captured_at, expires_at, package_json, yjs_state
       ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      env.uuid(),
      chapterId,
      row.project_id,
      row.title,
      reason,
      now,
      now + RETENTION_MS,
      JSON.stringify(kept),
      state,
    )
}

/** The whole body as one state: what was stored, or what an older chapter holds instead, and the journal. */
function writtenState(connection: Connection, chapterId: string, row: ChapterRow): Uint8Array {
  const stored = row.yjs_state?.length
    ? row.yjs_state
    : seedYjsStateFromContent(row.content || createLexicalContentFromPlainText(row.plain_text ?? ''))
  const later = listReplayJournal(connection, chapterId).map(({ updateBytes }) => updateBytes)
  return later.length === 0 ? stored : mergeUpdates([stored, ...later])
}
