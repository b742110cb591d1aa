import { RunBudgetExhaustedError } from '../../assistant/calls/index.ts'
import { type Env, systemEnv } from '../../runtime/index.ts'

/** Where a tool's row names none. */
export const DEFAULT_TOOL_TIMEOUT_MS = 60_000
export const MAX_TOOL_TIMEOUT_MS = 15 * 60_000

export class ToolExecutionTimeoutError extends Error {
  override name = 'ToolExecutionTimeoutError'
  readonly code = 'tool_execution_timeout'
  readonly effectiveTimeoutMs: number
  /** The same for models of authors who read no Chinese. */
  readonly english: string
  constructor(effectiveTimeoutMs: number) {
    super(
      `工具等待已在 ${effectiveTimeoutMs} ms 后超时。底层执行仍可能在途；不要假定它已停止或重复写入，后续以真实结果和写入回执为准。`,
    )
    this.effectiveTimeoutMs = effectiveTimeoutMs
    this.english = `The tool was waited for ${effectiveTimeoutMs} ms, and no longer. It may still be at work: don't take it for stopped, and write nothing twice. What has come of it is told by its real result.`
  }
}

/** How long a tool's body is waited for. The body hears of the end and may go on; what it writes then does not land. */
export interface ToolDeadline {
  /** Aborts when the time is over, the run's is, or whoever waits has been stopped; the reason tells which. */
  signal: AbortSignal
  /** Asked inside every write, since timers are late when the program is busy. Sleep of the machine counts for nothing. */
  assertActive(): void
  /** The body has ended. */
  end(): void
}

export function startToolDeadline(
  { timeoutMs, runDeadlineAt, signal }: { timeoutMs: number; runDeadlineAt: number; signal: AbortSignal },
  env: Env = systemEnv,
): ToolDeadline {
  const controller = new AbortController()
  const begunAt = env.monotonic()
  const runRemaining = runDeadlineAt - env.now()
  const abort = (reason: unknown) => controller.abort(reason)
  const runOver = () => abort(new RunBudgetExhaustedError())
  const timeOver = () => abort(new ToolExecutionTimeoutError(timeoutMs))
  const isRunFirst = runRemaining <= timeoutMs
  const timer = setTimeout(
    isRunFirst ? runOver : timeOver,
    Math.max(0, isRunFirst ? runRemaining : timeoutMs),
  )
  const forward = () => abort(signal.reason)
  signal.addEventListener('abort', forward, { once: true })
  if (signal.aborted) forward()
  let hasEnded = false
  return {
    signal: controller.signal,
    assertActive() {
      if (hasEnded) throw new Error('Tool execution has already ended.')
      const elapsed = env.monotonic() - begunAt
      if (elapsed >= runRemaining) runOver()
      else if (elapsed >= timeoutMs) timeOver()
      controller.signal.throwIfAborted()
    },
    end() {
      hasEnded = true
      clearTimeout(timer)
      signal.removeEventListener('abort', forward)
    },
  }
}
