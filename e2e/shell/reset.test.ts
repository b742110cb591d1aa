/*
 * Resets a device that holds novels of two accounts: the first attempt is refused because the
 * assistant is at work, the second goes through once the run is stopped. The program that comes up
 * afterwards must be empty, and a novel made in it must outlast another restart. `program` is
 * replaced at both of these starts.
 */
import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { Computer } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
afterAll(() => computer.dispose())

/** An answer that goes on until it is stopped. */
const MODELS = {
  answers: [{ text: ['The tide ', 'turns.'], pauseMs: 600_000 }],
  asides: [{ text: ['Tides'] }],
}

test('the device is cleared of all accounts while somebody types in another window, and what comes after it stays', async () => {
  const models = join(computer.folder, 'models.json')
  // The scripted answer pauses for ten minutes between its parts, so it is still unfinished when
  // the reset is first confirmed.
  writeFileSync(models, JSON.stringify(MODELS))
  let program = await computer.startWithWindows({ LARKSPINDLE_BACKEND_MODELS: models })
  await program.ask((api) => api.createProject({ title: 'Tides' }))
  await program.signIn('mei')
  // Two novels for this account and one for the account before it make the '3 novels of 2
  // accounts' that the dialog names.
  for (const title of ['Embers', 'Ashes'])
    await program.ask((api, name) => api.createProject({ title: name }), title)
  const other = await program.openWindow()
  await other.evaluate("location.hash = '#/settings?tab=general'")
  const goal = other.getByRole('spinbutton')
  // No key confirms the number, so the field is still being edited when the reset comes.
  await goal.fill('1234')

  const sessionId = await program.ask(async (api) => {
    const { id } = await api.createAiAssistantSession({ scopeType: 'global', language: 'en-US' })
    const turn = { userMessageId: crypto.randomUUID(), content: 'And the tide?', language: 'en-US' }
    const model = { providerId: 'gateway:scripted', modelId: 'scripted' }
    await api.createAiAssistantRun({ sessionId: id, ...turn, model })
    return id
  })

  const { page } = program
  await page.evaluate("location.hash = '#/settings?tab=local'")
  await page.getByRole('button', { name: 'Reset the app on this device' }).click()
  const dialog = page.getByRole('alertdialog')
  await dialog.getByText('3 novels of 2 accounts').waitFor()
  // The phrase is accepted with a space in front of it.
  await dialog.getByRole('textbox').fill(' Clear this computer')
  const confirm = async () => {
    await dialog.getByRole('button', { name: 'Reset' }).click()
    await page.getByRole('button', { name: 'Clear everything' }).click()
  }
  await confirm()
  await dialog.getByText('The AI assistant is at work').waitFor()
  await program.ask((api, id) => api.stopAiAssistantRun({ sessionId: id }), sessionId)
  // The dialog stayed open with the phrase in it, so the same two buttons are enough.
  await confirm()

  program = await computer.startedAnew(program)
  // `page` and `dialog` belong to the program that was reset; from here on, locators start from
  // the new `program.page`.
  await program.page.getByRole('heading', { name: 'Start writing your book' }).waitFor()
  const greeting = program.page.getByRole('dialog', { name: 'Start writing your book' })
  await greeting.getByText('The data on this computer was cleared.').waitFor()
  const control = join(computer.dataFolder, 'reset-control')
  // The old files are deleted while the new program is already running, so the empty trash has to
  // be waited for.
  await expect.poll(() => readdirSync(join(control, 'trash'))).toEqual([])
  await greeting.getByText('The old files are still being deleted').waitFor({ state: 'hidden' })
  await greeting.getByRole('button', { name: 'Close' }).click()
  await expect.poll(() => existsSync(join(control, 'marker.json'))).toBe(false)

  await program.signIn('mei')
  expect(await program.ask((api) => api.listProjects())).toEqual([])
  await program.ask((api) => api.createProject({ title: 'After the fire' }))
  await program.quit()
  program = await computer.start()
  // Matching against an array also compares its length, so the novels from before the reset must
  // not come back.
  expect(await program.ask((api) => api.listProjects())).toMatchObject([{ title: 'After the fire' }])
})
