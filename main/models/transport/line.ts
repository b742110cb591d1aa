import { OutboundUrlError, watchNetwork } from '../../network/index.ts'

/** Requests to other machines that are on their way. */
const underWay = new Set<AbortController>()
/** Whoever waits for the network before asking again. */
const waiting = new Set<() => void>()
let stopWatching: (() => void) | undefined

export const lostConnection = (): Error =>
  new OutboundUrlError('NETWORK_FAILED', '出站请求失败。', {
    cause: Object.assign(new Error('The connection was lost.'), { code: 'ECONNABORTED' }),
  })

/**
 * After a sleep, and in another network, nobody will ever answer what was asked before. Such requests end at once, and
 * whoever waits for the network tries again.
 */
export function restoreLine(isAnotherNetwork = true): void {
  if (isAnotherNetwork) for (const request of underWay) request.abort(lostConnection())
  for (const wake of waiting) wake()
}

/** Lets `request` end with its connection. The result takes it back. */
export const endWithConnection = (request: AbortController): (() => void) => join(underWay, request)

/** Waits, but not longer than until the network has come back. An abort ends it quietly, too. */
export async function waitForNetwork(ms: number, signal: AbortSignal): Promise<void> {
  if (signal.aborted) return
  await new Promise<void>((resolve) => {
    const wake = () => {
      clearTimeout(timer)
      signal.removeEventListener('abort', wake)
      leave()
      resolve()
    }
    const timer = setTimeout(wake, ms)
    const leave = join(waiting, wake)
    signal.addEventListener('abort', wake, { once: true })
  })
}

/** The network is watched only while somebody cares. */
function join<T>(group: Set<T>, member: T): () => void {
  group.add(member)
  stopWatching ??= watchNetwork(restoreLine)
  return () => {
    group.delete(member)
    if (underWay.size || waiting.size) return
    stopWatching?.()
    stopWatching = undefined
  }
}
