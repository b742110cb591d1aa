/** What the isolated world of a page is told before anything else runs there. */
export interface PageSettings extends WindowSettings {
  /** Where large messages are sent and collected, below the page's own origin. */
  path: string
  /** Longer texts, and all bytes that do not fit into them, are large: the binding would copy them several times. */
  large: number
  /** Large messages travel in parts of this many bytes, so that others can pass between them. */
  part: number
}

export interface WindowSettings {
  origin: string
  /** Proves that a large message comes from the isolated world and not from the page's code. */
  key: string
  shortcuts: readonly string[]
  isMac: boolean
  smallest: { width: number; height: number }
  asksBeforeClose: boolean
}

/** What a page tells on its own; everything else it sends is a request. */
export interface PageNews {
  painted: true
  focus: boolean
  shortcut: string
  outside: string
  tooSmall: true
}

export interface RequestMessage {
  id: number
  channel: string
  args: unknown[]
}

export type ToPage = { push: string; payload: unknown } | { id: number; value?: unknown; error?: string }
