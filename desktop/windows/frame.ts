import type { Session } from '../browser/index.ts'
import type { Size } from '../host.ts'

/** The browser's side of a window. A window that survives its browser gets a new one. */
export interface Target {
  /** Also the id of the page's top frame. */
  id: string
  sessionId: string
  session: Session
  browser: Session
}

export async function resize({ browser, id }: Target, { width, height }: Size) {
  const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId: id })
  await browser.send('Browser.setWindowBounds', { windowId, bounds: { width, height } })
}

/** Some systems put the title bar above the window that they were asked for. */
const TITLE_BAR = 40

/** In the middle of its screen; one that is too small for that it fills, with its title bar in sight. */
export async function center({ browser, session, id }: Target, { width, height }: Size) {
  const expression = '[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]'
  const [{ windowId, bounds }, { result }] = await Promise.all([
    browser.send('Browser.getWindowForTarget', { targetId: id }),
    session.send('Runtime.evaluate', { expression, returnByValue: true }),
  ])
  // The browser remembers that the author has maximised the last window.
  if (bounds.windowState !== 'normal') return
  const [x = 0, y = 0, screenWidth = 0, screenHeight = 0] = result.value as number[]
  const left = x + Math.round((screenWidth - width) / 2)
  const top = y + Math.round((screenHeight - height) / 2)
  const fits = left >= x && top >= y + TITLE_BAR
  await browser.send('Browser.setWindowBounds', {
    windowId,
    bounds: fits ? { left, top, width, height } : { windowState: 'maximized' },
  })
}

/** Browsers know no smallest size, so a window is made larger again once it has become too small. */
export async function grow({ browser, id }: Target, smallest: Size) {
  const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId: id })
  // One that fills a small screen cannot be larger.
  if (bounds.windowState !== 'normal') return
  const width = Math.max(bounds.width ?? 0, smallest.width)
  const height = Math.max(bounds.height ?? 0, smallest.height)
  await browser.send('Browser.setWindowBounds', { windowId, bounds: { width, height } })
}

export async function raise({ browser, id }: Target) {
  const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId: id })
  if (bounds.windowState === 'minimized') {
    await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
  }
  await browser.send('Target.activateTarget', { targetId: id })
}

/** Lays the page out for a screen of other dimensions; the browser's own zoom would reach every window. */
export async function zoom({ session }: Target, from: number, to: number) {
  const { result } = await session.send('Runtime.evaluate', { expression: 'devicePixelRatio' })
  await session.send('Emulation.setDeviceMetricsOverride', {
    width: 0,
    height: 0,
    mobile: false,
    scale: to,
    deviceScaleFactor: (Number(result.value) / from) * to,
  })
}
