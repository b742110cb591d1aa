/*
 * Writes the rows of the projects table and records each change for sync. A new novel is inserted,
 * given its instructions when there are some, read back and then recorded as a creation. Changes
 * of status, cover or metadata are first turned into a map from column to value, which one shared
 * function writes while it raises the version. That function also accepts a novel in the trash, as
 * long as it is not permanently deleted, and returns the stored record with fresh statistics.
 */
import {
  type CreateProjectInput,
  type ProjectRecord,
  type ProjectStatus,
  type UpdateProjectInput,
  usualNovelLength,
} from '../../../shared/novel/index.ts'
import { requireSeen } from '../../ipc/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { recordEntityCreate, recordRaisedVersion } from '../../sync/outbox/index.ts'
import { requireProjectId, requireText, toPlannedWords } from '../given-values.ts'
import { upsertProjectInstructions } from './instructions.ts'
import { toProjectGenre, toProjectLanguage, toProjectStatus } from './project-row.ts'
import { getProject, getStoredProject, isLiveProject, requireStoredProject } from './read-projects.ts'

export function createProject(
  connection: Connection,
  input: CreateProjectInput,
  env: Env = systemEnv,
): ProjectRecord {
  const title = requireTitle(input.title)
  const id = env.uuid()
  const now = env.now()
  // Normalised once, because it is stored and also picks the planned length when the input names
  // none.
  const language = toProjectLanguage(input.language)
  // Both times get the same moment, so a new novel sorts by its creation until it has been opened.
  connection
    .prepare(
      `INSERT INTO projects (
         id, title, description, genre, language, estimated_word_count, created_at, updated_at
       ) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      id,
      title,
      input.description ?? '',
      toProjectGenre(input.genre),
      language,
      toPlannedWords(input.estimatedWordCount ?? usualNovelLength(language)),
      now,
      now,
    )
  const { instructionsMarkdown } = input
  // Instructions of nothing but white space are skipped; others are passed on untrimmed. The row
  // is there by now, so they can refer to its id.
  if (instructionsMarkdown?.trim()) {
    upsertProjectInstructions(connection, { projectId: id, content: instructionsMarkdown }, env)
  }
  const project = getProject(connection, id)
  if (!project) throw new Error('Created project could not be read back.')
  recordEntityCreate(connection, 'projects', id, env)
  return project
}

export function updateProjectStatus(
  connection: Connection,
  id: string,
  status: ProjectStatus,
  env: Env = systemEnv,
): ProjectRecord {
  return changeProject(connection, id, { status: toProjectStatus(status) }, env)
}

/** Null takes the cover away. */
export function updateProjectCover(
  connection: Connection,
  id: string,
  coverUrl: string | null,
  env: Env = systemEnv,
): ProjectRecord {
  // Null is a value here, not an omission: the key is present, so the column is set to NULL and
  // the version rises.
  return changeProject(connection, id, { cover_url: coverUrl }, env)
}

export function updateProjectMetadata(
  connection: Connection,
  input: UpdateProjectInput,
  env: Env = systemEnv,
): ProjectRecord {
  const { title, genre, language, estimatedWordCount, submissionPlatform, bannedLexiconConfig } = input
  // Undefined leaves a column alone, because spreading false adds no key, while null is written.
  // With only a title of 'Ebb' given, the map is { title: 'Ebb' }. A null lexicon stays null
  // instead of becoming the text "null".
  const changes = {
    ...(input.description !== undefined && { description: input.description }),
    ...(title !== undefined && { title: requireTitle(title) }),
    ...(genre !== undefined && { genre: toProjectGenre(genre) }),
    ...(language !== undefined && { language: toProjectLanguage(language) }),
    ...(estimatedWordCount !== undefined && { estimated_word_count: toPlannedWords(estimatedWordCount) }),
    ...(submissionPlatform !== undefined && { submission_platform: submissionPlatform }),
    ...(bannedLexiconConfig !== undefined && {
      banned_lexicon_config: bannedLexiconConfig && JSON.stringify(bannedLexiconConfig),
    }),
  }
  // Stands before the write, so that a refusal leaves the novel as it was.
  if (input.before)
    requireSeen(input.before, { description: getStoredProject(connection, input.id)?.description })
  // Instructions are no column of this table, so they go along as a callback, which gets the
  // checked id.
  return changeProject(connection, input.id, changes, env, (projectId) => {
    const content = input.instructionsMarkdown
    if (content !== undefined) upsertProjectInstructions(connection, { projectId, content }, env)
  })
}

/**
 * These names are put into the SQL text itself, whereas values are bound. Keep the union to real
 * column names.
 */
type ProjectColumn =
  | 'title'
  | 'description'
  | 'genre'
  | 'language'
  | 'status'
  | 'cover_url'
  | 'estimated_word_count'
  | 'submission_platform'
  | 'banned_lexicon_config'

/** Writes the given columns of a novel and tells the cloud copy. */
function changeProject(
  connection: Connection,
  givenId: string,
  changes: Partial<Record<ProjectColumn, string | number | null>>,
  env: Env,
  also: (projectId: string) => void = () => {},
): ProjectRecord {
  const id = requireProjectId(givenId)
  requireStoredProject(connection, id)
  // Keys and values come from one object and so have the same order: title and genre give "title =
  // ?, genre = ?", with the time and the id bound last. Without columns the SET list would begin
  // with a comma, hence the check.
  const columns = Object.keys(changes)
  if (columns.length > 0) {
    connection
      .prepare(
        `UPDATE projects SET ${columns.map((column) => `${column} = ?`).join(', ')}, updated_at = ?,
           version = version + 1
         WHERE id = ?`,
      )
      .run(...Object.values(changes), env.now(), id)
  }
  also(id)
  recordProjectChange(connection, id, env)
  // Cannot be null: the check above asks for the same row under the same condition.
  return getStoredProject(connection, id)!
}

/** For writers that raise the novel's version themselves. One in the trash stays there on other computers, too. */
export function recordProjectChange(connection: Connection, id: string, env: Env): void {
  recordRaisedVersion(connection, 'projects', id, isLiveProject(connection, id) ? 'update' : 'delete', env)
}

const requireTitle = (title: string) => requireText(title, 'Project title is required.')
