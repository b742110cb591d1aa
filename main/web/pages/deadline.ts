import { type Env, systemEnv } from '../../runtime/index.ts'

/** How long something of the web is waited for. Waiting for one's turn doesn't count. */
export interface PageDeadline {
  /** Aborts when the time is over or the caller has stopped it. */
  signal: AbortSignal
  wasCallerAborted(): boolean
  wasTimedOut(): boolean
  /** In milliseconds. */
  remaining(): number
  /** The time stands still until `resume`, or until it was resumed as often as it was paused. */
  pause(): void
  resume(): void
  dispose(): void
}

export function createPageDeadline(
  caller: AbortSignal | undefined,
  timeoutMs: number,
  env: Env = systemEnv,
): PageDeadline {
  const controller = new AbortController()
  let end: 'caller' | 'time' | undefined
  let left = timeoutMs
  let pauses = 0
  let startedAt = env.monotonic()
  let timer: NodeJS.Timeout | undefined
  const finish = (by: 'caller' | 'time', reason: unknown) => {
    if (end) return
    end = by
    controller.abort(reason)
  }
  const stop = () => finish('caller', caller?.reason)
  const run = () => {
    startedAt = env.monotonic()
    const timeOver = () => finish('time', new DOMException('The operation timed out.', 'TimeoutError'))
    timer = setTimeout(timeOver, left)
  }
  const remaining = () => (pauses ? left : Math.max(0, left - (env.monotonic() - startedAt)))
  caller?.addEventListener('abort', stop, { once: true })
  if (caller?.aborted) stop()
  else run()
  return {
    signal: controller.signal,
    wasCallerAborted: () => end === 'caller',
    wasTimedOut: () => end === 'time',
    remaining,
    pause() {
      const now = remaining()
      if (pauses++) return
      left = now
      clearTimeout(timer)
    },
    resume() {
      if (--pauses === 0 && !end) run()
    },
    dispose() {
      clearTimeout(timer)
      caller?.removeEventListener('abort', stop)
      pauses = Infinity
    },
  }
}
