/*
 * Cuts the planned chapters of a book into stored units and hands these to a reader in groups that
 * fit a token budget. Units are stored as offsets, and their text is read again from the source
 * whenever they are handed out. A handout picks the units, checks them against the source, records
 * a grant and a read span for each, and registers them as one group. Saved notes are given back
 * under the same budget. What has been done so far stands in the database, so one call goes on
 * where another stopped.
 */
import { listOf, parsedRecord } from '../../../shared/json.ts'
import { cutText } from '../../../shared/text/index.ts'
import { digestOf, DocumentError } from '../../assistant/calls/index.ts'
import type { ToolInstance } from '../../assistant/record/index.ts'
import { estimateTokensFromText } from '../../models/index.ts'
import { SourceAcquisitionError } from '../../network/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { readTaskPassage, readTaskSource } from '../books/index.ts'
import { recordResearchReadSpan, requireResearchWrite, type ResearchAuthority } from '../tasks/index.ts'
import { listUnits, listWorkingNotes, type WorkingNote } from './working-notes.ts'

// How earlier versions handed out a book: in units, as many at a time as a model could take, each group with its notes.

const UNIT_CHARS = 8000
/**
 * The budget, in estimated tokens, for units as well as notes when the caller names none.
 */
const USUAL_TOKENS = 8192
/**
 * A second limit beside the tokens: 114,688 bytes of JSON, measured in UTF-8 and not in
 * characters.
 */
const MAX_BYTES = 112 * 1024

const refused = (message: string) => new DocumentError('MATERIAL_UNAVAILABLE', message)

/** Settles which pages of a book are its chapters, in the order in which they are read. */
export function freezeAcquisition(connection: Connection, authority: ResearchAuthority): void {
  requireResearchWrite(connection, authority)
  const { taskId } = authority
  const found = statement(
    connection,
    "SELECT descending FROM deconstruction_acquisitions WHERE task_id = ? AND state = 'discovering'",
  ).get(taskId) as { descending: number } | undefined
  // An acquisition that is already frozen is not found either, so a second call does nothing and
  // cannot turn a descending list round again.
  if (!found) return
  // Also needed to reverse a descending list. With 3 chapters at 0, 1 and 2, the first update
  // gives -1, -2 and -3, and adding 3 makes them 2, 1 and 0.
  const count = statement(
    connection,
    'SELECT count(*) FROM deconstruction_acquired_chapters WHERE task_id = ?',
  )
    .pluck()
    .get(taskId) as number
  if (count === 0) throw new SourceAcquisitionError('unreliable_catalog')
  // By way of numbers that no chapter has: each may stand only once at any time.
  if (found.descending)
    for (const place of ['-ordinal - 1', `ordinal + ${count}`])
      statement(
        connection,
        `UPDATE deconstruction_acquired_chapters SET ordinal = ${place} WHERE task_id = ?`,
      ).run(taskId)
  statement(
    connection,
    "UPDATE deconstruction_acquisitions SET state = 'frozen', next_url = NULL WHERE task_id = ?",
  ).run(taskId)
}

interface ReadingPlan {
  plannedChapterIds: string[]
  readableChapterIds: string[]
}

/**
 * The stored plan is spread first and the two id lists are laid over it, so other fields survive
 * when the plan is written back. A damaged or absent list goes through listOf, and its entries
 * become strings.
 */
function readPlan(connection: Connection, taskId: string): (ReadingPlan & Record<string, unknown>) | null {
  const json = statement(connection, 'SELECT plan_json FROM deconstruction_tasks WHERE id = ?')
    .pluck()
    .get(taskId) as string | null
  if (json === null) return null
  const plan = parsedRecord(json)
  const ids = (name: keyof ReadingPlan) => listOf(plan[name]).map(String)
  return {
    ...plan,
    plannedChapterIds: ids('plannedChapterIds'),
    readableChapterIds: ids('readableChapterIds'),
  }
}

/** Divides those planned chapters whose text is there by now. */
export function materializeSupplementalReads(
  connection: Connection,
  authority: ResearchAuthority,
  env: Env = systemEnv,
): void {
  const { taskId } = authority
  requireResearchWrite(connection, authority)
  const plan = readPlan(connection, taskId)
  const source = plan && readTaskSource(connection, taskId)
  if (!source) return
  const { revisionId: sourceRevisionId } = source
  const configHash = statement(connection, 'SELECT config_hash FROM deconstruction_tasks WHERE id = ?')
    .pluck()
    .get(taskId)
  // New units are numbered on from the last one stored. Without any, -1 makes the first ordinal 0.
  let ordinal = listUnits(connection, taskId).at(-1)?.ordinal ?? -1
  for (const chapterId of plan.plannedChapterIds) {
    // A chapter marked readable has been divided before. Without this test, every further call
    // would insert its units again.
    if (plan.readableChapterIds.includes(chapterId)) continue
    const passage = readTaskPassage(connection, taskId, chapterId)
    // The chapter stays unmarked, so a later call tries it again once its text is there.
    if (!passage) continue
    const { title, text } = passage
    for (let start = 0; start < text.length;) {
      // The next start follows from the length that cutText really gave back, so units adjoin
      // without gap or overlap. If a text of 20,000 characters is cut at the full size each time,
      // the units are 0 to 8000, 8000 to 16000 and 16000 to 20000. The loop relies on a piece that
      // is never empty.
      const body = cutText(text.slice(start), UNIT_CHARS)
      const end = start + body.length
      // Chapter and range, such as c1:8000:16000. The hash below takes it in together with the
      // configuration, the source revision and the text.
      const key = `${chapterId}:${start}:${end}`
      statement(
        connection,
        `INSERT INTO deconstruction_units
           (id, task_id, unit_key, chapter_id, title, start_offset, end_offset, input_hash, ordinal, status)
         VALUES (@id, @taskId, @key, @chapterId, @title, @start, @end, @hash, @ordinal, 'pending')`,
      ).run({
        id: env.uuid(),
        taskId,
        key,
        chapterId,
        title,
        start,
        end,
        ordinal: ++ordinal,
        hash: digestOf({ configHash, sourceRevisionId, key, body }),
      })
      start = end
    }
    // Marked at once, so an id that is planned twice is divided only once. A chapter with empty
    // text is marked too, although it yields no unit.
    plan.readableChapterIds.push(chapterId)
  }
  statement(connection, 'UPDATE deconstruction_tasks SET plan_json = ? WHERE id = ?').run(
    JSON.stringify(plan),
    taskId,
  )
}

export interface MaterialUnit {
  unitId: string
  chapterId: string
  title: string
  /** Of a page of the web. */
  url?: string
  start: number
  /**
   * Exclusive: the text is end - start characters long.
   */
  end: number
  text: string
}

interface UnitRow extends Omit<MaterialUnit, 'text' | 'url'> {
  status: string
  url: string | null
  isGranted: number
}

/**
 * Without a session the grant test compares with NULL, which is never true, so isGranted is 0
 * throughout. Callers that need only the ranges can leave it out.
 */
const listStored = (connection: Connection, taskId: string, sessionId: string | null = null): UnitRow[] =>
  statement(
    connection,
    `SELECT u.id AS unitId, u.chapter_id AS chapterId, u.title, u.start_offset AS start, u.end_offset AS end, u.status,
       c.original_url AS url,
       EXISTS (SELECT 1 FROM deconstruction_read_grants
         WHERE task_id = u.task_id AND unit_id = u.id AND session_id = @sessionId) AS isGranted
     FROM deconstruction_units u LEFT JOIN deconstruction_acquired_chapters c ON c.id = u.chapter_id
     WHERE u.task_id = @taskId ORDER BY u.ordinal`,
  ).all({ taskId, sessionId }) as UnitRow[]

function withText(connection: Connection, taskId: string, row: UnitRow): MaterialUnit {
  const { unitId, chapterId, title, url, start, end } = row
  const text = readTaskPassage(connection, taskId, chapterId, start, end - start)?.text
  // Covers a missing passage and a shortened one: if 8000 characters are expected and 7500 come
  // back, the unit is refused and not handed out in part.
  if (text?.length !== end - start) throw refused('Source passage is unavailable.')
  return { unitId, chapterId, title, ...(url !== null && { url }), start, end, text }
}

/** Notes who has been given what. A unit whose text is another one by now is refused. */
export function grantSourceUnits(
  connection: Connection,
  authority: ResearchAuthority,
  sessionId: string,
  units: readonly MaterialUnit[],
): void {
  requireResearchWrite(connection, authority)
  const { taskId } = authority
  if (sessionId !== authority.sessionId) throw refused('Reader is outside this conversation.')
  const stored = new Map(listStored(connection, taskId).map((row) => [row.unitId, row]))
  for (const { unitId, chapterId, start, end, text } of units) {
    const row = stored.get(unitId)
    // A unit that is not stored for this task has no row, so the comparison fails and it is
    // refused like one with a changed range.
    const isSame = row?.chapterId === chapterId && row.start === start && row.end === end
    if (!isSame || readTaskPassage(connection, taskId, chapterId, start, end - start)?.text !== text)
      throw refused('Source input no longer matches the immutable material.')
    statement(
      connection,
      'INSERT OR IGNORE INTO deconstruction_read_grants (task_id, session_id, unit_id) VALUES (?, ?, ?)',
    ).run(taskId, sessionId, unitId)
  }
}

/** The same units are the same group, whoever reads them now. */
export function registerReadingGroup(
  connection: Connection,
  authority: ResearchAuthority,
  sessionId: string,
  unitIds: readonly string[],
  env: Env = systemEnv,
): string {
  requireResearchWrite(connection, authority)
  if (unitIds.length === 0) throw refused('A reading group requires source material.')
  const { taskId } = authority
  const key = digestOf(unitIds)
  const known = statement(
    connection,
    `SELECT g.id, g.session_id <> @sessionId AND g.status <> 'completed' AS isElsewhere,
       EXISTS (SELECT 1 FROM ai_assistant_subagents
         WHERE child_session_id = g.session_id AND status IN ('running', 'waiting_parent')) AS isBeingRead
     FROM deconstruction_reading_groups g WHERE g.task_id = @taskId AND g.group_key = @key`,
  ).get({ taskId, key, sessionId }) as { id: string; isElsewhere: number; isBeingRead: number } | undefined
  // A group is elsewhere while another session holds it unfinished. If a helper is still reading
  // there, it stays where it is; otherwise it moves to this session and starts again as pending. A
  // completed group is left as it is, and only its id is returned.
  if (known?.isElsewhere && known.isBeingRead) throw refused('This reading group belongs to another reader.')
  if (known?.isElsewhere)
    statement(
      connection,
      "UPDATE deconstruction_reading_groups SET session_id = ?, status = 'pending' WHERE id = ?",
    ).run(sessionId, known.id)
  if (known) return known.id
  const id = env.uuid()
  statement(
    connection,
    `INSERT INTO deconstruction_reading_groups (id, task_id, group_key, session_id, unit_ids_json, created_at)
     VALUES (?, ?, ?, ?, ?, ?)`,
  ).run(id, taskId, key, sessionId, JSON.stringify(unitIds), env.now())
  return id
}

/** As many as fit, from the first on. */
function takeFitting<T>(items: Iterable<T>, tokens: number): T[] {
  const taken: T[] = []
  let bytes = MAX_BYTES
  for (const item of items) {
    const json = JSON.stringify(item)
    // Deducted before the test, so an item that uses up the budget exactly still fits. With 8192
    // tokens and three items of 3000 each, two are taken. The first that does not fit ends the
    // search, even if a smaller one follows.
    tokens -= estimateTokensFromText(json)
    bytes -= Buffer.byteLength(json) + 1
    if (tokens < 0 || bytes < 0) break
    taken.push(item)
  }
  return taken
}

interface MaterialRequest {
  /** Those once more that the reader has and has not finished. */
  repeat?: boolean
  /** Absent: whatever is planned and not finished. */
  chapterIds?: readonly string[]
  /**
   * Reading goes on behind this unit. The nextUnitId of an answer is the last unit handed out, so
   * it can be passed here as long as that unit is still in the selection.
   */
  afterUnitId?: string
  inputTokenBudget?: number
}

/** What a reader gets next, and nothing before it has written down what it makes of the last. */
export function nextDeconstructionMaterial(
  connection: Connection,
  authority: ResearchAuthority,
  call: Pick<ToolInstance, 'id' | 'sessionId' | 'runId'>,
  { repeat = false, chapterIds, afterUnitId, inputTokenBudget = USUAL_TOKENS }: MaterialRequest = {},
) {
  const { taskId } = authority
  const { sessionId } = call
  const nothing = { units: [], remainingUnits: 0, pendingUnitIds: [] as string[] }
  // Once the task has a report revision, no more material is handed out.
  if (requireResearchWrite(connection, authority).report_revision_id !== null) return nothing
  const all = listStored(connection, taskId, sessionId)
  const pending = all.filter(({ status }) => status !== 'completed')
  const received = pending.filter(({ isGranted }) => isGranted)
  // Units that this session has received and not completed hold back new ones. Their ids are
  // returned in place of text, and remainingUnits counts everything unfinished, these included.
  if (!repeat && received.length > 0)
    return {
      ...nothing,
      remainingUnits: pending.length,
      pendingUnitIds: received.map(({ unitId }) => unitId),
    }

  const planned = chapterIds ?? readPlan(connection, taskId)?.plannedChapterIds
  if (!planned) throw refused('This reading has no plan. Name the chapters.')
  // Chapters that are named bring back their completed units as well; those taken from the plan
  // bring only unfinished ones.
  const wanted = (chapterIds ? all : pending).filter(({ chapterId }) => planned.includes(chapterId))
  // An unknown cursor gives -1 and so 0, which no known cursor can give: one found at index 4
  // makes 5.
  const from = afterUnitId === undefined ? 0 : wanted.findIndex(({ unitId }) => unitId === afterUnitId) + 1
  if (afterUnitId !== undefined && from === 0)
    throw refused('Material cursor is outside the selected source chapters.')
  const ahead = wanted.slice(from)
  // A generator, so that passages are read one by one and reading stops with the first that
  // exceeds the budget.
  const texts = (function* () {
    for (const row of ahead) yield withText(connection, taskId, row)
  })()
  const taken = takeFitting(texts, inputTokenBudget)
  // An empty answer means that nothing is left. A first passage that is too large must therefore
  // throw, or the reader would take it for the end.
  if (taken.length === 0) {
    if (ahead.length > 0) throw refused('The model context window cannot fit one source passage.')
    return nothing
  }
  // Compares range and text with the stored material once more, before read spans and the group
  // are written.
  grantSourceUnits(connection, authority, sessionId, taken)
  const units = taken.map((unit) => ({
    ...unit,
    readSpanId: recordResearchReadSpan(connection, authority, unit, call).id,
  }))
  const unitIds = taken.map(({ unitId }) => unitId)
  const groupId = registerReadingGroup(connection, authority, sessionId, unitIds)
  const remainingUnits = ahead.length - taken.length
  return {
    groupId,
    groupRevision: statement(
      connection,
      'SELECT draft_revision FROM deconstruction_reading_groups WHERE id = ?',
    )
      .pluck()
      .get(groupId) as number,
    units,
    ...(remainingUnits > 0 && { nextUnitId: unitIds.at(-1)! }),
    remainingUnits,
    pendingUnitIds: [],
  }
}

interface NotesRequest {
  ids?: readonly string[]
  chapterIds?: readonly string[]
  /** Somebody has asked for them: none at all is a failure. */
  explicit?: boolean
  inputTokenBudget?: number
}

/** What was noted down, the latest first, as far as it fits; those that are asked for by their ids all or not at all. */
export function materialNotes(
  connection: Connection,
  taskId: string,
  { ids, chapterIds = [], explicit = false, inputTokenBudget = USUAL_TOKENS }: NotesRequest = {},
): { notes: WorkingNote[]; omitted: number } {
  // Notes name units and not chapters, so the chapters are turned into unit ids first. One shared
  // unit is enough for a note to match.
  const selected = new Set(
    listUnits(connection, taskId).flatMap(({ id, chapterId }) =>
      chapterId !== null && chapterIds.includes(chapterId) ? id : [],
    ),
  )
  const kept = listWorkingNotes(connection, taskId).filter(
    ({ unitIds }) => chapterIds.length === 0 || unitIds.some((id) => selected.has(id)),
  )
  // Notes come in the order of the book. Reversed, those furthest into the book take the budget
  // first; asked for by id, they keep the book's order.
  const wanted = ids ? kept.filter(({ id }) => ids.includes(id)) : kept.toReversed()
  // The set counts a repeated id once. An id that the chapter filter has removed fails here just
  // like an unknown one.
  if (ids && new Set(ids).size !== wanted.length)
    throw refused('Saved note is outside this task or unavailable.')
  const notes = takeFitting(wanted, inputTokenBudget)
  if (ids && notes.length < wanted.length)
    throw refused(
      wanted.length === 1
        ? 'The model context window cannot fit this saved note.'
        : 'Request fewer note IDs to fit the material budget.',
    )
  // Fails only if there are notes and not even the first fits; if none match, the list is simply
  // empty.
  if (explicit && wanted.length > 0 && notes.length === 0)
    throw refused('The model context window cannot fit one saved note.')
  return { notes, omitted: wanted.length - notes.length }
}
