import type { FetchStage, WebFetchRow } from '../../../shared/assistant/custom-events.ts'

const IDLE_MS = 90_000
/** Before the tool's own end, so that what was read by then is not lost. */
const RESERVE_MS = 10_000

/** How long a call may take that reads so many pages. */
export const webBatchTimeoutMs = (pages: number): number => 20_000 + 60_000 * Math.ceil(pages / 2)

interface WebBatchProgress {
  /** Aborts with the call, or when nothing has happened for too long. */
  signal: AbortSignal
  update(url: string, stage: FetchStage, waitMs?: number): void
  dispose(): void
}

/** Follows several pages while they are read, and tells how each one stands. */
export function createWebBatchProgress(
  urls: readonly string[],
  caller: AbortSignal,
  emit: (rows: WebFetchRow[]) => void,
): WebBatchProgress {
  const controller = new AbortController()
  const rows = urls.map((url): WebFetchRow => ({ url, stage: 'queued' }))
  const endsAt = performance.now() + webBatchTimeoutMs(urls.length) - RESERVE_MS
  let timer: NodeJS.Timeout | undefined
  const stop = () => controller.abort(caller.reason)
  const giveUp = () => controller.abort(new DOMException('Batch deadline reached', 'TimeoutError'))
  const wait = (ms: number) => {
    clearTimeout(timer)
    timer = setTimeout(giveUp, Math.max(0, Math.min(endsAt - performance.now(), ms)))
  }
  const publish = () => emit(rows.map((row) => ({ ...row })))
  caller.addEventListener('abort', stop, { once: true })
  if (caller.aborted) stop()
  else wait(IDLE_MS)
  publish()
  return {
    signal: controller.signal,
    update(url, stage, waitMs = 0) {
      for (const row of rows) if (row.url === url) row.stage = stage
      if (!controller.signal.aborted) wait(IDLE_MS + waitMs)
      publish()
    },
    dispose() {
      clearTimeout(timer)
      caller.removeEventListener('abort', stop)
    },
  }
}
