/*
 * Checks the greeting, the command palette, the theme and the language, beginning signed out. The
 * second test signs in, chooses the dark theme and Vietnamese, and finds both after a restart; the
 * third goes on from that state. The last one needs a first start in another language, and so has
 * a Computer of its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Computer, type Program } from '../program.ts'

const computer = new Computer()
let program: Program
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

const greeting = () => program.page.getByRole('heading', { name: 'Start writing your book' })
const shownTheme = () => program.page.evaluate(() => document.documentElement.dataset.theme)
const press = (keys: string) => program.page.keyboard.press(keys)

test('whoever skips the greeting looks around, and is asked to sign in for the first change', async () => {
  await greeting().waitFor()
  await press('Control+k')
  // The one dialog is the greeting: the palette must not open on top of it.
  expect(await program.page.getByRole('dialog').count()).toBe(1)
  await program.page.getByRole('button', { name: 'Look around first' }).click()
  await greeting().waitFor({ state: 'hidden' })

  await press('Control+k')
  await program.page.getByRole('option', { name: 'Search Settings Open Settings first' }).waitFor()
  await program.page.keyboard.type('open set')
  await press('Enter')
  await program.page.getByRole('heading', { name: 'Settings', level: 1 }).waitFor()

  await program.page.getByText('Dark', { exact: true }).click()
  await program.page.getByRole('dialog').getByText('Sign in to Larkspindle').waitFor()
  // The choice was not applied even for show: the root element still has no theme attribute.
  expect(await shownTheme()).toBeUndefined()
})

test('theme and language hold from now on, and nobody is greeted twice', async () => {
  await program.signIn('lin')
  await greeting().waitFor({ state: 'hidden' })
  await program.page.evaluate("location.hash = '#/settings?tab=retired'")
  await program.page.getByText('Dark', { exact: true }).click()
  expect(await shownTheme()).toBe('dark')

  await press('Control+f')
  // The search is typed in English, before the language changes. Afterwards the box must be empty,
  // as the check below shows.
  await program.page.keyboard.type('vietnamese')
  await program.page.getByRole('combobox', { name: 'Interface language' }).click()
  await program.page.getByRole('option', { name: 'Tiếng Việt' }).click()
  await program.page.getByRole('heading', { name: 'Cài đặt', level: 1 }).waitFor()
  expect(await program.page.getByRole('searchbox').inputValue()).toBe('')

  await program.quit()
  program = await computer.start()
  await program.page.evaluate("location.hash = '#/settings'")
  await program.page.getByRole('heading', { name: 'Cài đặt', level: 1 }).waitFor()
  expect(await shownTheme()).toBe('dark')
  // The heading was waited for above, so the page is drawn and a greeting would be counted.
  expect(await program.page.getByRole('dialog').count()).toBe(0)
})

test('high contrast shows which theme is chosen', async () => {
  const { page } = program
  await page.emulateMedia({ forcedColors: 'active' })
  // Found by the preview inside it, because the texts are in Vietnamese by now.
  const light = page.locator('label', { has: page.locator('[data-theme-preview="light"]') })
  const before = await light.screenshot()
  // The dark theme was chosen before, so this click changes the choice, and the two pictures of
  // the label must differ even with forced colours.
  await light.click()
  expect(await light.screenshot()).not.toEqual(before)
})

test('a new author is greeted in the language of their system', async () => {
  const japanese = new Computer()
  try {
    const { page } = await japanese.start({ LC_ALL: 'ja_JP.UTF-8' })
    await page.getByRole('heading', { name: '本を書き始めましょう' }).waitFor()
  } finally {
    await japanese.dispose()
  }
})
