/**
 * The line between a page and the main process, as the desktop host lays it before any code of the page
 * runs. Only the bridge script sees it, under the free name `hostConnection`.
 */
export interface HostConnection {
  /**
   * Resolves with the answer, or rejects with an error that carries the main process's message. A file among the
   * arguments arrives as its bytes; the page itself never holds them all.
   */
  request: (channel: string, args: unknown[]) => Promise<unknown>
  /** Hears every message pushed on the channel, in order. The result ends the listening. */
  listen: (channel: string, listener: (payload: unknown) => void) => () => void
}
