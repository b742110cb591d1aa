/*
 * Drives the assistant's cards for proposed changes and for questions in the running program, with
 * a scripted model behind them. Each script is a queue that the model server takes answers from,
 * while the project's rules are read back through the API to see what an approval really wrote.
 * Both tests share one program, one project and one conversation, so their order matters: the
 * second needs the rules as the first leaves them, and counts the reply that the first left in the
 * log.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Answer, type ModelServer, startModelServer } from '../backend/models/index.ts'
import { accessibilityFaultsOf } from './gallery-page.ts'
import { Computer, type Program } from './program.ts'

const RULES = 'No dreams.\nNo prologue.\nLetters are quoted in italics.'
const READ = { calls: [{ name: 'read_document', args: { kind: 'project-rules' } }] }
const edit = (oldText: string, newText: string) => ({
  name: 'edit_document',
  args: { kind: 'project-rules', edits: [{ oldText, newText }] },
})
const ask = (...questions: object[]) => ({ name: 'ask', args: { questions } })
const LETTER = {
  question: 'Who wrote the letter?',
  options: [{ label: 'Wren', description: 'She has lost that winter.' }, { label: 'Hobb' }],
}
const SECRETS = {
  question: 'What may come out?',
  variant: 'multiple',
  options: [{ label: 'The writing is hers' }, { label: 'The seal is new' }],
}

let computer: Computer
let program: Program
let server: ModelServer
let projectId: string
/** What the model says next. */
let answers: Answer[] = []

beforeAll(async () => {
  computer = new Computer()
  // `answers` is looked up at each request, so a test may put a new array in its place at any
  // time. An empty queue gives "Fine.", which ends a turn without a further call.
  server = await startModelServer({ answers: () => answers.shift() ?? { text: ['Fine.'] } })
  program = await computer.startWithWindows()
  await program.signIn('mei')
  projectId = await program.ask(
    async (api, { baseUrl, content }) => {
      const provider = { name: 'Scripted', apiKey: 'any', defaultModel: 'scripted', baseUrl }
      await api.createModelProvider({ type: 'custom', ...provider })
      const { id } = await api.createProject({ title: 'Tides', language: 'en-US' })
      await api.upsertProjectInstructions({ projectId: id, content })
      return id
    },
    { baseUrl: server.url, content: RULES },
  )
  // The provider and the novel were made through the API after the page had loaded; loading it
  // again lets it find them.
  await program.page.reload()
  await openNovel(program.page)
  await program.page.keyboard.press('Control+i')
})
afterAll(async () => {
  // The start may have failed before either was set, hence the question marks.
  await computer?.dispose()
  await server?.close()
})

const openNovel = (page: Page) => page.getByRole('link', { name: 'Tides' }).click()
const log = (page: Page) => page.getByRole('log', { name: 'Conversation' })
const button = (page: Page, name: string) => log(page).getByRole('button', { name, exact: true })
const composer = (page: Page) => page.getByRole('textbox', { name: 'Message to the assistant' })
const rules = () => program.ask(async (api, id) => (await api.getProjectInstructions(id))?.content, projectId)

async function send(text: string, ...script: Answer[]): Promise<void> {
  // Set before the message goes out, since the model may be asked as soon as Enter is pressed.
  answers = script
  await composer(program.page).fill(text)
  await program.page.keyboard.press('Enter')
}

test('a change is refused with a reason, the next one approved and undone, by keyboard alone', async () => {
  const { page } = program
  await send('Quote letters otherwise', READ, { calls: [edit('italics', 'plain type')] })
  await button(page, 'Approve').waitFor()
  expect(await accessibilityFaultsOf(page, 'aside')).toEqual([])
  // Must stand ready before the refusal is sent: the refusal makes the model speak again, and an
  // empty queue would end the turn with "Fine." instead of a second proposal.
  answers = [{ calls: [edit('italics', 'bold type')] }]
  await button(page, 'Reject').focus()
  await page.keyboard.press('Enter')
  // Typed without focusing a field first, so this also checks that Reject moves focus to where the
  // reason goes. Tab then leads to the button that sends it.
  await page.keyboard.type('Bold, please')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await button(page, 'Approve').waitFor()
  await button(page, 'Approve').focus()
  await page.keyboard.press('Enter')
  await log(page).getByText('Fine.').waitFor()
  expect(await rules()).toBe(RULES.replace('italics', 'bold type'))

  await log(page).getByRole('button', { name: 'Writing rules changed' }).focus()
  await page.keyboard.press('Enter')
  await button(page, 'Undo').focus()
  await page.keyboard.press('Enter')
  await log(page).getByText('The earlier text is back.').waitFor()
  // Undo has to restore the whole text exactly; the next test builds on it.
  expect(await rules()).toBe(RULES)
})

test('questions are answered one after the other, and all changes approved at once', async () => {
  const { page } = program
  await send('And now', {
    calls: [ask(LETTER, SECRETS), edit('No dreams', 'No sheep'), edit('No prologue', 'No epilogue')],
  })
  await button(page, 'Answer').waitFor()
  await log(page).getByRole('radio', { name: 'Hobb' }).check()
  await button(page, 'Answer').click()
  await log(page).getByRole('checkbox', { name: 'The seal is new' }).check()
  expect(await accessibilityFaultsOf(page, 'aside')).toEqual([])
  await button(page, 'Answer').click()
  // Two edits wait, so the button says 2; the questions in the same answer are not counted.
  await button(page, 'Approve all 2').click()
  // Counted from zero: the first "Fine." in this log is from the test before.
  await log(page).getByText('Fine.').nth(1).waitFor()
  expect(await rules()).toBe('No sheep.\nNo epilogue.\nLetters are quoted in italics.')
  expect(JSON.stringify(server.requests.at(-1)!.messages)).toContain('The seal is new')
})
