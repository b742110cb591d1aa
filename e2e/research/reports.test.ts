import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { messageField, openAssistant } from '../conversation.ts'
import { Computer, type Program } from '../program.ts'
import { linkReport, storeReports } from './store-reports.ts'
import { wholeReports } from './whole-reports.ts'

let computer: Computer
let program: Program
let reportIds: string[]
beforeAll(async () => {
  computer = new Computer({ isSignedIn: true })
  reportIds = storeReports(computer, wholeReports())
  program = await computer.startWithWindows()
})
afterAll(() => computer?.dispose())

async function openReport(page: Page, name: string): Promise<void> {
  await page.getByRole('link', { name: 'References', exact: true }).click()
  await page.getByRole('link', { name }).click()
  await page.getByRole('heading', { level: 1, name }).waitFor()
  await page.locator('[data-report-drawing]').first().waitFor({ state: 'detached' })
}

/** By the window's own button: the one of the report is at its top. */
const goBack = (page: Page) => page.getByRole('button', { name: 'Back', exact: true }).first().click()

/** What was typed before would not be mixed with what a report prepares. */
async function clearMessage(page: Page): Promise<void> {
  await openAssistant(page)
  await messageField(page).fill('')
}

/** Selects a paragraph of a report as a reader does. */
async function select(page: Page, words: string) {
  await page.locator('.report-markdown-body p', { hasText: words }).last().click({ clickCount: 3 })
  return page.getByRole('toolbar', { name: 'Selected passage' })
}

test('passages are noted and asked about, and a note is there again after a crash', async () => {
  const { page } = program
  await openAssistant(page)
  await messageField(page).pressSequentially('My harbour, too:')
  await openReport(page, 'The Last Ferry')
  expect(await accessibilityFaultsOf(page, '.report')).toEqual([])

  await (await select(page, 'Every turn of the plot')).getByRole('button', { name: 'Add note' }).click()
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Input.imeSetComposition', { text: 'ほ', selectionStart: 1, selectionEnd: 1 })
  await page.keyboard.press('Control+Enter')
  await devtools.send('Input.insertText', { text: '帆' })
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByRole('button', { name: 'Notes · 1' }).waitFor()

  await (
    await select(page, 'Her hands do the talking')
  )
    .getByRole('button', { name: 'Ask about this' })
    .click()
  await expect
    .poll(() => messageField(page).innerText())
    .toMatch(/My harbour, too:\s+The Last Ferry: holding back a letter\s+Her hands do the talking/)

  await (await select(page, 'The sentence looks at nobody')).getByRole('button', { name: 'Add note' }).click()
  await page.keyboard.type('So do we, on page one.')
  await expect.poll(program.unsavedTexts).toContain('So do we, on page one.')
  await program.killAll()
  program = await computer.startWithWindows()
  await openReport(program.page, 'The Last Ferry')
  await program.page.getByRole('button', { name: 'Notes · 2' }).click()
  const drawer = program.page.getByRole('complementary', { name: 'Notes' })
  await drawer.getByText('So do we, on page one.').waitFor()
  await drawer.getByText('Not saved yet.').waitFor()
  await drawer.getByRole('button', { name: '帆' }).click()
  await program.page.locator('.report-markdown-body p', { hasText: 'Every turn of the plot' }).hover()
  expect(await accessibilityFaultsOf(program.page, '.report-notes')).toEqual([])
})

test('whoever comes back to a report finds their line, and the list as they left it', async () => {
  const { page } = program
  await openReport(page, '盐路')
  const lineAt = () =>
    page.evaluate(() => document.elementFromPoint(innerWidth / 2, 300)?.textContent?.slice(0, 40))
  await page.mouse.move(600, 400)
  await page.mouse.wheel(0, 100_000)
  const top = () => page.evaluate<number>("document.querySelector('main').scrollTop")
  await expect.poll(top).toBeGreaterThan(2000)
  let at = -1
  await expect.poll(async () => at === (at = await top()), { interval: 200 }).toBe(true)
  const before = await lineAt()
  await goBack(page)
  await openReport(page, '灯台の冬')
  expect(await top()).toBe(0)
  await goBack(page)
  await page.getByRole('link', { name: '盐路' }).click()
  await expect.poll(lineAt).toBe(before)
})

test('list and report shut nobody out in the dark either', async () => {
  const { page } = program
  await page.emulateMedia({ colorScheme: 'dark' })
  await page.getByRole('link', { name: 'References', exact: true }).click()
  await page.getByRole('link', { name: '盐路' }).waitFor()
  expect(await accessibilityFaultsOf(page)).toEqual([])
  await openReport(page, '盐路')
  expect(await accessibilityFaultsOf(page, '.report')).toEqual([])
  await page.emulateMedia({ colorScheme: 'light' })
})

test('a report leads to a new novel and into an old one; only messages are prepared', async () => {
  const { page } = program
  const novel = await program.ask((api) => api.createProject({ title: 'Tides' }))
  await clearMessage(page)
  await openReport(page, 'The Last Ferry')
  await page.getByRole('button', { name: 'Create novel' }).click()
  await expect.poll(() => messageField(page).innerText()).toMatch(/\/create-novel\s+The Last Ferry/)
  await messageField(page).fill('')

  await openReport(page, 'The Last Ferry')
  await page.getByRole('button', { name: 'More ways to use it' }).click()
  await page.getByRole('menuitem', { name: 'Improve a novel' }).click()
  await page.getByRole('dialog').getByRole('combobox', { name: 'Novel' }).click()
  await page.getByRole('option', { name: 'Tides' }).click()
  await page.getByLabel('What you want to improve').fill('The first page.')
  await page.getByRole('button', { name: 'Go to the conversation' }).click()
  await expect.poll(() => messageField(page).innerText()).toContain('The first page.')
  expect(await program.ask((api) => api.listAiAssistantRunSummaries())).toEqual([])

  linkReport(computer, reportIds[0]!, novel.id)
  await page.getByRole('link', { name: 'Tides' }).first().click()
  const linked = page.getByRole('region', { name: 'Research behind it' }).getByRole('link')
  const title = await linked.innerText()
  await linked.click()
  await page.getByRole('button', { name: 'Create novel' }).waitFor()
  expect(title).toContain(await page.getByRole('heading', { level: 1 }).innerText())
})

test('a book whose text is gone is asked for before anything is sent', async () => {
  const text = Array.from({ length: 3 }, (_, at) => `Chapter ${at + 1}\n\nThe ferry was late on day ${at}.`)
  const file = { name: 'Late.txt', mimeType: 'text/plain', buffer: Buffer.from(text.join('\n\n')) }
  const begin = async (page: Page) => {
    await page.getByRole('link', { name: 'References', exact: true }).click()
    await page.getByRole('button', { name: 'Deconstruct a book' }).click()
  }
  const bring = async (page: Page, button: string) => {
    const [chooser] = await Promise.all([
      page.waitForEvent('filechooser'),
      page.getByRole('button', { name: button }).click(),
    ])
    await chooser.setFiles(file)
    await page.getByRole('button', { name: 'Import', exact: true }).click()
  }
  await begin(program.page)
  await bring(program.page, 'Import a book')
  await program.page.getByRole('radio', { name: 'Late' }).waitFor()
  await program.quit()
  program = await computer.startWithWindows()

  const { page } = program
  await clearMessage(page)
  await begin(page)
  await page.getByText('The text is gone').waitFor()
  await page.getByRole('radio', { name: 'Late' }).check()
  await page.getByLabel('What you want to find out').fill('Why wait?')
  await bring(page, 'Go to the conversation')
  await expect
    .poll(() => messageField(page).innerText())
    .toMatch(/\/deconstruct\s+Late\s+Title: Late\s+Focus: Why wait\?/)
})

test('a book on the web is pointed at by its address', async () => {
  const { page } = program
  await clearMessage(page)
  await page.getByRole('link', { name: 'References', exact: true }).click()
  await page.getByRole('button', { name: 'Deconstruct a book' }).click()
  await page.getByRole('radio', { name: 'A book on the web' }).check()
  const address = page.getByLabel('Address of its first page')
  await address.fill('tides.example/1')
  await page.getByRole('button', { name: 'Go to the conversation' }).click()
  await page.getByText('Enter the whole address').first().waitFor()
  expect(await accessibilityFaultsOf(page, '[role=dialog]')).toEqual([])
  await address.fill('https://tides.example/1')
  await page.getByRole('textbox', { name: 'Title' }).fill('High Water')
  await page.getByRole('button', { name: 'Go to the conversation' }).click()
  await expect
    .poll(() => messageField(page).innerText())
    .toMatch(/\/deconstruct\s+High Water\s+Title: High Water\s+Source: https:\/\/tides.example\/1/)
})

test('a report goes with its notes, as the question has said', async () => {
  const { page } = program
  await openReport(page, 'The Last Ferry')
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await page.getByText('Your 2 notes on it go, too.').waitFor()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('link', { name: '盐路' }).waitFor()
  await page.getByRole('link', { name: 'The Last Ferry' }).waitFor({ state: 'detached' })
})
