/*
 * Signs an author in by way of the browser, once after a cancelled attempt and once after the
 * sessions have vanished from the database. Both tests share one computer and one program
 * variable, which gets a new program at each restart. They have to run in this order: the second
 * asks for the account of the session that the first has left behind.
 */
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { answerInBrowser } from '../../backend/test-browser.ts'
import { Computer, type Program } from '../program.ts'

const computer = new Computer()
let program: Program
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

/** Presses a provider's button, and brings back what the author answers in the browser. */
async function continueWith(provider: 'Google' | 'Apple', answer: Record<string, string>): Promise<void> {
  // Noted before the click, so that the poll waits for a new address; otherwise the one of an
  // earlier attempt would be answered again.
  const before = computer.lastOpened()
  await program.page.getByRole('button', { name: `Continue with ${provider}` }).click()
  await expect.poll(() => computer.lastOpened()).not.toBe(before)
  await computer.startAgain(await answerInBrowser(computer.lastOpened()!, answer))
}

test('an author changes their mind in the browser, signs in after all, and still is after a restart', async () => {
  const { page } = program
  await page.getByRole('button', { name: 'Look around first' }).click()
  await page.getByRole('textbox', { name: 'Story idea' }).fill('A lighthouse that answers letters')
  await page.keyboard.press('Enter')
  await continueWith('Google', { cancel: 'yes' })
  await page.getByText('Sign-in was cancelled.').waitFor()
  await continueWith('Apple', { name: 'Lin' })
  // A function, since program is another object after the restart, and a locator of the old page
  // would not look in the new one.
  const account = () => program.page.getByRole('button', { name: /Lin/ })
  await account().waitFor()

  await program.quit()
  program = await computer.start()
  await account().waitFor()
})

test('whoever is signed out without asking reads that their novels are not lost, and has them back by signing in', async () => {
  const account = await program.ask(async (api) => {
    await api.createProject({ title: 'Tides' })
    return (await api.authGetSession())!.user.id
  })
  await program.quit()
  // The sessions are deleted while the program is not running, so that it meets their absence at
  // its next start.
  const accounts = new Database(join(computer.backendFolder, 'accounts.sqlite'))
  accounts.exec('DELETE FROM sessions')
  accounts.close()

  program = await computer.start()
  await program.page.getByText('You were signed out').first().waitFor()
  await continueWith('Apple', { account })
  await program.page.getByRole('link', { name: 'Tides' }).waitFor()
})
