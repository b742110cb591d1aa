import { mergeUpdates } from 'yjs'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { entityIdOf } from '../../sync/outbox/index.ts'
import {
  createLexicalContentFromPlainText,
  type HalfReadStream,
  hasUnfoldedJournal,
  listReplayJournal,
  projectYjsState,
  readToEnd,
  seedYjsStateFromContent,
  writeCheckpoint,
} from '../documents/index.ts'
import { novelPorts } from '../ports.ts'
import { readNeighbours } from './neighbours.ts'
import {
  captureExternalPayoffs,
  captureRecoveryGraph,
  EMPTY_GRAPH,
  OWNED_TABLES,
  type RecoveryGraph,
  reviveChapterOwnedGraph,
  type StoredRow,
} from './owned-graph.ts'
import { keptUntil } from './retention.ts'
import { leaveVolumeCopy } from './volumes.ts'

type RecoveryReason = 'local-delete' | 'remote-delete'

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
  word_count: number | null
  yjs_state: Uint8Array | null
}

/** Whether there is a copy of a deleted chapter, restored or not. */
export const hasChapterRecovery = (connection: Connection, chapterId: string): boolean =>
  statement(connection, 'SELECT 1 FROM chapter_recovery_packages WHERE source_chapter_id = ?').get(
    chapterId,
  ) !== undefined

/**
 * Keeps a copy of a chapter that is about to be deleted, with every word written since its last checkpoint.
 * Runs in the deletion's own transaction: a chapter that cannot be copied is not deleted. Answers whether there is a copy.
 */
export function captureChapterRecovery(
  connection: Connection,
  chapterId: string,
  reason: RecoveryReason,
  env: Env = systemEnv,
): boolean {
  if (hasChapterRecovery(connection, chapterId)) return true
  const row = connection
    .prepare('SELECT * FROM chapters WHERE id = ? AND deleted_at IS NULL')
    .get(chapterId) as ChapterRow | undefined
  if (!row || (reason === 'remote-delete' && isTextAwaited(connection, row))) return false

  const { state, content, plainText, wordCount } = writtenBody(connection, chapterId, row)
  const { yjs_state: _, ...metadata } = row
  const kept: ChapterRecoveryPackage = {
    chapter: { ...metadata, content, plain_text: plainText, word_count: wordCount },
    graph: captureRecoveryGraph(connection, chapterId, { withTrashOfNovel: true }),
    externalPayoffs: captureExternalPayoffs(connection, chapterId),
  }
  const now = env.now()
  connection
    .prepare(
      `INSERT INTO chapter_recovery_packages (
         id, source_chapter_id, project_id, title, reason, captured_at, expires_at, package_json, yjs_state,
         follows_chapter_id, followed_by_chapter_id
       ) VALUES (
         @id, @chapterId, @project_id, @title, @reason, @now, @expiresAt, @kept, @state,
         @follows_chapter_id, @followed_by_chapter_id
       )`,
    )
    .run({
      id: env.uuid(),
      chapterId,
      project_id: row.project_id,
      title: row.title,
      reason,
      now,
      expiresAt: keptUntil(connection, env),
      kept: JSON.stringify(kept),
      state,
      ...readNeighbours(connection, row.project_id, chapterId),
    })
  return true
}

/** Whether the text has yet to come from another computer. Who deletes the chapter there keeps it; a copy from here would be empty. */
const isTextAwaited = (
  connection: Connection,
  { id, yjs_state: state, content, plain_text: text }: ChapterRow,
) => !state && !content && !text && listReplayJournal(connection, id as string).length === 0

/** Others had written more in the chapter than was known here when it was deleted: its copy gets that, too. */
export function addToChapterRecovery(
  connection: Connection,
  chapterId: string,
  stream: HalfReadStream,
): void {
  const kept = connection
    .prepare(
      `SELECT package_json AS json, yjs_state AS state FROM chapter_recovery_packages
       WHERE source_chapter_id = ? AND length(yjs_state) > 0`,
    )
    .get(chapterId) as { json: string; state: Buffer } | undefined
  if (!kept) return
  const state = readToEnd(new Uint8Array(kept.state), stream)
  const { content, plainText, wordCount } = projectYjsState(state)
  const whole = JSON.parse(kept.json) as ChapterRecoveryPackage
  Object.assign(whole.chapter, { content, plain_text: plainText, word_count: wordCount })
  connection
    .prepare(
      'UPDATE chapter_recovery_packages SET package_json = ?, yjs_state = ? WHERE source_chapter_id = ?',
    )
    .run(JSON.stringify(whole), state, chapterId)
}

/** The same for what they had told of it: a newer record takes the place of the one that was known. */
export function addFactsToChapterRecovery(connection: Connection, chapterId: string): void {
  const json = connection
    .prepare(
      `SELECT package_json FROM chapter_recovery_packages
       WHERE source_chapter_id = ? AND restored_chapter_id IS NULL AND package_json <> '{}'`,
    )
    .pluck()
    .get(chapterId) as string | undefined
  if (json === undefined) return
  const whole = JSON.parse(json) as ChapterRecoveryPackage
  const late = captureRecoveryGraph(connection, chapterId)
  for (const table of OWNED_TABLES) {
    const rows = new Map(whole.graph[table].map((row) => [entityIdOf(table, row), row]))
    for (const row of late[table]) {
      const id = entityIdOf(table, row)
      if (Number(row.version) > Number(rows.get(id)?.version ?? -1)) rows.set(id, row)
    }
    whole.graph[table] = [...rows.values()]
  }
  connection
    .prepare('UPDATE chapter_recovery_packages SET package_json = ? WHERE source_chapter_id = ?')
    .run(JSON.stringify(whole), chapterId)
}

/**
 * A chapter that was deleted here lives on elsewhere, and its row is back: it gets its text from its copy, with the words
 * that nobody else has seen, and what it had brought into the story. The copy goes, or the next deletion would keep none of
 * what is written from now on.
 */
export function reviveChapter(
  connection: Connection,
  { chapterId, projectId }: { chapterId: string; projectId: string },
  env: Env = systemEnv,
): void {
  const kept = connection
    .prepare(
      `DELETE FROM chapter_recovery_packages WHERE source_chapter_id = ?
       RETURNING package_json AS json, yjs_state AS state,
         restored_chapter_id AS restoredChapterId`,
    )
    .get(chapterId) as { json: string; state: Buffer; restoredChapterId: string | null } | undefined
  leaveVolumeCopy(connection, chapterId)
  // Its events have their own names again, also if the author has restored a copy.
  connection
    .prepare(
      `DELETE FROM restored_events
       WHERE deleted_asset_id IN (SELECT asset_id FROM asset_event_details WHERE source_chapter_id = ?)`,
    )
    .run(chapterId)
  let unsent = EMPTY_GRAPH
  // What the author has restored meanwhile has those words.
  if (kept?.restoredChapterId === null) {
    const yjsState = new Uint8Array(kept.state)
    writeCheckpoint(connection, { chapterId, yjsState, ...projectYjsState(yjsState), targetSeq: 0 }, env)
    unsent = (JSON.parse(kept.json) as ChapterRecoveryPackage).graph
  }
  const touched = reviveChapterOwnedGraph(connection, chapterId, unsent, env)
  novelPorts.rebuildStoryProjections(connection, projectId, touched)
}

interface WrittenBody extends ReturnType<typeof projectYjsState> {
  state: Uint8Array
}

/**
 * The whole body as one state, with its text: what was stored, or what an older chapter holds instead, and the journal.
 * The row of a chapter whose journal is folded has its text; reading it out of the state would take most of a deletion.
 */
function writtenBody(connection: Connection, chapterId: string, row: ChapterRow): WrittenBody {
  const { yjs_state: stored, content, plain_text: plainText, word_count: wordCount } = row
  if (stored?.length && content && plainText && !hasUnfoldedJournal(connection, chapterId))
    return { state: stored, content, plainText, wordCount: wordCount ?? 0 }
  const whole = stored?.length
    ? stored
    : seedYjsStateFromContent(content || createLexicalContentFromPlainText(plainText ?? ''))
  const later = listReplayJournal(connection, chapterId).map(({ updateBytes }) => updateBytes)
  const state = later.length === 0 ? whole : mergeUpdates([whole, ...later])
  return { state, ...projectYjsState(state) }
}
