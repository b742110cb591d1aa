import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { signInInBrowser } from '../../backend/test-browser.ts'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.startWithWindows()
})
afterAll(() => computer.dispose())

const openSettings = (page: Page, tab: string) => page.evaluate(`location.hash = '#/settings?tab=${tab}'`)

/** Goes through the system's browser once it has been sent to another page than before. */
async function answerInBrowser(before: string | undefined): Promise<void> {
  await expect.poll(() => computer.lastOpened()).not.toBe(before)
  await computer.followLink(await signInInBrowser(computer.lastOpened()!, 'lin'))
}

test('keys that were chosen in one window work in the other, and do nothing while they are chosen', async () => {
  const { page } = program
  const other = await program.openWindow()
  await openSettings(other, 'general')
  await openSettings(page, 'general')
  const recorder = page.getByRole('button', { name: 'Search Settings' })
  await recorder.click()
  await page.keyboard.press('Control+k')
  await page.getByText('These keys open the commands.').waitFor()
  await page.keyboard.press('Control+Alt+j')
  await page
    .getByText('Ctrl+Alt+J')
    .or(page.getByText('J', { exact: true }))
    .first()
    .waitFor()
  expect(await page.getByRole('dialog').count()).toBe(0)

  const search = other.getByRole('searchbox')
  await expect
    .poll(async () => {
      // The keys may not be stored yet when their author comes to this window.
      await other.evaluate("window.dispatchEvent(new Event('focus'))")
      await other.keyboard.press('Control+Alt+j')
      return search.evaluate((field) => field === document.activeElement)
    })
    .toBe(true)
})

test('whoever closed the browser half-way links Apple at the second try, and the account is deleted only by its holder', async () => {
  const { page } = program
  await openSettings(page, 'local')
  await page.getByText('Space is freed automatically.').waitFor()
  await openSettings(page, 'account')
  const earlier = computer.lastOpened()
  await page.getByRole('button', { name: 'Link Apple' }).click()
  await expect.poll(() => computer.lastOpened()).not.toBe(earlier)
  const first = computer.lastOpened()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('button', { name: 'Link Apple' }).click()
  await answerInBrowser(first)
  await page.getByText('Apple is linked.').waitFor()

  await page.getByRole('button', { name: 'Delete account' }).click()
  const dialog = page.getByRole('alertdialog')
  await dialog.getByRole('textbox').fill('Delete my account')
  const confirm = dialog.getByRole('button', { name: 'Delete account' })
  expect(await confirm.isDisabled()).toBe(true)
  const before = computer.lastOpened()
  await dialog.getByRole('button', { name: 'Confirm with Google' }).click()
  await answerInBrowser(before)
  await dialog.getByText('Confirmed: it is you.').waitFor()
  await confirm.click()
  await expect.poll(() => program.ask((api) => api.authGetSession()).catch(() => 'busy')).toBe(null)
  await program.page.getByRole('heading', { name: 'Your account was deleted' }).waitFor()
})
