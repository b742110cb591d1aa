import type { PushKey } from '../../shared/requests/index.ts'
import { accountRuntime, connectNews, warnErrorMetadata } from '../runtime/index.ts'

/** One loaded page, as the handler of its request knows it. A reload makes another page of the same window. */
export interface Page {
  /** Another one for every load. */
  readonly id: string
  readonly windowId: string
  push(channel: PushKey, payload: unknown): void
  /** Called once, when the page is gone: closed, crashed or reloaded. The result takes the listener back. */
  onGone(listener: () => void): () => void
}

type PushTarget = Pick<Page, 'push'>
let allWindows: () => readonly PushTarget[] = () => []

/** Tells where the windows are; called once by the shell. */
export function setPushTargets(windows: () => readonly PushTarget[]): void {
  allWindows = windows
}

/**
 * Says something to every window, unless the account it is about has left meanwhile. Never throws: whoever
 * tells the news may stand in the middle of a write, which must not be taken back for it.
 */
export function broadcastToAllWindows(channel: PushKey, payload?: unknown): void {
  if (!accountRuntime.isContextCurrent) return
  for (const window of allWindows()) {
    try {
      window.push(channel, payload)
    } catch (error) {
      warnErrorMetadata('[ipc] A window could not be told the news', error, { ids: { channel } })
    }
  }
}

connectNews({ announceChange: (change) => broadcastToAllWindows('dataChanged', change) })
