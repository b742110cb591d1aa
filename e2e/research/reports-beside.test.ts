/*
 * Follows one stored report from its own page into the conversation that quotes it, and marks it
 * in both places. The report is stored before the conversation begins, and its id leads the page
 * to it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation } from '../conversation.ts'
import { storeReports } from './store-reports.ts'
import { wholeReports } from './whole-reports.ts'

const talk = new Conversation()
let reportId: string
beforeAll(async () => {
  reportId = storeReports(talk.computer, wholeReports())[0]!
  await talk.begin()
})
afterAll(() => talk.end())

test('a report is read and marked beside the conversation that it came up in, as on its page', async () => {
  const { page } = talk
  // The language is read anew by the reload, and the buttons below are found by their Vietnamese
  // names.
  await page.evaluate("localStorage.setItem('quillVane_language', 'vi-VN')")
  await page.emulateMedia({ colorScheme: 'dark' })
  await page.reload()
  await page.evaluate(`location.hash = '#/references?report=${reportId}'`)
  const report = page.locator('.report')
  // Waits until no drawing is left with this mark.
  const drawn = () => page.locator('[data-report-drawing]').first().waitFor({ state: 'detached' })
  // Three clicks select the whole paragraph.
  const select = (words: string) =>
    report.locator('.report-markdown-body p', { hasText: words }).last().click({ clickCount: 3 })
  await report.waitFor()
  await drawn()
  await select('Her hands do the talking')
  await page.getByRole('button', { name: 'Hỏi trợ lý' }).click()
  await page.locator('[data-assistant-composer-area] [data-tag-ref]').waitFor()
  await page.keyboard.press('Enter')
  await page.locator('[role=log] [data-tag-ref]').waitFor()
  await page.evaluate("location.hash = '#/ai-assistant'")
  // The report has to be gone first, or the next wait could find the old one.
  await report.waitFor({ state: 'detached' })
  await page.locator('[role=log] [data-tag-ref]').click()
  await report.waitFor()
  await drawn()
  expect(await accessibilityFaultsOf(page, '.report')).toEqual([])

  // Behind "#" stand the program's own pages, too.
  const links = await report.locator('a[href^="#"]').all()
  expect(links).not.toEqual([])
  for (const link of links) {
    await link.focus()
    await page.keyboard.press('Enter')
  }
  // Following the report's own links must not lead away from the conversation.
  expect(await page.evaluate('location.hash')).toBe('#/ai-assistant')
  await select('Every turn of the plot')
  await page.getByRole('button', { name: 'Thêm ghi chú' }).click()
  await page.keyboard.type('Vậy đó.')
  await page.keyboard.press('Control+Enter')
  await page.getByRole('button', { name: 'Ghi chú · 1' }).click()
  // The first check was made in dark colours, this one in light ones.
  await page.emulateMedia({ colorScheme: 'light' })
  expect(await accessibilityFaultsOf(page, '.report')).toEqual([])
})
