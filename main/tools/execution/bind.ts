/*
 * Turns a tool's definition and its row into the object through which a call is checked, judged,
 * run, looked at, reviewed and undone. A run goes in a fixed order: a place from the scheduler,
 * the recorded start, the deadline, then the body. The body races against the deadline, and one
 * that has lost keeps its place until it ends. On its way out a result is observed, then given its
 * artifacts, then the notices about its input.
 */
import {
  TOOLS,
  type ToolArtifactRef,
  type ToolName,
  type ToolReview,
  type ToolRow,
} from '../../../shared/assistant/index.ts'
import {
  asObject,
  checkToolInput,
  parseToolArgsJson,
  toolInputSchema,
} from '../../../shared/assistant/tool-input/index.ts'
import {
  type AssistantTool,
  beginToolExecution,
  DocumentError,
  documentFeedback,
  executionSupervisor,
  invalidInput,
  readRunExecutionDeadline,
  resolveRunBudgetLineage,
  RunBudgetExhaustedError,
  toolFailureMessage,
  writeWithReceipt,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import {
  getAgentSettings,
  keepResult,
  settleExecution,
  settleUnstarted,
  type ToolEnd,
  type ToolInstance,
  writeRunEvents,
} from '../../assistant/record/index.ts'
import { accessToWords } from '../../novel/index.ts'
import { logMetadata } from '../../runtime/index.ts'
import { observeToolResult, resolveReadHandles } from '../catalogue/observe.ts'
import type { ToolDefinition } from '../catalogue/tool.ts'
import { judgeApproval } from './approval.ts'
import {
  DEFAULT_TOOL_TIMEOUT_MS,
  MAX_TOOL_TIMEOUT_MS,
  startToolDeadline,
  type ToolDeadline,
  ToolExecutionTimeoutError,
} from './deadline.ts'
import { toolExecutionScheduler } from './slots.ts'

/** A tool as pages know it, too: they ask what a call of it changes, and have that undone. */
export interface BoundTool extends AssistantTool {
  /**
   * Answers with the status 'unavailable' where the definition has no review or its review gives
   * nothing.
   */
  review(call: ToolInstance): Promise<ToolReview>
  undo(call: ToolInstance): Promise<void>
  /** What a call would answer that is stored nowhere. Only for tools that read. */
  look(call: ToolInstance, signal: AbortSignal): Promise<unknown>
}

/** Ties a tool to the run of its turn: a call gets a place, is begun, runs for a while, and is settled. */
export function bindTool(name: ToolName, definition: ToolDefinition, scope: ToolScope): BoundTool {
  const { description, input: schema, prepare } = definition
  const { database } = scope
  const words = accessToWords(() => database)
  const row: ToolRow = TOOLS[name]
  const inputSchema = toolInputSchema(schema)
  // Handed out as it is and used again by inputOf and look, so the body works on the same repairs
  // that were accepted before.
  const check = (args: unknown) => checkToolInput(args, schema, inputSchema, prepare)
  const settle = (call: ToolInstance, end: ToolEnd) =>
    writeRunEvents(database, (connection, append) => settleExecution(connection, append, call.id, end))

  /** What the body of a call gets, once the gate has let it pass. It finds the latest words in the chapters' rows. */
  async function inputOf(call: ToolInstance) {
    // The call carries its arguments as JSON text, so they are checked anew to get the repaired
    // input and its notices.
    const checked = check(parseToolArgsJson(call.args).value)
    if (!checked.ok) throw new Error('The gate has let invalid input pass.')
    const { input, notices } = checked
    return { input: await words.read((db) => resolveReadHandles(db, scope, definition, input)), notices }
  }

  async function execute(call: ToolInstance, deadline: ToolDeadline): Promise<unknown> {
    const { input, notices } = await inputOf(call)
    const result = await definition.run(input, {
      call,
      signal: deadline.signal,
      write: (task, resultOf = (done) => done) =>
        writeWithReceipt(
          database,
          call,
          () => deadline.assertActive(),
          (connection) => {
            // The result is kept on the connection that did the work, within the same callback. It
            // has its artifacts by then, but neither the observation nor the notices, which come
            // after the body has returned.
            const done = task(connection)
            keepResult(connection, call, withArtifacts(resultOf(done), definition, call))
            return done
          },
        ),
    })
    const observed = await observeToolResult(scope, definition, result)
    return withNotices(withArtifacts(observed, definition, call), notices)
  }

  /** Answers a refusal as a result, and how everything else ended. */
  async function finish(call: ToolInstance, deadline: ToolDeadline): Promise<ToolEnd> {
    try {
      // A run whose time is already over stops here, before the body starts and without waiting
      // for a timer.
      deadline.assertActive()
      return { phase: 'succeeded', result: await documentFeedback(() => execute(call, deadline)) }
    } catch (error) {
      // Compared by identity: only the very reason that ended the deadline counts as giving up.
      // Another error that the body throws after the abort is a plain failure.
      if (deadline.signal.aborted && error === deadline.signal.reason) return endOf(error, scope.language)
      return { phase: 'failed', errorMessage: toolFailureMessage(error) }
    } finally {
      // Besides clearing the timer, this makes assertActive throw, so a write that the body left
      // behind can't land later.
      deadline.end()
    }
  }

  return {
    name,
    description,
    inputSchema,
    check,
    async approvalOf(call) {
      if (row.approval === 'never') return null
      const { input } = await inputOf(call)
      const target = await definition.target?.(input, call)
      const settings = database.read((db) => getAgentSettings(db, call.sessionId))
      const verdict = judgeApproval(settings, row, input, target)
      // A verdict that needs the author is of use only where the author takes part; for other
      // roles it becomes a refusal.
      if (verdict.needed && scope.role !== 'author')
        throw new DocumentError(
          'AUTHOR_REQUIRED',
          'The author decides on this, and nobody asks them for you. Leave it to the main assistant, and say so in your report.',
        )
      return verdict
    },
    review: async (call) =>
      (await definition.review?.((await inputOf(call)).input, call)) ?? { status: 'unavailable' },
    async undo(call) {
      if (!definition.undo) throw new Error('A call of this tool leaves nothing to undo.')
      await definition.undo(call)
    },
    async look(call, signal) {
      const checked = check(parseToolArgsJson(call.args).value)
      if (!checked.ok) return invalidInput(checked.issues)
      const timeoutMs = row.timeoutMs ?? DEFAULT_TOOL_TIMEOUT_MS
      // With an endless run deadline, the timeout is what limits a look. It takes no place in the
      // queue and records neither start nor end.
      const deadline = startToolDeadline({ timeoutMs, runDeadlineAt: Number.POSITIVE_INFINITY, signal })
      return documentFeedback(() => execute(call, deadline)).finally(() => deadline.end())
    },
    async run(call, signal) {
      // Places are counted per root run, so calls of runs with the same root wait for one another.
      const rootRunId = database.read((db) => resolveRunBudgetLineage(db, call.runId).rootRunId)
      // These are the arguments before check has repaired them; definition.access and
      // definition.timeoutMs must cope with that.
      const input = parseToolArgsJson(call.args).value
      const access = definition.access?.(input) ?? { mode: row.access }
      const lease = await toolExecutionScheduler
        .acquire(rootRunId, access, signal)
        .catch(async (error: unknown) => {
          // What was stopped while it waited is closed with its run.
          if (!signal.aborted)
            await writeRunEvents(database, (connection, append) =>
              settleUnstarted(connection, append, call.id, { error: toolFailureMessage(error) }),
            )
          return null
        })
      if (!lease) return
      try {
        // The stop may come between the grant and this line. Until completion exists, each way out
        // has to release the place itself.
        if (signal.aborted || !(await beginToolExecution(database, call))) return lease.release()
      } catch (error) {
        lease.release()
        throw error
      }
      // Started after the wait for a place, so queueing uses up none of the timeout, though it
      // does use up the run's time. A definition that asks for 1,200,000 ms gets 900,000; with no
      // timeout named anywhere it is 60,000.
      const deadline = startToolDeadline({
        timeoutMs: Math.min(
          definition.timeoutMs?.(input) ?? row.timeoutMs ?? DEFAULT_TOOL_TIMEOUT_MS,
          MAX_TOOL_TIMEOUT_MS,
        ),
        runDeadlineAt: database.read((db) => readRunExecutionDeadline(db, call.runId)),
        signal,
      })
      const begunAt = performance.now()
      const settleNow = (end: ToolEnd) => {
        logEnd(call, end, performance.now() - begunAt)
        return settle(call, end)
      }
      let wasGivenUp = false
      // If the timeout strikes at 60,000 ms and the body succeeds at 70,000, the call is settled
      // twice, first as failed, then as succeeded. A late failure is dropped. Either way the place
      // is released only when the body has ended.
      const completion = finish(call, deadline)
        .then((end) => {
          // Told already, unless the body has done its work all the same.
          if (!wasGivenUp || end.phase === 'succeeded') return settleNow(end)
          return undefined
        })
        .finally(() => lease.release())
      const { runId, sessionId } = call
      // completion can outlast run, which returns as soon as the call is given up.
      executionSupervisor.registerExecution({ runId, sessionId, completion })
      const givenUp = new Promise<void>((resolve, reject) => {
        const giveUp = () => {
          wasGivenUp = true
          lease.beginDrain()
          settleNow(endOf(deadline.signal.reason, scope.language)).then(resolve, reject)
        }
        // A deadline that was over before this line fires no event. Then finish has failed at its
        // first assertActive, and completion settles the call, as wasGivenUp is still false.
        deadline.signal.addEventListener('abort', giveUp, { once: true })
      })
      await Promise.race([completion, givenUp])
    },
  }
}

/**
 * Logs ids and sizes, not the texts themselves. Sizes are UTF-8 bytes, and a call that didn't
 * succeed has a result size of 0.
 */
function logEnd({ runId, toolName, args }: ToolInstance, end: ToolEnd, ms: number): void {
  const result = end.phase === 'succeeded' ? (JSON.stringify(end.result) ?? '') : ''
  logMetadata('[tools] A call has ended', {
    ids: { run: runId, tool: toolName, end: end.phase },
    numbers: {
      ms: Math.round(ms),
      argsBytes: Buffer.byteLength(args),
      resultBytes: Buffer.byteLength(result),
    },
  })
}

/** Of a call that nobody waits for any longer. */
function endOf(reason: unknown, language: ToolScope['language']): ToolEnd {
  const errorMessage = toolFailureMessage(reason)
  if (reason instanceof ToolExecutionTimeoutError)
    return {
      phase: 'failed',
      errorMessage: language === 'zh-CN' ? errorMessage : reason.english,
      stopReason: 'timeout',
    }
  if (reason instanceof RunBudgetExhaustedError)
    return { phase: 'failed', errorMessage, stopReason: 'run_budget_exhausted' }
  // Any other reason, such as a stop passed on from the run's signal, is no failure and carries no
  // message.
  return { phase: 'interrupted' }
}

/** Tells the pages what a committed write has touched, so that the author can open it from the card. */
function withArtifacts(result: unknown, definition: ToolDefinition, call: ToolInstance): unknown {
  // Refusals and results of reading pass through unchanged; only a committed receipt gets the
  // call's id and its artifacts.
  const receipt = asObject(result)
  if (receipt?.ok !== true || receipt.status !== 'committed') return result
  const artifactRefs: ToolArtifactRef[] = definition.artifacts?.(receipt, call) ?? []
  return { ...receipt, toolInstanceId: call.id, artifactRefs }
}

/** The model hears what was repaired in its input. */
function withNotices(result: unknown, notices: readonly string[]): unknown {
  const fields = asObject(result)
  if (!fields || !notices.length) return result
  // Without a modelView the whole result is copied into one, so the notices stay out of the
  // top-level fields. Earlier notices keep their place in front.
  const view = asObject(fields.modelView) ?? fields
  const before = Array.isArray(view.notices) ? (view.notices as unknown[]) : []
  return { ...fields, modelView: { ...view, notices: [...before, ...notices] } }
}
