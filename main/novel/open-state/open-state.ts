/*
 * Keeps one row per novel in project_open_state and turns it into a ProjectOpenState and back. An
 * update reads the stored state, lays the input over it and writes the whole row again, while
 * marking a novel as opened touches only the two times of a row that exists. Both end by reading
 * the row back, so a caller gets what a later read would give. Reading is lenient: a column that
 * is missing or broken falls back to a default or to null.
 */
import {
  type CursorPosition,
  DEFAULT_WRITING_ASSISTANT_PREFERENCES,
  type ProjectOpenState,
  type UpdateOpenStateInput,
  WORKSPACE_DESTINATIONS,
  type WritingAssistantPreferences,
} from '../../../shared/novel/index.ts'
import { requireSeen } from '../../ipc/index.ts'
import { type Connection, type Env, logErrorMetadata, noteChange, systemEnv } from '../../runtime/index.ts'
import { requireText } from '../given-values.ts'

/**
 * The columns ending in _json hold serialized text. Their names matter to the types too, since
 * readJson accepts only columns with that ending.
 */
interface OpenStateRow {
  writing_resume_note: string | null
  last_open_chapter_id: string | null
  last_cursor_position_json: string | null
  last_destination: string | null
  writing_assistant_preferences_json: string | null
  ai_assistant_workspace_json: string | null
  last_opened_at: number
  updated_at: number
}

/** Where the author left a novel; null for one that was never opened. */
export function getProjectOpenState(connection: Connection, projectId: string): ProjectOpenState | null {
  const id = projectId.trim()
  const row = connection.prepare('SELECT * FROM project_open_state WHERE project_id = ?').get(id) as
    | OpenStateRow
    | undefined
  return row ? openStateFromRow(id, row) : null
}

/**
 * A destination that is not among the known ones becomes 'work_home', and preferences that are
 * missing or cannot be parsed become the defaults, so neither is ever null for the caller.
 */
function openStateFromRow(projectId: string, row: OpenStateRow): ProjectOpenState {
  return {
    projectId,
    writingResumeNote: row.writing_resume_note ?? '',
    lastDestination: WORKSPACE_DESTINATIONS.find((known) => known === row.last_destination) ?? 'work_home',
    writingAssistantPreferences:
      readJson<WritingAssistantPreferences>(row, 'writing_assistant_preferences_json') ??
      defaultPreferences(),
    lastOpenChapterId: row.last_open_chapter_id,
    lastCursorPosition: readJson<CursorPosition>(row, 'last_cursor_position_json'),
    lastOpenedAt: row.last_opened_at,
    updatedAt: row.updated_at,
    aiAssistantWorkspace: readJson(row, 'ai_assistant_workspace_json'),
  }
}

/** A field that cannot be read is lost; the novel still opens. */
function readJson<T>(row: OpenStateRow, column: keyof OpenStateRow & `${string}_json`): T | null {
  const text = row[column]
  if (text === null) return null
  try {
    // The text 'null', which is what a null workspace is written as, parses to null and so reads
    // the same as an empty column.
    return JSON.parse(text) as T | null
  } catch (error) {
    // Names the column and not its text, which may hold the author's words.
    logErrorMetadata(`[project-open-state] Failed to parse ${column}`, error)
    return null
  }
}

/**
 * The spread copies only the outer object. Without a new array, callers would share the
 * expandedPanels of the constant, and a change by one would show up for the others.
 */
const defaultPreferences = () => ({ ...DEFAULT_WRITING_ASSISTANT_PREFERENCES, expandedPanels: [] })

/** Changes what the input names and keeps the rest. */
export function updateProjectOpenState(
  connection: Connection,
  input: UpdateOpenStateInput,
  env: Env = systemEnv,
): ProjectOpenState {
  const projectId = requireText(input.projectId, 'Project ID is required to update open state.')
  const stored = getProjectOpenState(connection, projectId)
  // Stands before the write, so that a refusal leaves the row as it was. A novel without a row
  // counts as having an empty note.
  requireSeen(input.before, { writingResumeNote: stored?.writingResumeNote ?? '' })
  const now = env.now()
  // For the note, the destination and the preferences, null means the same as absent and keeps the
  // stored value. The three fields that go through chosen can be cleared with null. The time of
  // the last opening is carried over, because a patch is not an opening.
  const next: ProjectOpenState = {
    projectId,
    writingResumeNote: input.writingResumeNote ?? stored?.writingResumeNote ?? '',
    lastDestination: input.lastDestination ?? stored?.lastDestination ?? 'work_home',
    writingAssistantPreferences:
      input.writingAssistantPreferences ?? stored?.writingAssistantPreferences ?? defaultPreferences(),
    lastOpenChapterId: chosen(input.lastOpenChapterId, stored?.lastOpenChapterId),
    lastCursorPosition: chosen(input.lastCursorPosition, stored?.lastCursorPosition),
    aiAssistantWorkspace: chosen(input.aiAssistantWorkspace, stored?.aiAssistantWorkspace),
    lastOpenedAt: stored?.lastOpenedAt ?? now,
    updatedAt: now,
  }
  writeOpenState(connection, next)
  // For a novel without a row the stored note is undefined, which differs even from an empty one,
  // so the first write is noted as well. Later patches that touch only the cursor or the
  // destination are not.
  if (next.writingResumeNote !== stored?.writingResumeNote) noteChange(connection, projectId, 'novels')
  return readBack(connection, projectId, 'Failed to read back updated project open state.')
}

/** Null clears a field, an absent value keeps it. */
function chosen<T>(given: T | null | undefined, stored: T | null | undefined): T | null {
  // A plain ?? would not do here, since it would treat a given null as absent and bring the stored
  // value back.
  return given === undefined ? (stored ?? null) : given
}

/**
 * REPLACE removes the old row and inserts a new one, so a column left out of this list would lose
 * its value. The state has to be merged completely before it comes here.
 */
function writeOpenState(connection: Connection, state: ProjectOpenState): void {
  connection
    .prepare(
      `INSERT OR REPLACE INTO project_open_state (
         project_id, writing_resume_note, last_destination, writing_assistant_preferences_json,
         last_open_chapter_id, last_cursor_position_json, ai_assistant_workspace_json, last_opened_at, updated_at
       ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      state.projectId,
      state.writingResumeNote,
      state.lastDestination,
      JSON.stringify(state.writingAssistantPreferences),
      state.lastOpenChapterId,
      state.lastCursorPosition && JSON.stringify(state.lastCursorPosition),
      JSON.stringify(state.aiAssistantWorkspace),
      state.lastOpenedAt,
      state.updatedAt,
    )
}

/** Two novels opened within one millisecond still keep their order. */
export function markProjectOpened(
  connection: Connection,
  projectId: string,
  env: Env = systemEnv,
): ProjectOpenState {
  const id = requireText(projectId, 'Project ID is required to mark a project opened.')
  const now = env.now()
  // A first opening inserts the row. A later one moves only the times on, to the clock or to one
  // past the last opening, whichever is greater: 1000 after 1000 becomes 1001, and a clock that
  // was set back still gives a later time. Both expressions see last_opened_at as it was before
  // the update, so the two columns end up equal.
  connection
    .prepare(
      `INSERT INTO project_open_state (
         project_id, last_destination, writing_assistant_preferences_json, last_opened_at, updated_at
       ) VALUES (@id, 'work_home', @preferences, @now, @now)
       ON CONFLICT (project_id) DO UPDATE SET
         last_opened_at = max(@now, last_opened_at + 1),
         updated_at = max(@now, last_opened_at + 1)`,
    )
    .run({ id, now, preferences: JSON.stringify(DEFAULT_WRITING_ASSISTANT_PREFERENCES) })
  // The shelf begins with the novel that was opened last.
  noteChange(connection, id, 'novels')
  return readBack(connection, id, 'Failed to read back project open state after marking it opened.')
}

function readBack(connection: Connection, projectId: string, failure: string): ProjectOpenState {
  const state = getProjectOpenState(connection, projectId)
  if (!state) throw new Error(failure)
  return state
}
