/*
 * Answers the page when an author settles an approval or a question of a run, and when it reads or
 * changes the agent settings of a session. Both kinds of decision go through one inner function,
 * which checks the run, has the author's words weighed, stores the decision and then asks for the
 * run to go on. The settings requests bypass it and go straight to the database.
 */
import { z } from 'zod'
import { MAX_ASK_ANSWERS, normalizeAskAnswers } from '../../../shared/assistant/ask.ts'
import type { RunDecisionOutcome } from '../../../shared/assistant/index.ts'
import { stableStringify } from '../../../shared/json.ts'
import { answer } from '../../ipc/index.ts'
import type { Connection, DatabaseAccessor } from '../../runtime/index.ts'
import { assistantPorts } from '../ports.ts'
import {
  answerAsk,
  type AppendRunEvent,
  changeAgentSettings,
  decideApproval,
  getAgentSettings,
  writeRunEvents,
} from '../record/index.ts'
import { requestRunContinuation } from '../turn/continuation.ts'
import { announceRunStates } from './push.ts'
import { assertRunBelongsToSession, id, run } from './run-identity.ts'

const text = z.string()
const decision = run.extend({ interactionId: id })

/** What the author decides, and how much of it. */
export function answerDecisions(getDatabase: DatabaseAccessor): void {
  /** The last decision of a run lets it go on. */
  async function decide(
    { sessionId, runId }: z.infer<typeof run>,
    words: readonly string[],
    task: (connection: Connection, append: AppendRunEvent) => RunDecisionOutcome,
  ): Promise<RunDecisionOutcome> {
    const database = getDatabase()
    // Both ids come from the page, so the pair is checked before any words are weighed or anything
    // is stored.
    database.read((db) => assertRunBelongsToSession(db, { sessionId, runId }))
    // Awaited before the write, so a rejection here leaves the decision unrecorded.
    await assistantPorts.weighOwnWords(database, { sessionId, references: [] }, words)
    const outcome = await writeRunEvents(database, task)
    // Comes after the awaited write, so the continued run finds the decision stored. An outcome
    // other than 'recorded' wakes nothing and just goes back to the page.
    if (outcome.outcome === 'recorded') requestRunContinuation(database, runId)
    announceRunStates()
    return outcome
  }
  answer(
    'aiAssistantApprovalRespond',
    decision.extend({
      approved: z.boolean(),
      reason: text.max(4000).optional(),
      alwaysAllow: z.boolean().optional(),
    }),
    (given) =>
      decide(given, [given.reason?.trim() ?? ''], (connection, append) =>
        decideApproval(connection, append, given),
      ),
  )
  answer(
    'aiAssistantAskRespond',
    decision.extend({
      answers: z.array(z.object({ question: text, answers: z.array(text).max(MAX_ASK_ANSWERS) })),
    }),
    ({ answers: chosen, ...given }) => {
      // Normalized once for both uses. Lists ['a', 'b'] and ['c'] that come out unchanged are
      // weighed flat as ['a', 'b', 'c'], but stored still grouped, as one JSON string.
      const answers = normalizeAskAnswers(chosen, [])
      const words = answers.flatMap((one) => one.answers)
      return decide(given, words, (connection, append) =>
        answerAsk(connection, append, { ...given, answer: stableStringify(answers) }),
      )
    },
  )
  answer('agentGetSettings', z.object({ sessionId: id }), ({ sessionId }) =>
    getDatabase().read((db) => getAgentSettings(db, sessionId)),
  )
  answer(
    'agentSetSettings',
    z.object({
      sessionId: id,
      approvalMode: z.enum(['manual', 'auto']).optional(),
      askAgain: id.optional(),
    }),
    ({ sessionId, ...change }) =>
      getDatabase().writeTransaction((db) => changeAgentSettings(db, sessionId, change)),
  )
}
