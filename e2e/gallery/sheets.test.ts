/*
 * Checks sheets in a small touch window: dragging, scrolling, stacking, the on-screen keyboard and
 * use beside the page. `swipe` sends raw touches through one DevTools session, and the tests then
 * read where headings and dialogs stand, often by polling because a sheet may still be moving.
 * Page, window size and touch emulation are shared, and the section is shown again before each
 * test. Heights are pixels from the top of a window 800 high, so a sheet 480 high has its top at
 * 320.
 */
import { beforeEach, expect, test } from 'vitest'
import { openGallery } from './gallery-page.ts'

const gallery = await openGallery()
await gallery.page.setViewportSize({ width: 420, height: 800 })
const devtools = await gallery.page.context().newCDPSession(gallery.page)
await devtools.send('Emulation.setTouchEmulationEnabled', { enabled: true })
beforeEach(() => gallery.show({ section: 'sheets' }))

const button = (name: string) => gallery.page.getByRole('button', { name, exact: true })
const dialog = (name: string) => gallery.page.getByRole('dialog', { name, exact: true })
const heading = (name: string) => gallery.page.getByRole('heading', { name, exact: true })
/**
 * Without a box the result is NaN, which is neither less nor greater than anything, so a poll that
 * compares goes on waiting.
 */
const topOf = async (name: string) => {
  const box = await heading(name).boundingBox()
  return Math.round(box?.y ?? Number.NaN)
}
const hasFocus = (name: string) => button(name).evaluate((found) => found === document.activeElement)

/** A finger that goes from height to height, rests at the last one and leaves the glass. */
async function swipe(...heights: [number, ...number[]]) {
  const send = (type: 'touchStart' | 'touchMove', y: number) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: 200, y }] })
  let from = heights[0]
  await send('touchStart', from)
  for (const to of heights.slice(1)) {
    for (let step = 1; step <= 12; step++) {
      // Even steps between two heights: from 300 to 560 the first lands near 321.7 and the twelfth
      // on 560. The pause of 16 ms is about one frame, which lets the page follow the finger.
      await send('touchMove', from + ((to - from) * step) / 12)
      await gallery.page.waitForTimeout(16)
    }
    from = to
  }
  // The finger rests before it lifts, so the release carries no speed and the sheet settles by
  // position.
  await gallery.page.waitForTimeout(200)
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

test('a finger on the content scrolls it, and moves the sheet where it ends', async () => {
  const leftAt = (height: number) => gallery.page.getByText(`Left at: ${height} px`).waitFor()
  const sheetTop = async () => Math.round((await dialog('Chapters').boundingBox())?.y ?? Number.NaN)
  const last = async () => {
    const box = await dialog('Chapters').getByText('Chapter 40').boundingBox()
    return Math.round(box?.y ?? Number.NaN)
  }
  await button('Chapters').click()
  await expect.poll(() => topOf('Chapters')).toBeLessThan(100)

  // Down from the top: the sheet rests at six tenths of the window.
  await swipe(300, 560)
  await leftAt(480)
  // Up: the content scrolls, and the sheet stays.
  await swipe(700, 500)
  // 800 less 480 is 320, so the sheet has not moved. The heading is now above that edge, so the
  // content did.
  expect(await sheetTop()).toBe(320)
  expect(await topOf('Chapters')).toBeLessThan(320)
  // From the end of the content the same movement opens the sheet, and the end stays in sight.
  await dialog('Chapters').getByText('Chapter 40').scrollIntoViewIfNeeded()
  // Taken before the swipe, to compare with the place of the last chapter once the sheet has grown
  // to 752, its top at 48.
  const end = await last()
  await swipe(780, 300)
  await leftAt(752)
  await expect.poll(last).toBe(end)
  // There and back again, it was only scrolling.
  await swipe(400, 250, 700)
  expect(await sheetTop()).toBe(48)
})

test('a field stays clear of the keyboard on the screen, which goes before the sheet moves', async () => {
  const KEYBOARD = 350
  await button('New place').first().click()
  const field = gallery.page.getByLabel('History')
  await field.click()
  await gallery.page.evaluate((height) => {
    const viewport = window.visualViewport
    if (!viewport) return
    // No real keyboard comes up here, so the visual viewport is made to report 800 − 350 = 450,
    // and the event tells listeners to read it again. The field's lower edge has to end above 450.
    Object.defineProperty(viewport, 'height', { get: () => window.innerHeight - height })
    viewport.dispatchEvent(new Event('resize'))
  }, KEYBOARD)
  const lowerEdge = async () => {
    const box = await field.boundingBox()
    return box ? box.y + box.height : Number.NaN
  }
  await expect.poll(lowerEdge).toBeLessThan(800 - KEYBOARD)
  await gallery.page.keyboard.press('Escape')
  expect(await field.evaluate((found) => found === document.activeElement)).toBe(false)
  await dialog('New place').waitFor({ state: 'hidden' })
})

test('sheets lie on each other, come back to the front, and leave together', async () => {
  await button('Over the page').click()
  // A pointer waits until it stands.
  await button('Heron Bay').hover()
  const top = await topOf('Places')
  await button('Heron Bay').click()
  await heading('Place').waitFor()
  // The list hides behind the lower sheet that took its place, and nobody reaches it there.
  await expect.poll(() => topOf('Place')).toBeGreaterThan(top)
  // The role lookup passes over what is hidden from assistive technology, so a count of 0 means
  // the covered list is out of reach, even if it is still in the document.
  await expect.poll(() => button('Heron Bay').count()).toBe(0)
  await button('All places').click()
  await expect.poll(() => topOf('Places')).toBe(top)
  await button('New place').last().click()
  await expect.poll(() => topOf('New place')).toBeLessThan(100)
  // A single Escape clears the whole stack, and focus returns to the button on the page that
  // opened the first sheet.
  await gallery.page.keyboard.press('Escape')
  await heading('New place').waitFor({ state: 'hidden' })
  await expect.poll(() => hasFocus('Over the page')).toBe(true)
})

test('without a scrim the page stays in use beside the sheets', async () => {
  await button('Beside the page').click()
  await expect.poll(() => topOf('Places')).toBeLessThan(600)
  // Without a scrim the sheet leaves the focus on its trigger, and the click on "Note" shows that
  // the page still takes presses.
  expect(await hasFocus('Beside the page')).toBe(true)
  await button('Note').click()
  await dialog('Note').waitFor()
  await gallery.page.keyboard.press('Escape')
  await dialog('Note').waitFor({ state: 'hidden' })
  // Escape was spent on the note, so Places is still there to be dragged down, almost to the lower
  // edge at 800.
  await swipe(600, 790)
  await heading('Places').waitFor({ state: 'hidden' })
})
