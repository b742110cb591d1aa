/*
 * Connects the page's assistant requests to the stored sessions and runs. A schema checks the
 * input first; reads then run inside one database read, while changes commit in a write
 * transaction before other windows hear of them. Requests that set a run going store or check it,
 * ask for its continuation and reply without waiting for the model's answer, which reaches the
 * windows as pushed events. Decisions on approvals and questions are registered from here too,
 * with the same database accessor.
 */
import { z } from 'zod'
import {
  type AiAssistantSession,
  aiAgentTaskReferenceSchema,
  type ToolName,
} from '../../../shared/assistant/index.ts'
import { answer, broadcastToAllWindows, noInput } from '../../ipc/index.ts'
import { type Connection, type DatabaseAccessor, LocalDataWriteError } from '../../runtime/index.ts'
import { assistantPorts } from '../ports.ts'
import {
  createAiAssistantSession,
  findLatestRunId,
  findLiveRun,
  listAiAssistantSessionGroups,
  listAiAssistantSessions,
  listMessages,
  listRecentMessages,
  listRunEvents,
  listRunSummaries,
  markSessionSeen,
  requireSession,
  setAiAssistantSessionPinned,
  setSessionModel,
} from '../record/index.ts'
import { renameAiAssistantSession } from '../titles/index.ts'
import { abortAsides } from '../turn/asides.ts'
import { compactAiAssistantSessionCommand } from '../turn/compaction.ts'
import { requestRunContinuation, stopSessionRun } from '../turn/continuation.ts'
import { createAuthoredAssistantRun } from '../turn/create-run.ts'
import { deleteSession, enforceRetention } from '../turn/end-session.ts'
import { continueInterruptedRun } from '../turn/recovery.ts'
import { answerDecisions } from './decisions.ts'
import { announceRunStates } from './push.ts'
import { assertRunBelongsToSession, id, run } from './run-identity.ts'
import { giveTurns, readTurn } from './shown-turns.ts'

const text = z.string()

/**
 * A project id exists in the project branch alone. Session creation below extends the two options
 * one by one, so a third scope has to be added there as well.
 */
const scope = z.discriminatedUnion('scopeType', [
  z.object({ scopeType: z.literal('global') }),
  z.object({ scopeType: z.literal('project'), projectId: id }),
])
const modelChoice = z.object({ providerId: id, modelId: text })
const newSession = { id: id.optional(), title: text.min(1).max(200).optional(), language: text.optional() }

/**
 * The final check accepts an empty text if there is at least one image: '' with ['x'] passes,
 * while '' with [] or with no list is refused. A text of blanks counts as content here.
 */
const authoredTurn = z
  .object({
    sessionId: id,
    userMessageId: id,
    replaceMessageId: id.optional(),
    content: text,
    imageIds: z.array(text).optional(),
    language: text.optional(),
    model: modelChoice.optional(),
    references: z.array(aiAgentTaskReferenceSchema).optional(),
    enabledSkillNames: z.array(text).optional(),
    composerSegments: z
      .array(
        z.discriminatedUnion('kind', [
          z.object({ kind: z.literal('text'), text }),
          z.object({ kind: z.literal('tag'), ref: aiAgentTaskReferenceSchema }),
        ]),
      )
      .optional(),
  })
  .refine(({ content, imageIds }) => content || imageIds?.length, 'An empty message')

export function registerAiAssistantHandlers(getDatabase: DatabaseAccessor): void {
  answer(
    'aiAssistantCreateSession',
    z.discriminatedUnion('scopeType', [
      scope.options[0].extend(newSession),
      scope.options[1].extend(newSession),
    ]),
    async ({ id: requestedId, title, language, ...where }) => {
      const database = getDatabase()
      const session = await database.writeTransaction((db) =>
        createAiAssistantSession(db, where, requestedId, { title, language }),
      )
      // Runs after the new session is committed and before the reply, so a failure here rejects
      // the request although the session is already stored.
      await enforceRetention(database)
      return session
    },
  )
  answer('aiAssistantDeleteSession', z.object({ sessionId: id }), async ({ sessionId }) => {
    const { drained } = await deleteSession(getDatabase(), sessionId)
    announceRunStates()
    return { drained }
  })
  answer('aiAssistantListSessions', scope, (where) =>
    getDatabase().read((db) => listAiAssistantSessions(db, where)),
  )
  answer('aiAssistantListSessionGroups', noInput, () => getDatabase().read(listAiAssistantSessionGroups))
  // Shared by pin, model and rename. The broadcast waits for the commit, so windows are not told
  // of a change that was rolled back; if the change throws, nothing is sent.
  const changeSession = async (change: (connection: Connection) => AiAssistantSession) => {
    const session = await getDatabase().writeTransaction(change)
    broadcastToAllWindows('aiAssistantSessionUpdated', { session })
    return session
  }
  answer('aiAssistantSetSessionPinned', z.object({ sessionId: id, pinned: z.boolean() }), (wanted) =>
    changeSession((db) => setAiAssistantSessionPinned(db, wanted.sessionId, wanted.pinned)),
  )
  answer('aiAssistantSetSessionModel', z.object({ sessionId: id, model: modelChoice }), (wanted) =>
    changeSession((db) => setSessionModel(db, wanted.sessionId, wanted.model)),
  )
  answer('aiAssistantRenameSession', z.object({ sessionId: id, title: text }), (wanted) =>
    changeSession((db) => renameAiAssistantSession(db, wanted)),
  )
  answer('aiAssistantSessionCompact', z.object({ sessionId: id, language: text.optional() }), (wanted) =>
    compactAiAssistantSessionCommand(getDatabase(), wanted),
  )
  answer('aiAssistantSessionMarkSeen', run, async ({ sessionId, runId }) => {
    await getDatabase().writeTransaction((db) => markSessionSeen(db, sessionId, runId))
    announceRunStates()
    return { ok: true as const }
  })

  answer('aiAssistantRunCreate', authoredTurn, async (turn) => {
    const database = getDatabase()
    const created = await createAuthoredAssistantRun(database, turn)
    // The run must be stored before its continuation is asked for, since only the id is handed
    // over. The page gets its reply without waiting for the answer.
    requestRunContinuation(database, created.runId)
    announceRunStates()
    return created
  })
  answer(
    'aiAssistantRunContinue',
    z.object({ sessionId: id, sourceRunId: id }),
    async ({ sessionId, sourceRunId }) => {
      const database = getDatabase()
      database.read((db) => assertRunBelongsToSession(db, { sessionId, runId: sourceRunId }))
      const { runId, started } = await continueInterruptedRun(database, { sessionId, runId: sourceRunId })
      // Wakes the runs reported as started, which need not include the returned one: a request
      // repeated at the same moment gets the same runId without a second call to the model.
      for (const id of started) requestRunContinuation(database, id)
      announceRunStates()
      return { runId }
    },
  )
  answer('aiAssistantStart', run, (which) => {
    const database = getDatabase()
    database.read((db) => assertRunBelongsToSession(db, which))
    // Not awaited, so the reply below says that a continuation was asked for, not that the model
    // has begun to speak.
    requestRunContinuation(database, which.runId)
    return { started: true as const }
  })
  answer(
    'aiAssistantRunStop',
    z.object({ sessionId: id, runId: id.optional() }),
    async ({ sessionId, runId }) => {
      // The result is kept because a session may have an aside to abort but no run to end: true
      // together with null still replies that something was stopped.
      const wasSummingUp = abortAsides(sessionId)
      // A failed local write is turned into 'cancelled', which is not null and so counts as
      // stopped. Other errors still reach the page.
      const ended = await stopSessionRun(getDatabase(), sessionId, runId).catch((error: unknown) => {
        // Its model is silent, and that is what was asked for.
        if (error instanceof LocalDataWriteError) return 'cancelled'
        throw error
      })
      return { stopped: wasSummingUp || ended !== null }
    },
  )
  answer(
    'aiAssistantRunJoin',
    run.extend({ afterSequence: z.number().int().min(0).optional() }),
    ({ afterSequence, ...which }) =>
      getDatabase().read((db) => {
        // The check and the events share one read, and a run of another session throws before any
        // event is listed.
        assertRunBelongsToSession(db, which)
        return listRunEvents(db, which.runId, afterSequence)
      }),
  )
  answerDecisions(getDatabase)
  // Builds the tools just to return their names. It does so for the author role and without a run,
  // so the list depends on the scope and not on a conversation.
  answer('aiAssistantListTools', scope, async (where) => {
    const tools = await assistantPorts.createAssistantTools({
      database: getDatabase(),
      sessionId: '',
      scopeType: where.scopeType,
      projectId: where.scopeType === 'project' ? where.projectId : null,
      role: 'author',
      language: 'en-US',
      interfaceLanguage: '',
      windowTokens: null,
      runId: null,
    })
    return tools.map(({ name }) => name as ToolName)
  })
  answer('aiAssistantRunSummariesList', noInput, () => getDatabase().read(listRunSummaries))
  answer('aiAssistantListMessages', z.object({ sessionId: id }), ({ sessionId }) =>
    getDatabase().read((db) => listMessages(db, sessionId)),
  )
  answer(
    'aiAssistantChatHydrate',
    z.object({ threadId: id, before: id.optional() }),
    ({ threadId, before }) =>
      getDatabase().read((db) => {
        // Throws for an unknown session before the page is put together. All the reads below share
        // one connection and one callback.
        requireSession(db, threadId)
        const active = findLiveRun(db, threadId)
        const { messages, hasOlder } = listRecentMessages(db, threadId, before)
        const latestRunId = findLatestRunId(db, threadId)
        // A set, because several messages may share a run. Messages without a run add nothing:
        // runs r1, r1, null and r2 give r1 and r2.
        const runIds = new Set(messages.flatMap(({ runId }) => runId ?? []))
        // The latest run may have ended before its first word and so have no message to point to
        // it. It belongs to the newest page alone, hence the check that no older page was asked
        // for.
        if (latestRunId && before === undefined) runIds.add(latestRunId)
        // Must follow the line above, which could put the live run back in. It is named in
        // activeRun instead of appearing among the finished turns.
        if (active) runIds.delete(active.id)
        // The reply carries the messages as returned from here, while readTurn below still works
        // on the full list that was read.
        const runless = giveTurns(messages)
        return {
          messages: runless.messages,
          hasOlder,
          turns: [...[...runIds].map((runId) => readTurn(db, runId, messages)), ...runless.turns],
          activeRun: active ? { runId: active.id } : null,
          latestRunId,
        }
      }),
  )
}
