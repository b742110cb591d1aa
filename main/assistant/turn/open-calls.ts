import { resolveToolEffectClass } from '../../../shared/assistant/index.ts'
import type { LocalDatabase } from '../../runtime/index.ts'
import type { AssistantTool, ProgressGuard } from '../calls/index.ts'
import type { ToolInstance } from '../record/index.ts'
import { judgeOpenCalls } from './judgement.ts'

/** Ends a turn that needs its author, or somebody else. The run goes on with the last decision, or once it is let go on. */
export class RunWaits extends Error {
  override name = 'RunWaits'
}

export interface OpenCalls {
  /** Before the first one runs. Whatever only reads is started at once. */
  judge: () => Promise<readonly ToolInstance[]>
  /** Each call runs once, however often it is asked for. A save that fails ends the turn. */
  perform: (call: ToolInstance) => Promise<void>
  /** Does all that is open, in its order. No model is needed for that. */
  finish: () => Promise<void>
}

/** The calls of a turn whose answer is stored: every one is judged before the first one runs. */
export function createOpenCalls(
  database: LocalDatabase,
  runId: string,
  tools: readonly AssistantTool[],
  { progress, abort }: { progress: ProgressGuard; abort: AbortController },
): OpenCalls {
  const toolNamed = new Map<string, AssistantTool>(tools.map((tool) => [tool.name, tool]))
  const started = new Map<string, Promise<void>>()

  function perform(call: ToolInstance): Promise<void> {
    const known = started.get(call.id)
    if (known) return known
    const done = (toolNamed.get(call.toolName)?.run(call, abort.signal) ?? Promise.resolve()).catch(
      (error: unknown) => abort.abort(error),
    )
    started.set(call.id, done)
    return done
  }

  async function judge(): Promise<readonly ToolInstance[]> {
    const free = await judgeOpenCalls(database, runId, toolNamed, progress)
    if (!free) throw new RunWaits()
    startReads(free)
    return free
  }

  /** Those before the first write: behind it they must see what it has written. */
  function startReads(open: readonly ToolInstance[]): void {
    const firstWrite = open.findIndex(({ toolName }) => resolveToolEffectClass(toolName) !== 'read_only')
    for (const call of firstWrite < 0 ? open : open.slice(0, firstWrite)) void perform(call)
  }

  return {
    judge,
    perform,
    async finish() {
      for (const call of await judge()) {
        await perform(call)
        abort.signal.throwIfAborted()
      }
    },
  }
}
