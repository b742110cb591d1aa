import type {
  DeletedProject,
  ProjectGenre,
  ProjectLanguage,
  ProjectRecord,
  ProjectStats,
  SubmissionPlatform,
} from '../../../shared/novel/index.ts'
import { IPC_ERROR_TOKENS } from '../../../shared/requests/index.ts'
import { AppIpcError, refusal } from '../../ipc/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import {
  projectFromRow,
  type ProjectRow,
  toProjectGenre,
  toProjectLanguage,
  toSubmissionPlatform,
} from './project-row.ts'
import { readExpiry } from './retention.ts'

const PROJECTS = `
  SELECT projects.*, project_open_state.last_opened_at
  FROM projects LEFT JOIN project_open_state ON project_open_state.project_id = projects.id`
const LIVE_PROJECTS = `${PROJECTS} WHERE projects.deleted_at IS NULL`

const MAX_PAGE_LENGTH = 30

export function getProject(connection: Connection, id: string): ProjectRecord | null {
  const row = connection.prepare(`${LIVE_PROJECTS} AND projects.id = ?`).get(id) as ProjectRow | undefined
  return row ? projectFromRow(row, readStats(connection)(row)) : null
}

/** The same, also of a novel that lies in the trash: whoever is at work on it goes on. */
export function getStoredProject(connection: Connection, id: string): ProjectRecord | null {
  const find = connection.prepare(`${PROJECTS} WHERE projects.id = ? AND projects.permanently_deleted = 0`)
  const row = find.get(id) as ProjectRow | undefined
  return row ? projectFromRow(row, readStats(connection)(row)) : null
}

interface ProjectLintRow {
  language: ProjectLanguage
  genre: ProjectGenre
  submissionPlatform: SubmissionPlatform | null
  /** As it is stored. */
  bannedLexiconConfig: string | null
}

/** What decides how the prose of a novel is checked. */
export function readProjectLintRow(connection: Connection, id: string): ProjectLintRow | undefined {
  const row = statement(
    connection,
    `SELECT language, genre, submission_platform, banned_lexicon_config FROM projects
     WHERE id = ? AND deleted_at IS NULL`,
  ).get(id) as
    | Pick<ProjectRow, 'language' | 'genre' | 'submission_platform' | 'banned_lexicon_config'>
    | undefined
  return (
    row && {
      language: toProjectLanguage(row.language),
      genre: toProjectGenre(row.genre),
      submissionPlatform: toSubmissionPlatform(row.submission_platform),
      bannedLexiconConfig: row.banned_lexicon_config,
    }
  )
}

export const listLiveProjectIds = (connection: Connection): string[] =>
  connection.prepare('SELECT id FROM projects WHERE deleted_at IS NULL ORDER BY id').pluck().all() as string[]

/** The novels on the shelf: the one opened last comes first, and a new one counts as just opened. */
export function listProjects(connection: Connection): ProjectRecord[] {
  const rows = connection
    .prepare(`${LIVE_PROJECTS} ORDER BY coalesce(last_opened_at, created_at) DESC, projects.id`)
    .all() as ProjectRow[]
  const statsOf = readStats(connection)
  return rows.map((row) => projectFromRow(row, statsOf(row)))
}

interface ProjectPage {
  items: ProjectRecord[]
  nextOffset: number | null
}

/** The newest novels first, by parts of their title when there is a query. */
export function listProjectPage(
  connection: Connection,
  input: { query?: string; limit: number; offset: number },
): ProjectPage {
  const limit = Math.min(Math.max(input.limit, 1), MAX_PAGE_LENGTH)
  const offset = Math.max(input.offset, 0)
  const rows = connection
    .prepare(
      `${LIVE_PROJECTS} AND projects.title LIKE ?
       ORDER BY projects.created_at DESC, projects.id LIMIT ? OFFSET ?`,
    )
    .all(`%${input.query ?? ''}%`, limit + 1, offset) as ProjectRow[]
  const statsOf = readStats(connection)
  return {
    items: rows.slice(0, limit).map((row) => projectFromRow(row, statsOf(row))),
    nextOffset: rows.length > limit ? offset + limit : null,
  }
}

/** The recycle bin, what was thrown away last first. */
export function listDeletedProjects(connection: Connection): DeletedProject[] {
  const novels = connection
    .prepare(
      `SELECT id, title, genre, language, cover_url AS coverUrl, deleted_at AS deletedAt FROM projects
       WHERE deleted_at IS NOT NULL AND permanently_deleted = 0 ORDER BY deleted_at DESC, id`,
    )
    .all() as Omit<DeletedProject, 'expiresAt'>[]
  const expiryOf = readExpiry(connection)
  return novels.map((novel) => ({ ...novel, expiresAt: expiryOf(novel.id, novel.deletedAt) }))
}

/** Whether the novel is there and not in the recycle bin. */
export function isLiveProject(connection: Connection, id: string): boolean {
  const find = connection.prepare('SELECT 1 FROM projects WHERE id = ? AND deleted_at IS NULL')
  return find.get(id) !== undefined
}

/** For what is added to a novel: one in the trash has to be restored first. */
export function requireProject(connection: Connection, projectId: string): void {
  if (isLiveProject(connection, projectId)) return
  requireStoredProject(connection, projectId)
  throw refusal('novel_in_trash', 'The novel is in the trash. It has to be restored first.')
}

/** For what is written in a novel, also in one that lies in the trash. */
export function requireStoredProject(connection: Connection, projectId: string): void {
  const find = connection.prepare('SELECT 1 FROM projects WHERE id = ? AND permanently_deleted = 0')
  if (!find.get(projectId)) throw new AppIpcError('NOT_FOUND', IPC_ERROR_TOKENS.notFound)
}

/**
 * Counts over the chapters as they stood at their last checkpoint. Writing does not touch a chapter's own time. Its journal has
 * the last word's, which an activity may lack: a crash comes before it is noted.
 */
function readStats(connection: Connection): (row: ProjectRow) => ProjectStats {
  const ofChapters = connection.prepare(
    `SELECT count(*) AS chapterCount, coalesce(sum(word_count), 0) AS totalWordCount,
       coalesce(max(max(
         chapters.updated_at, coalesce(last_local_edit_at, 0), coalesce(last_remote_edit_at, 0)
       )), 0) AS changedAt
     FROM chapters LEFT JOIN chapter_yjs_sync_state AS state ON state.chapter_id = chapters.id
     WHERE project_id = ? AND deleted_at IS NULL`,
  )
  const lastActivity = connection
    .prepare('SELECT coalesce(max(created_at), 0) FROM activity_logs WHERE project_id = ?')
    .pluck()
  return ({ id, updated_at }) => {
    const { changedAt, ...counts } = ofChapters.get(id) as Omit<ProjectStats, 'lastUpdatedAt'> & {
      changedAt: number
    }
    return { ...counts, lastUpdatedAt: Math.max(updated_at, changedAt, lastActivity.get(id) as number) }
  }
}
