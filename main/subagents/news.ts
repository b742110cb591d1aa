import { observeObject } from '../assistant/calls/index.ts'
import { type AssistantRun, keepMail, requireSession } from '../assistant/record/index.ts'
import { fillCopy, HELPER_MAIL, HELPER_NEWS } from '../prompts/index.ts'
import { type Connection, type LocalDatabase, statement } from '../runtime/index.ts'
import {
  findMail,
  findPendingQuestion,
  listUnread,
  type Mail,
  noteRead,
  SUBAGENT_COMMUNICATION_POLICY,
} from './mailbox.ts'
import { waitForAnswer } from './patience.ts'
import { deliveryStatusOf, findByRun, findSubagent, isAtWork, listSentOut, type Subagent } from './store.ts'

/**
 * Before a request: mail joins the record of whoever gets it, and an assistant hears how its helpers stand. An outcome is
 * told until a model has answered, so a request that gets lost tells it again.
 */
export async function hearFromOthers(database: LocalDatabase, run: AssistantRun): Promise<string | null> {
  const { sessionId, id: runId } = run
  const hasNews = database.read(
    (db) => listUnread(db, sessionId, runId).length > 0 || helpersToTell(db, run).length > 0,
  )
  if (!hasNews) return null
  const { told, questions } = await database.writeTransaction((connection) => {
    for (const mail of listFitting(listUnread(connection, sessionId, runId))) deliver(connection, run, mail)
    const helpers = helpersToTell(connection, run)
    for (const helper of helpers) if (!isAtWork(helper)) noteTold(connection, helper, run)
    return {
      told: helpers.map((helper) => describe(connection, sessionId, helper)),
      questions: helpers.flatMap(({ id }) => findPendingQuestion(connection, id) ?? []),
    }
  })
  for (const question of questions) waitForAnswer(database, question)
  return told.length > 0 ? `${HELPER_NEWS}\n${JSON.stringify(told)}` : null
}

/** Those at work, and those whose outcome no request of this conversation has told yet. */
const helpersToTell = (connection: Connection, { sessionId, role }: AssistantRun): Subagent[] =>
  role === 'author'
    ? listSentOut(connection, sessionId)
        .filter((helper) => isAtWork(helper) || hasUntoldOutcome(connection, helper))
        .reverse()
    : []

/**
 * Whatever the model has said in a later step than the one before the telling, it has said knowing of it. What it has only
 * thought, or not said to its end, counts for nothing: who goes on behind that no longer knows. The first versions noted no
 * outcomes: those were told long ago.
 */
const hasUntoldOutcome = (connection: Connection, { childRunId }: Subagent): boolean =>
  statement(
    connection,
    `SELECT 1 FROM ai_assistant_subagent_events e WHERE e.child_run_id = ? AND e.kind = 'terminal'
       AND e.transport_ack_run_id IS NULL AND NOT EXISTS (
         SELECT 1 FROM ai_assistant_message_parts p
         WHERE p.run_id = e.first_prepared_run_id AND p.step_sequence > e.first_prepared_request
           AND p.kind <> 'reasoning' AND coalesce(p.payload_json ->> '$.terminalKind', 'completed') = 'completed')`,
  ).get(childRunId) !== undefined

const noteTold = (connection: Connection, { childRunId }: Subagent, { id: runId }: AssistantRun) =>
  statement(
    connection,
    `UPDATE ai_assistant_subagent_events SET first_prepared_run_id = @runId,
       first_prepared_request = (SELECT last_step_sequence FROM ai_assistant_runs WHERE id = @runId)
     WHERE child_run_id = @childRunId AND kind = 'terminal'`,
  ).run({ childRunId, runId })

/** The assistant has read the report itself. */
export const noteReported = (connection: Connection, { childRunId }: Subagent, runId: string) =>
  statement(
    connection,
    `UPDATE ai_assistant_subagent_events SET transport_ack_run_id = ? WHERE child_run_id = ? AND kind = 'terminal'`,
  ).run(runId, childRunId)

export function handleOf(connection: Connection, sessionId: string, { id, activation }: Subagent): string {
  const { scopeType, projectId } = requireSession(connection, sessionId)
  return observeObject(connection, { sessionId, scopeType, projectId }, 'subagent', id, activation)
}

function describe(connection: Connection, sessionId: string, helper: Subagent) {
  const question = isAtWork(helper) ? findPendingQuestion(connection, helper.id) : undefined
  const delivery = deliveryStatusOf(helper)
  return {
    subagentId: handleOf(connection, sessionId, helper),
    ...(helper.label && { label: helper.label }),
    status: question ? 'waiting_parent' : helper.status,
    ...(delivery && { delivery }),
    ...(question && { question: question.content }),
  }
}

function deliver(connection: Connection, { id: runId, sessionId }: AssistantRun, mail: Mail): void {
  noteRead(connection, mail, runId)
  const helper = findByRun(connection, runId)
  const question = mail.replyTo === null ? undefined : findMail(connection, mail.replyTo)
  const sender = helper ? undefined : findSubagent(connection, mail.subagentId)
  const head = sender
    ? fillCopy(HELPER_MAIL.message, { ref: handleOf(connection, sessionId, sender) })
    : question
      ? fillCopy(HELPER_MAIL.answer, { question: question.content })
      : HELPER_MAIL.word
  const origin = helper ? 'agent_delegation' : 'reference'
  keepMail(connection, { runId, text: `${head}\n${mail.content}`, origin })
}

/** As many as one request may bring, in their order; the first always. */
function listFitting(mails: readonly Mail[]): readonly Mail[] {
  let bytes = 0
  const firstLeft = mails.findIndex(
    ({ content }, index) =>
      (bytes += Buffer.byteLength(content)) > SUBAGENT_COMMUNICATION_POLICY.requestBytes && index > 0,
  )
  return firstLeft < 0 ? mails : mails.slice(0, firstLeft)
}
