/*
 * Checks that content does not jump while a page opens. Both tests share one program with a sample
 * novel, measure inside the page by way of globals, and read these back once the page is there.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.start()
  await program.ask((api) => api.createSampleProject({ language: 'en-US' }))
})
afterAll(() => computer.dispose())

test('the settings open without pushing anything away', async () => {
  const { page } = program
  // Adds up the layout shifts as they are reported. The sum stays undefined until the first one,
  // hence the ?? 0 here and where it is read.
  await page.evaluate(`new PerformanceObserver((list) => {
    for (const { value } of list.getEntries()) globalThis.shifted = (globalThis.shifted ?? 0) + value
  }).observe({ type: 'layout-shift' })`)
  // Not by a click, after which half a second doesn't count.
  await page.evaluate("location.hash = '#/settings'")
  await page.getByText('Daily word goal').first().waitFor()
  await page.waitForTimeout(500)
  expect(await page.evaluate('globalThis.shifted ?? 0')).toBeLessThan(0.1)
})

test('whoever opens a novel finds the page in its place at once', async () => {
  const { page } = program
  await page.getByRole('link', { name: 'Home', exact: true }).click()
  // Notes the left edge of main in every frame. The set keeps each position once, in the order of
  // its first appearance, so [220, 0] means one move with no place in between.
  await page.evaluate(`(() => {
    globalThis.places = new Set()
    const look = () => {
      globalThis.places.add(document.querySelector('main').getBoundingClientRect().x)
      requestAnimationFrame(look)
    }
    look()
  })()`)
  await openWritingRoom(page, 'Letters')
  await page.locator('[contenteditable=true]').first().waitFor()
  expect(await page.evaluate('[...globalThis.places]')).toEqual([220, 0])
})
