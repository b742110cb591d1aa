import { liveMsBetween } from '../assistant/calls/index.ts'
import { closeRunRows, findLiveRun, readRunTurnContext, writeRunEvents } from '../assistant/record/index.ts'
import { assistantRuntimeLanguage, type LocalDatabase, logErrorMetadata } from '../runtime/index.ts'
import { findMail, type Mail, SUBAGENT_COMMUNICATION_POLICY } from './mailbox.ts'
import { findSubagent } from './store.ts'

/** By the question, from when the assistant has gone on without answering it; null until then. */
const ignoredSince = new Map<string, number | null>()
const timers = new Map<string, NodeJS.Timeout>()

/**
 * Called whenever an assistant hears of a question. A helper that nobody answers ends with an error. Only the time counts in
 * which somebody who knew of it was at work in the conversation that has sent it out: overnight nobody could have answered,
 * nor while the request that tells of it was still to come, or waited for its turn.
 */
export function waitForAnswer(database: LocalDatabase, question: Pick<Mail, 'eventId'>): void {
  const { eventId } = question
  const since = ignoredSince.get(eventId)
  if (since === undefined) return void ignoredSince.set(eventId, null)
  if (since === null) ignoredSince.set(eventId, Date.now())
  if (!timers.has(eventId)) endInTime(database, question)
}

function endInTime(database: LocalDatabase, question: Pick<Mail, 'eventId'>): void {
  const { eventId } = question
  const left = database.read((db) => {
    const mail = findMail(db, eventId)
    const helper = mail && !mail.handledRunId && !mail.closedReason && findSubagent(db, mail.subagentId)
    if (!helper || findLiveRun(db, helper.parentSessionId)?.status !== 'running') return null
    const waited = liveMsBetween(db, helper.parentSessionId, ignoredSince.get(eventId)!, Date.now())
    return { childRunId: helper.childRunId, ms: SUBAGENT_COMMUNICATION_POLICY.parentWaitMs - waited }
  })
  if (!left) return
  const { ms, childRunId } = left
  if (ms <= 0) return void endUnanswered(database, eventId, childRunId)
  const again = () => {
    timers.delete(eventId)
    endInTime(database, question)
  }
  timers.set(eventId, setTimeout(again, ms).unref())
}

/** The assistant that has sent it out reads it. */
const UNANSWERED = {
  'zh-CN': '等待主 agent 回复超时，子任务尚未完成。',
  'en-US': 'Nobody has answered its question in time, and its task is not finished.',
}

async function endUnanswered(database: LocalDatabase, eventId: string, runId: string): Promise<void> {
  await writeRunEvents(database, (connection, append) => {
    // An answer can have come while this write waited.
    if (findMail(connection, eventId)?.handledRunId) return
    const language = assistantRuntimeLanguage(readRunTurnContext(connection, runId)?.language)
    const end = { errorMessage: UNANSWERED[language], errorCode: 'question_unanswered' }
    closeRunRows(connection, runId, { terminalKind: 'error', ...end }, append)
  }).catch((error: unknown) =>
    logErrorMetadata('[subagents] A helper without an answer could not be ended', error, { ids: { runId } }),
  )
}

export function forgetQuestions(): void {
  for (const timer of timers.values()) clearTimeout(timer)
  timers.clear()
  ignoredSince.clear()
}
