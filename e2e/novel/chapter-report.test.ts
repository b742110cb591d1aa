/*
 * Opens a sample project in a wide window and measures whether the chapter report and the prose
 * overlap, then narrows the window until they do. In the narrow window a click on a quote closes
 * the report, and the opener brings it back.
 */
import { afterAll, expect, test } from 'vitest'
import { Computer } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
afterAll(() => computer.dispose())

test('the report lies beside the prose also with the assistant open; where it cannot, it comes back as it was left', async () => {
  const program = await computer.start()
  const { page } = program
  const { projectId } = await program.ask((api) => api.createSampleProject({ language: 'en-US' }), undefined)
  await page.setViewportSize({ width: 1440, height: 800 })
  await page.evaluate(`location.hash = '#/projects/${projectId}'`)
  await page.getByRole('button', { name: 'Writing', exact: true }).click()
  await page.getByRole('button', { name: 'AI assistant', exact: true }).click()
  const opener = page.getByRole('button', { name: 'Chapter report · 1' })
  await opener.click()
  const report = page.getByRole('complementary', { name: 'Chapter report' })
  const quote = report.getByRole('button', { name: /^Next morning/ })
  await quote.waitFor()
  const prose = page.getByRole('textbox', { name: 'Chapter prose' })
  const overlap = async () => {
    const [text, panel] = await Promise.all([prose.boundingBox(), report.boundingBox()])
    // The right edge of the prose less the left edge of the report: zero or less means that they
    // lie side by side, more means that the report covers text.
    return text!.x + text!.width - panel!.x
  }
  await expect.poll(overlap).toBeLessThanOrEqual(0)

  await page.setViewportSize({ width: 1000, height: 800 })
  await expect.poll(overlap).toBeGreaterThan(0)
  const scroller = report.locator(':scope > div')
  // This offset has to outlast the closing and reopening below.
  await scroller.evaluate((element) => (element.scrollTop = 30))
  await quote.click()
  await report.waitFor({ state: 'hidden' })
  await opener.click()
  expect(await scroller.evaluate((element) => element.scrollTop)).toBe(30)
})
