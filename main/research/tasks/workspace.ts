/*
 * Finds, takes over or creates the task that holds a conversation's work on one book. The task row
 * carries the book and its state, the row in research_run_owners the session and run that have it
 * now. A run's own task comes first; failing that, an open one from an earlier run is chosen by
 * page, by message or because it is the only one, and claimed by moving the owner row to the new
 * run. Looking changes no rows, while resuming and beginning may.
 */
import { isTerminalRunStatus } from '../../../shared/assistant/index.ts'
import { parsedRecord } from '../../../shared/json.ts'
import { DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { findRun, readRunTurnContext, requireRun } from '../../assistant/record/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { getReferenceSource } from '../books/index.ts'
import { DECONSTRUCT, markResearchRun } from '../material/index.ts'
import { addressesIn, isSameAddress, visitedAddresses } from './addresses.ts'
import type { ResearchAuthority } from './authority.ts'

// Whatever the assistant does with one book hangs on one task: what it has read, its draft, its report. The task belongs to
// a conversation, and passes from each of its runs to the next.

export interface ResearchWorkspace {
  authority: ResearchAuthority
  config: Record<string, unknown>
  /** It has its report, or its template. */
  isFinished: boolean
}

export type ResearchSource = { kind: 'local'; revisionId: string } | { kind: 'web'; url: string }

type Scope = Pick<ToolScope, 'sessionId' | 'scopeType' | 'projectId' | 'role' | 'runId' | 'language'>

/**
 * Stored with the owner row and compared as text, so its form must stay stable. The prefix also
 * tells books on the web from those in files when a page is read.
 */
export const sourceKey = (source: ResearchSource): string =>
  source.kind === 'local' ? `local:${source.revisionId}` : `web:${source.url}`

/** Books are taken apart in the author's own conversations outside of novels. */
export const isMainResearchScope = (scope: Scope): scope is Scope & { runId: string } =>
  scope.scopeType === 'global' && !scope.projectId && scope.role === 'author' && scope.runId !== null

function requireMainResearchRun(scope: Scope): string {
  if (isMainResearchScope(scope)) return scope.runId
  throw new DocumentError('SCOPE_DENIED', 'Start research in an ordinary main general conversation.')
}

interface OwnedTask {
  taskId: string
  runId: string
  sourceKey: string
  config: string
  /**
   * SQLite answers the comparison with 0 or 1, not with a boolean.
   */
  isFinished: number
}

const LIVE_TASKS = `
  SELECT o.task_id AS taskId, o.run_id AS runId, o.source_key AS sourceKey, t.config_json AS config,
    t.report_revision_id IS NOT NULL OR t.template_id IS NOT NULL AS isFinished
  FROM research_run_owners o JOIN deconstruction_tasks t ON t.id = o.task_id
  WHERE o.session_id = @sessionId AND t.deleted_at IS NULL
    AND NOT EXISTS (SELECT 1 FROM research_task_deletions d WHERE d.task_id = t.id AND d.state = 'pending')
    AND NOT EXISTS (SELECT 1 FROM research_report_deletions d WHERE d.task_id = t.id AND d.state = 'pending')`
/**
 * The task id settles ties between rows written at the same moment, so the choice stays the same
 * from call to call.
 */
const NEWEST_FIRST = 'o.updated_at DESC, o.task_id DESC'

const workspaceOf = (
  { taskId, config, isFinished }: OwnedTask,
  { sessionId }: Scope,
  runId: string,
): ResearchWorkspace => ({
  authority: { taskId, runId, sessionId },
  config: parsedRecord(config),
  isFinished: isFinished === 1,
})

/** The task that this run works on; of several the one that is still open. */
function readResearchWorkspace(connection: Connection, scope: Scope): ResearchWorkspace | null {
  const runId = requireMainResearchRun(scope)
  // Sorting by isFinished puts 0 before 1, so an open task wins over a newer finished one. A
  // finished task is still returned if the run has no other.
  const task = connection
    .prepare(`${LIVE_TASKS} AND o.run_id = @runId ORDER BY isFinished, ${NEWEST_FIRST} LIMIT 1`)
    .get({ sessionId: scope.sessionId, runId }) as OwnedTask | undefined
  return task ? workspaceOf(task, scope, runId) : null
}

interface BookOfConversation {
  taskId: string
  /** Null for a book on the web. */
  revisionId: string | null
  isFinished: 0 | 1
}

/** Books that the conversation takes apart, or has. */
export const listTasks = (connection: Connection, sessionId: string): BookOfConversation[] =>
  connection
    .prepare(
      `SELECT taskId, t.source_revision_id AS revisionId, isFinished FROM (${LIVE_TASKS})
         JOIN deconstruction_tasks t ON t.id = taskId`,
    )
    .all({ sessionId }) as BookOfConversation[]

export const listUnfinishedTasks = (connection: Connection, sessionId: string): BookOfConversation[] =>
  listTasks(connection, sessionId).filter(({ isFinished }) => !isFinished)

/** What the run works on, or would go on with. Only to look at: the run may still begin another book. */
export function findResearchWorkspace(connection: Connection, scope: Scope): ResearchWorkspace | null {
  const known = readResearchWorkspace(connection, scope)
  if (known) return known
  const open = chooseOpenTask(connection, scope)
  // The authority keeps the id of the earlier run, because nothing was claimed and the owner row
  // still names that run.
  return open ? workspaceOf(open, scope, open.runId) : null
}

/**
 * Goes on with what an earlier run of the conversation has left open. Whoever reads a page gives its addresses: it belongs to
 * no book from a file. Call it in a write.
 */
export function resumeResearchWorkspace(
  connection: Connection,
  scope: Scope,
  page?: readonly string[],
): ResearchWorkspace | null {
  // A run that already has a task keeps it, even a finished one; the page only matters to a run
  // that has none.
  const known = readResearchWorkspace(connection, scope)
  if (known) return known
  const open = chooseOpenTask(connection, scope, page)
  return open ? claim(connection, scope, open) : null
}

/** The unfinished book that a page belongs to or the message names; where they name none, the only one. */
function chooseOpenTask(
  connection: Connection,
  scope: Scope,
  page?: readonly string[],
): OwnedTask | undefined {
  const runId = requireMainResearchRun(scope)
  const all = connection
    .prepare(`SELECT * FROM (${LIVE_TASKS} ORDER BY ${NEWEST_FIRST}) WHERE NOT isFinished`)
    .all({ sessionId: scope.sessionId }) as OwnedTask[]
  const open = page ? all.filter(({ sourceKey: key }) => key.startsWith('web:')) : all
  const visited = (urls: readonly string[]) =>
    open.filter(({ taskId }) =>
      visitedAddresses(connection, taskId).some((known) => urls.some((url) => isSameAddress(known, url))),
    )
  // The list is sorted newest first, so if several books have visited this page, the latest one is
  // taken. A match here settles the choice before the message is looked at.
  const [ofPage] = page ? visited(page) : []
  if (ofPage) return ofPage

  const { references = [], commandInvocation } = readRunTurnContext(connection, runId) ?? {}
  const files = references.flatMap((one) =>
    one.type === 'research_source' ? sourceKey({ kind: 'local', revisionId: one.revisionId }) : [],
  )
  const urls = addressesIn(connection, runId)
  // Files named in the message take precedence over addresses. A file is matched by its source
  // key, an address by any page already visited for the task.
  const named = files.length > 0 ? open.filter((task) => files.includes(task.sourceKey)) : visited(urls)
  // A file, or an address given with the command, points to a definite book. If no open task
  // matches it, the answer is none, so that a new book isn't mistaken for the one left open. An
  // address without the command may be incidental and falls back to the open books.
  const isNewBook = files.length > 0 || (urls.length > 0 && commandInvocation?.slug === DECONSTRUCT)
  const meant = named.length > 0 || isNewBook ? named : open
  // None gives undefined and one is the answer. With two open books and a message that names
  // neither, both remain and the author has to be asked.
  if (meant.length < 2) return meant[0]
  const books = meant.map(({ config }) => `"${String(parsedRecord(config).title)}"`).join(', ')
  throw new DocumentError(
    'SEVERAL_SOURCES',
    `Several books of this conversation are unfinished: ${books}. Ask the author which one to continue. Then read a chapter of it first; on the web, a page of it that was read before.`,
  )
}

function claim(
  connection: Connection,
  scope: Scope,
  task: OwnedTask,
  env: Env = systemEnv,
): ResearchWorkspace {
  const runId = requireMainResearchRun(scope)
  // A run that holds the task already isn't checked, since it would be stopped by its own
  // activity. An earlier run must have ended, or two runs would work on the same task.
  const before = task.runId === runId ? undefined : findRun(connection, task.runId)
  if (before && !isTerminalRunStatus(before.status)) {
    throw new DocumentError(
      'RESEARCH_RUN_CONFLICT',
      'The previous research run is still active; stop it before continuing.',
    )
  }
  const place = { taskId: task.taskId, runId, now: env.now() }
  // From here on requireResearchWrite refuses the earlier run, as it looks for the exact run id.
  // The new time also makes this the newest task of the conversation.
  connection
    .prepare('UPDATE research_run_owners SET run_id = @runId, updated_at = @now WHERE task_id = @taskId')
    .run(place)
  connection
    .prepare(
      `UPDATE deconstruction_tasks SET lease_token = NULL, status = 'running', reason = NULL, updated_at = @now
       WHERE id = @taskId`,
    )
    .run(place)
  markResearchRun(connection, runId)
  // The task was loaded before the update and still names the old run, so the new id is passed
  // separately.
  return workspaceOf(task, scope, runId)
}

/** The task for a book: the open one of this conversation, or a new one. Call it in a write. */
export function beginResearchWorkspace(
  connection: Connection,
  scope: Scope,
  { source, title = '' }: { source: ResearchSource; title?: string },
  env: Env = systemEnv,
): ResearchWorkspace {
  const runId = requireMainResearchRun(scope)
  const book = source.kind === 'local' ? getReferenceSource(connection, source.revisionId) : null
  if (source.kind === 'local' && !book) {
    throw new DocumentError('SOURCE_UNAVAILABLE', 'The imported source revision is unavailable.')
  }
  const key = sourceKey(source)
  const own = connection
    .prepare(`${LIVE_TASKS} AND o.run_id = @runId ORDER BY isFinished, ${NEWEST_FIRST} LIMIT 1`)
    .get({ sessionId: scope.sessionId, runId }) as OwnedTask | undefined
  // Only an open task binds the run to its source. Beginning the same source again returns that
  // task unchanged, and after a finished one the run may begin another book.
  if (own && !own.isFinished) {
    if (own.sourceKey === key) return workspaceOf(own, scope, runId)
    throw new DocumentError(
      'RESEARCH_RUN_CONFLICT',
      'This run already owns another source. Continue it or start a new author turn for a different source.',
    )
  }
  // The latest task for this source decides: if it is open it is claimed, if it is finished a new
  // task is created beside it.
  const earlier = connection
    .prepare(`${LIVE_TASKS} AND o.source_key = @key ORDER BY ${NEWEST_FIRST} LIMIT 1`)
    .get({ sessionId: scope.sessionId, key }) as OwnedTask | undefined
  if (earlier && !earlier.isFinished) return claim(connection, scope, earlier, env)

  const { providerId, modelId, apiMode } = requireRun(connection, runId)
  const taskId = env.uuid()
  // A title of blanks counts as none, so the book's own title is used, then the fixed default.
  // Provider, model and API mode are copied from the run that begins the task.
  const config = {
    title: title.trim() || book?.title || '小说拆解分析',
    bookAuthor: book?.bookAuthor ?? '',
    source,
    focus: '',
    language: scope.language,
    mode: 'sample',
    providerId,
    modelId,
    totalBudgetTokens: 0,
    execution: { parameters: {}, apiMode, contextWindowTokens: null },
    seed: taskId,
    algorithmVersion: 'agent-v3',
    reportReserveTokens: 0,
    blueprintReserveTokens: 0,
  }
  insertResearchTask(
    connection,
    {
      taskId,
      runId,
      sessionId: scope.sessionId,
      sourceKey: key,
      config: JSON.stringify(config),
      configHash: key,
      requestHash: key,
      revisionId: source.kind === 'local' ? source.revisionId : null,
      phase: 'analysis',
      reportId: null,
    },
    env,
  )
  return { authority: { taskId, runId, sessionId: scope.sessionId }, config, isFinished: false }
}

interface NewTask extends ResearchAuthority {
  sourceKey: string
  config: string
  configHash: string
  requestHash: string
  revisionId: string | null
  phase: 'analysis' | 'template'
  reportId: string | null
}

/**
 * Both rows belong together: without its owner row a task is found by none of the lookups here,
 * since they join the two. A task inserted with a reportId counts as finished from the start.
 */
export function insertResearchTask(connection: Connection, task: NewTask, env: Env = systemEnv): void {
  const row = { ...task, now: env.now() }
  connection
    .prepare(
      `INSERT INTO deconstruction_tasks (id, create_intent_id, request_hash, config_json, config_hash,
         source_revision_id, status, phase, queue_order, created_at, updated_at, report_revision_id)
       VALUES (@taskId, @taskId, @requestHash, @config, @configHash, @revisionId, 'running', @phase, 0, @now, @now,
         @reportId)`,
    )
    .run(row)
  connection
    .prepare(
      `INSERT INTO research_run_owners (task_id, session_id, run_id, source_key, created_at, updated_at)
       VALUES (@taskId, @sessionId, @runId, @sourceKey, @now, @now)`,
    )
    .run(row)
  markResearchRun(connection, task.runId)
}
