import {
  digestOf,
  DocumentError,
  type HandleScope,
  mentionObject,
  resolveMention,
} from '../../../assistant/calls/index.ts'
import { presentChapterId } from '../../../novel/index.ts'
import { type Connection, type Env, systemEnv } from '../../../runtime/index.ts'
import { documentPath, parseDocumentPath } from '../../documents/paths.ts'

/**
 * A settlement that is being prepared. It belongs to one conversation, changes nothing of the author's, and is bound to what
 * its chapter was when it was begun.
 */
interface SettlementDraft {
  id: string
  projectId: string
  chapterId: string
  /** Of what the ledger had of the chapter, and of its text. */
  baseRevision: string
  content: string
  revision: string
  /** What came of it, once it was submitted. */
  result: Record<string, unknown> | null
}

const KIND = 'chapter-sync'
const MAX_OPEN_DRAFTS = 50

export const storyPath = (projectId: string, chapterId: string): string =>
  documentPath('app', ['projects', projectId, 'chapters', chapterId, 'story.yaml'])

export const draftPath = (id: string): string => documentPath('draft', [id, 'story.yaml'])

/** The last draft of a chapter stays beside the new one, so that both can be compared. */
export function createDraft(
  connection: Connection,
  scope: HandleScope,
  draft: Pick<SettlementDraft, 'projectId' | 'chapterId' | 'baseRevision' | 'content'>,
  env: Env = systemEnv,
): { draft: SettlementDraft; ref: string } {
  const { sessionId } = scope
  const { projectId, chapterId, baseRevision, content } = draft
  discardDrafts(connection, { sessionId, projectId, chapterId, keep: 1 }, env)
  // What earlier versions left unfinished, and what belongs to deleted chapters, can't be submitted any more.
  if (listOpenDrafts(connection, sessionId).length >= MAX_OPEN_DRAFTS)
    throw new DocumentError(
      'DRAFT_LIMIT',
      `Commit or discard existing drafts before creating more (maximum ${MAX_OPEN_DRAFTS} open drafts per session).`,
    )
  const id = env.uuid()
  const revision = digestOf([id, 1, 1, content])
  const now = env.now()
  connection
    .prepare(
      `INSERT INTO agent_document_drafts (id, session_id, project_id, target_path, kind, format_version, operation,
         base_revision, content, revision, generation, created_at, updated_at)
       VALUES (?, ?, ?, ?, '${KIND}', 1, 'update', ?, ?, ?, 1, ?, ?)`,
    )
    .run(id, sessionId, projectId, storyPath(projectId, chapterId), baseRevision, content, revision, now, now)
  const ref = mentionObject(connection, scope, 'draft', id)
  return { draft: { id, ...draft, revision, result: null }, ref }
}

interface DraftRow {
  id: string
  projectId: string
  targetPath: string
  baseRevision: string
  content: string
  revision: string
  result: string | null
}

export function readDraft(connection: Connection, scope: HandleScope, ref: string): SettlementDraft {
  const id = resolveMention(connection, scope, ref, 'draft')
  const row = connection
    .prepare(
      `SELECT id, project_id AS projectId, target_path AS targetPath, base_revision AS baseRevision, content, revision,
         commit_result_json AS result
       FROM agent_document_drafts
       WHERE id = ? AND session_id = ? AND kind = '${KIND}' AND status <> 'discarded'`,
    )
    .get(id, scope.sessionId) as DraftRow | undefined
  if (!row) throw new DocumentError('DOCUMENT_NOT_FOUND', 'Draft is unavailable in this session.')
  const { targetPath, result, ...draft } = row
  return {
    ...draft,
    chapterId: presentChapterId(connection, parseDocumentPath(targetPath).segments[3]!),
    result: result === null ? null : (JSON.parse(result) as Record<string, unknown>),
  }
}

/** Those of a conversation that are neither submitted nor discarded, the latest first. One for each chapter. */
export function listOpenDrafts(connection: Connection, sessionId: string): OpenDraft[] {
  return connection
    .prepare(
      `SELECT drafts.id, drafts.project_id AS projectId, chapters.id AS chapterId, chapters.title,
         chapters.order_index AS number, drafts.content,
         max(drafts.created_at) AS createdAt, drafts.updated_at AS updatedAt,
         ifnull(chapters.text_hash = chapters.continuity_content_hash, 0) AS isUpToDate
       FROM agent_document_drafts drafts
       JOIN chapters ON drafts.target_path = 'app://projects/' || chapters.project_id || '/chapters/' || chapters.id ||
         '/story.yaml' AND chapters.deleted_at IS NULL
       WHERE drafts.session_id = ? AND drafts.kind = '${KIND}' AND drafts.status = 'editing'
       GROUP BY drafts.target_path ORDER BY createdAt DESC`,
    )
    .all(sessionId) as OpenDraft[]
}

interface OpenDraft {
  id: string
  projectId: string
  chapterId: string
  title: string
  number: number
  content: string
  updatedAt: number
  /** The chapter's record knows its text: nothing has to be finished. */
  isUpToDate: 0 | 1
}

/** Lets go of everything that a conversation has prepared for the chapter of this draft. */
export function discardDraft(
  connection: Connection,
  sessionId: string,
  id: string,
  env: Env = systemEnv,
): void {
  const draft = listOpenDrafts(connection, sessionId).find((open) => open.id === id)
  if (draft) discardDrafts(connection, { ...draft, sessionId, keep: 0 }, env)
}

/** Fails when the draft has changed, or was submitted, since it was read. */
export function saveDraft(
  connection: Connection,
  { id, revision }: SettlementDraft,
  content: string,
  env: Env = systemEnv,
): void {
  const generation = connection
    .prepare('SELECT generation + 1 FROM agent_document_drafts WHERE id = ?')
    .pluck()
    .get(id) as number
  const { changes } = connection
    .prepare(
      `UPDATE agent_document_drafts SET content = ?, revision = ?, generation = ?, updated_at = ?
       WHERE id = ? AND revision = ? AND status = 'editing'`,
    )
    .run(content, digestOf([id, 1, generation, content]), generation, env.now(), id, revision)
  if (!changes) throw new DocumentError('DRAFT_CLOSED', 'Start a new draft to settle this chapter again.')
}

/** Closes a draft with what came of it, and lets go of the others of its chapter. */
export function commitDraft(
  connection: Connection,
  { sessionId }: HandleScope,
  { id, projectId, chapterId, revision }: SettlementDraft,
  result: object,
  env: Env = systemEnv,
): void {
  const { changes } = connection
    .prepare(
      `UPDATE agent_document_drafts SET status = 'committed', commit_result_json = ?, updated_at = ?
       WHERE id = ? AND revision = ? AND status = 'editing'`,
    )
    .run(JSON.stringify(result), env.now(), id, revision)
  if (!changes) throw new DocumentError('REVISION_CONFLICT', 'The draft changed. Submit it again.')
  discardDrafts(connection, { sessionId, projectId, chapterId, keep: 0 }, env)
}

function discardDrafts(
  connection: Connection,
  {
    sessionId,
    projectId,
    chapterId,
    keep,
  }: { sessionId: string; projectId: string; chapterId: string; keep: number },
  env: Env,
): void {
  connection
    .prepare(
      `UPDATE agent_document_drafts SET status = 'discarded', content = '', updated_at = @now WHERE id IN (
         SELECT id FROM agent_document_drafts
         WHERE session_id = @sessionId AND target_path = @path AND kind = '${KIND}' AND status = 'editing'
         ORDER BY created_at DESC, rowid DESC LIMIT -1 OFFSET @keep
       )`,
    )
    .run({ sessionId, path: storyPath(projectId, chapterId), keep, now: env.now() })
}
