/*
 * Follows conversations around the window: from a home page without a model to a first answer,
 * beside a novel and as a page of their own, and in two windows at once. Each test goes on from
 * what the one before has left, above all the conversation “Who is the keeper?” and the unsent
 * “Half a thought”. The local model server builds its answer from the request itself, so there is
 * no script to fill beforehand.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelServer, startModelServer } from '../../backend/models/index.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

let computer: Computer
let program: Program
let server: ModelServer
beforeAll(async () => {
  computer = new Computer({ isSignedIn: true })
  // The number is how many messages came with the request, so it grows as a conversation gets
  // longer. The tests therefore match any digits and not a fixed number.
  server = await startModelServer({ answers: (messages) => ({ text: [`Answer ${messages.length}.`] }) })
  program = await computer.startWithWindows()
  await program.ask((api) => api.createProject({ title: 'Tides', language: 'en-US' }))
  await program.page.reload()
})
// The question marks let this run when the set-up failed halfway, so that what had started is
// still closed. The program goes before the server that it talks to.
afterAll(async () => {
  await computer?.dispose()
  await server?.close()
})

const button = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true })
const log = () => program.page.getByRole('log', { name: 'Conversation' })
const composer = () => program.page.getByRole('textbox', { name: 'Message to the assistant' })
const row = (name: string) => program.page.getByRole('navigation').getByRole('link', { name, exact: true })

test('without a model the home page leads to the settings, and with one to an answer', async () => {
  const { page } = program
  await button('Ask the AI assistant').click()
  await page.keyboard.type('How do I begin?')
  await page.keyboard.press('Enter')
  await page.getByText('No model can answer yet.').waitFor()
  await page.getByRole('alert').getByRole('button', { name: 'Settings' }).click()

  await button('Add provider').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('textbox', { name: 'Address' }).fill(server.url)
  await dialog.getByLabel('API Key').fill('any')
  await button('Test connection').click()
  await dialog.getByText('Connected').waitFor()
  expect(await accessibilityFaultsOf(page, 'dialog')).toEqual([])
  await button('Save').click()
  await page
    .getByRole('list', { name: 'Model providers' })
    .getByRole('button', { name: /My model/ })
    .waitFor()

  await row('Home').click()
  await page.keyboard.press('Tab')
  // The question isn't typed again: it was kept while the provider was set up, and Enter alone
  // sends it.
  await page.getByRole('textbox', { name: 'Ask the AI assistant' }).press('Enter')
  await log()
    .getByText(/^Answer \d/)
    .waitFor()
  await row('How do I begin?').waitFor()
})

test('a conversation stands beside its novel, fills the page, and comes back', async () => {
  const { page } = program
  await row('Tides').click()
  await button('AI assistant').click()
  await composer().fill('Who is the keeper?')
  await page.keyboard.press('Enter')
  await log()
    .getByText(/^Answer \d/)
    .waitFor()
  await button('New conversation').click()
  await composer().fill('Half a thought')
  await button('Open as a page').click()
  await row('Who is the keeper?').waitFor()
  // Typed but never sent, the text has to move with its conversation from the side to the page.
  await expect.poll(() => composer().innerText()).toBe('Half a thought')
  await row('How do I begin?').click()
  await log().getByText('How do I begin?').waitFor()
  await row('Who is the keeper?').click()
  await log().getByText('Who is the keeper?').waitFor()
  await button('Back to the side').click()
  await button('Bookshelf').waitFor()
  await log().getByText('Who is the keeper?').waitFor()
  expect(await accessibilityFaultsOf(page, 'aside')).toEqual([])

  // Takes the novel away from under the open conversation. Restore in the notice brings it back,
  // and the notice then has to go.
  await program.ask(async (api) => {
    for (const { id } of await api.listProjects()) await api.deleteProject({ id })
  })
  const notice = page.getByRole('complementary').getByText('The assistant can’t read it there.')
  await notice.waitFor()
  await page.getByRole('complementary').getByRole('button', { name: 'Restore' }).click()
  await notice.waitFor({ state: 'detached' })
})

test('a conversation that is deleted gives way to another in every window, with what was typed for it there', async () => {
  const { page } = program
  const other = await program.openWindow()
  await openWritingRoom(other)
  await other.getByRole('log').getByText('Who is the keeper?').waitFor()
  const typed = other.getByRole('textbox', { name: 'Message to the assistant' })
  await typed.fill('And the lamp?')

  await button('Conversations').click()
  // Its last words tell it from others of the same name.
  await button(/^Who is the keeper\?\s*Answer \d+\./).waitFor()
  expect(await accessibilityFaultsOf(page, '[role=dialog]')).toEqual([])
  await button('Who is the keeper?: more actions').click()
  // The menu item and the button that confirms have the same name, and are told apart by role.
  await page.getByRole('menuitem', { name: 'Delete conversation' }).click()
  await button('Delete conversation').click()
  for (const each of [page, other]) await each.getByText('Where shall we start?').waitFor()
  await expect.poll(() => composer().innerText()).toBe('Half a thought')
  // This window had “And the lamp?” typed for the deleted conversation, and puts it on a line
  // before the draft of the conversation that takes over. The first window had typed nothing
  // there, and shows the draft alone.
  await expect.poll(() => typed.innerText()).toBe('And the lamp?\nHalf a thought')
})
