import type { NovelTextStreamInput } from '../../models/index.ts'
import type { LocalDatabase } from '../../runtime/index.ts'
import {
  type AssistantTool,
  claimRunBudget,
  type ProgressGuard,
  RunBudgetExhaustedError,
} from '../calls/index.ts'
import { assistantPorts } from '../ports.ts'
import { listToolCallIds, readToolCall, writeRunEvents } from '../record/index.ts'
import { type OpenCalls, RunWaits } from './open-calls.ts'

type Offer = Required<Pick<NovelTextStreamInput, 'tools' | 'middleware' | 'usedCallIds' | 'openCalls'>>

interface GateOptions {
  runId: string
  sessionId: string
  isWrapup: boolean
  /** The next request was granted already, and has failed. */
  isRepeating: () => boolean
  /** Awaited before each request that was granted. */
  prepare: () => Promise<void>
  progress: ProgressGuard
  calls: OpenCalls
}

/** Stands between an answer and its tools, and before each request: the framework asks here whether it may go on. */
export function createToolGate(
  database: LocalDatabase,
  { runId, sessionId, isWrapup, isRepeating, prepare, progress, calls }: GateOptions,
  tools: readonly AssistantTool[],
  abort: AbortController,
): Offer {
  async function claimRequest(): Promise<void> {
    if (!isRepeating()) await claimBudget()
    await prepare()
  }

  async function claimBudget(): Promise<void> {
    const kind = isWrapup ? 'wrapup' : 'request'
    const answer = await writeRunEvents(database, (connection, append) =>
      assistantPorts.parkRun(connection, runId)
        ? 'waits'
        : claimRunBudget(connection, append, runId, { kind }),
    )
    if (answer === 'waits') throw new RunWaits()
    if (!answer || (!isWrapup && progress.isStuck())) throw new RunBudgetExhaustedError()
  }

  return {
    // Each request is compiled when it leaves; any message lets the framework begin.
    openCalls: () => [{ role: 'user', content: '' }],
    usedCallIds: () => database.read((db) => listToolCallIds(db, sessionId)),
    tools: tools.map(({ name, description, inputSchema }) => ({
      name,
      description,
      inputSchema,
      async execute(_input, { toolCallId }) {
        const call = database.read((db) => readToolCall(db, runId, toolCallId))
        if (call) await calls.perform(call)
        // The next request is compiled from what was stored; this answer reaches nobody.
        return null
      },
    })),
    middleware: [
      {
        name: 'gate',
        async onInterruptBoundary({ phase }) {
          const step = phase === 'beforeTools' ? calls.judge : phase === 'beforeModel' ? claimRequest : null
          await step?.().catch((error: unknown) => abort.abort(error))
          return undefined
        },
      },
    ],
  }
}
