import { connectToHost, openConnection } from './connection.ts'
import { inputTools, keepKeys, keepPointer } from './input.ts'
import type { PageNews, PageSettings, WindowSettings } from './messages.ts'
import { join, pack, unpack } from './packing.ts'

export const ISOLATED_WORLD = 'host'
export const HOST_PATH = '/.host/'
/** Of a text that a page sends. */
const LARGE = 16_384
/** Of a text that a page is told: up to here handing it over takes half as long as letting the page collect it. */
export const LARGE_ANSWER = 128 << 10
/** Of what a page collects. */
export const PART = 2 << 20
/** Of what a page sends: the browser copies each part on the page's own thread, and larger ones stall it. */
const SENT_PART = 128 << 10

const PACKING = `{ pack: ${String(pack)}, join: ${String(join)}, unpack: ${String(unpack)} }`

export function isolatedScript(window: WindowSettings): string {
  const settings: PageSettings = { ...window, path: HOST_PATH, large: LARGE, part: SENT_PART }
  return `if (window === window.top && location.origin === ${JSON.stringify(settings.origin)}) {
    const settings = ${JSON.stringify(settings)}
    const tell = (${String(connectToHost)})(settings, ${PACKING});
    (${String(watchPage)})(settings, tell);
    const tools = (${String(inputTools)})();
    (${String(keepKeys)})(settings, tell, tools);
    (${String(keepPointer)})(settings, tell, tools)
  }`
}

export function bridgeScriptFor(origin: string, bridgeScript: string): string {
  return `if (window === window.top && location.origin === ${JSON.stringify(origin)})
    ((hostConnection) => {\n${bridgeScript}\n})((${String(openConnection)})(${PACKING}))`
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
