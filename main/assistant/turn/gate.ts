import { resolveToolEffectClass } from '../../../shared/assistant/index.ts'
import type { ModelMessage, NovelTextStreamInput } from '../../models/index.ts'
import type { LocalDatabase } from '../../runtime/index.ts'
import {
  type AssistantTool,
  claimRunBudget,
  type ProgressGuard,
  RunBudgetExhaustedError,
} from '../calls/index.ts'
import { assistantPorts } from '../ports.ts'
import {
  listOpenToolInstances,
  listToolCallIds,
  readToolCall,
  type ToolInstance,
  writeRunEvents,
} from '../record/index.ts'
import { judgeOpenCalls } from './judgement.ts'

/** Ends a turn that needs its author, or somebody else. The run goes on with the last decision, or once it is let go on. */
export class RunWaits extends Error {
  override name = 'RunWaits'
}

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
}

/**
 * Stands between an answer and its tools. Every call is judged before the first one runs; the framework then asks for
 * one after the other, so whatever only reads is started beforehand.
 */
export function createToolGate(
  database: LocalDatabase,
  { runId, sessionId, isWrapup, isRepeating, prepare, progress }: GateOptions,
  tools: readonly AssistantTool[],
  abort: AbortController,
): Offer {
  const toolNamed = new Map<string, AssistantTool>(tools.map((tool) => [tool.name, tool]))
  const started = new Map<string, Promise<void>>()

  /** Each call runs once, however often it is asked for. A save that fails ends the turn. */
  function perform(call: ToolInstance): Promise<void> {
    const known = started.get(call.id)
    if (known) return known
    const done = (toolNamed.get(call.toolName)?.run(call, abort.signal) ?? Promise.resolve()).catch(
      (error: unknown) => abort.abort(error),
    )
    started.set(call.id, done)
    return done
  }

  async function judge(): Promise<void> {
    const free = await judgeOpenCalls(database, runId, toolNamed, progress)
    if (!free) throw new RunWaits()
    startReads(free)
  }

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

  /** Those before the first write: behind it they must see what it has written. */
  function startReads(open: readonly ToolInstance[]): void {
    const firstWrite = open.findIndex(({ toolName }) => resolveToolEffectClass(toolName) !== 'read_only')
    for (const call of firstWrite < 0 ? open : open.slice(0, firstWrite)) void perform(call)
  }

  /** Each request is compiled when it leaves; without open calls, any message lets the framework begin. */
  function openCalls(): ModelMessage[] {
    const open = database.read((db) => listOpenToolInstances(db, runId))
    const toolCalls = open.map(({ providerCallId: id, toolName: name, args }) => ({
      id,
      type: 'function' as const,
      function: { name, arguments: args },
    }))
    return [
      toolCalls.length ? { role: 'assistant', content: null, toolCalls } : { role: 'user', content: '' },
    ]
  }

  return {
    openCalls,
    usedCallIds: () => database.read((db) => listToolCallIds(db, sessionId)),
    tools: tools.map(({ name, description, inputSchema }) => ({
      name,
      description,
      inputSchema,
      async execute(_input, { toolCallId }) {
        const call = database.read((db) => readToolCall(db, runId, toolCallId))
        if (call) await perform(call)
        // The next request is compiled from what was stored; this answer reaches nobody.
        return null
      },
    })),
    middleware: [
      {
        name: 'gate',
        async onInterruptBoundary({ phase }) {
          const step = phase === 'beforeTools' ? judge : phase === 'beforeModel' ? claimRequest : null
          await step?.().catch((error: unknown) => abort.abort(error))
          return undefined
        },
      },
    ],
  }
}
