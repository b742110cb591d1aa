import { join, pack, unpack } from './packing.ts'
import { connectToHost, openConnection } from './connection.ts'
import { keepInput } from './input.ts'

/** What the isolated world of a page is told before anything else runs there. */
export interface PageSettings extends WindowSettings {
  /** Where large messages are sent and collected, below the page's own origin. */
  path: string
  /** Longer texts, and all bytes, are large: the binding would copy them several times. */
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

export const ISOLATED_WORLD = 'host'
export const HOST_PATH = '/.host/'
export const LARGE = 16_384
export const PART = 2 << 20

export function isolatedScript(window: WindowSettings): string {
  const settings: PageSettings = { ...window, path: HOST_PATH, large: LARGE, part: PART }
  const packing = `{ pack: ${String(pack)}, join: ${String(join)}, unpack: ${String(unpack)} }`
  return `if (window === window.top && location.origin === ${JSON.stringify(settings.origin)}) {
    const settings = ${JSON.stringify(settings)}
    const tell = (${String(connectToHost)})(settings, ${packing});
    (${String(watchPage)})(settings, tell);
    (${String(keepInput)})(settings, tell)
  }`
}

export function bridgeScriptFor(origin: string, bridgeScript: string): string {
  return `if (window === window.top && location.origin === ${JSON.stringify(origin)})
    ((hostConnection) => {\n${bridgeScript}\n})((${String(openConnection)})())`
}

function watchPage({ smallest, asksBeforeClose }: PageSettings, tell: (news: Partial<PageNews>) => void) {
  // The browser asks a page before it closes the window only when the page says that it wants to be asked.
  if (asksBeforeClose) addEventListener('beforeunload', (event) => event.preventDefault())
  addEventListener('focus', () => tell({ focus: true }))
  addEventListener('blur', () => tell({ focus: false }))
  if (document.hasFocus()) tell({ focus: true })
  addEventListener('resize', () => {
    if (outerWidth < smallest.width || outerHeight < smallest.height) tell({ tooSmall: true })
  })
  new PerformanceObserver((list, observer) => {
    if (!list.getEntriesByName('first-contentful-paint').length) return
    observer.disconnect()
    tell({ painted: true })
  }).observe({ type: 'paint', buffered: true })
}
