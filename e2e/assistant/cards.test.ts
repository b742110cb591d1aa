/*
 * Works the assistant's cards as an author does, by mouse and keyboard, and checks both what the
 * log shows and what is stored. `talk.send` says something and hands over the model's scripted
 * answers; these read a document and propose edits, or ask questions, and the test then decides on
 * the cards. The rules are put back before each test, so a test that needs other rules writes them
 * first. All tests use one program and one novel, and the last test kills and restarts that
 * program.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation, log, NO, untilAnswered, YES } from '../conversation.ts'
import { openWritingRoom } from '../writing-room.ts'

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

const talk = new Conversation()
let projectId: string

beforeAll(async () => {
  await talk.begin()
  projectId = await talk.program.ask(async (api) => {
    const { id } = await api.createProject({ title: 'Tides', language: 'en-US' })
    return id
  })
  await talk.openBeside('Tides')
})
beforeEach(() => authorWrites(RULES))
afterAll(() => talk.end())

/**
 * Looks only in the log; Stop and Send are therefore fetched from the page itself.
 */
const button = (page: Page, name: string | RegExp) => log(page).getByRole('button', { name, exact: true })
const composer = (page: Page) => page.getByRole('textbox', { name: 'Message to the assistant' })
const authorWrites = (content: string) =>
  talk.program.ask((api, rule) => api.upsertProjectInstructions(rule), { projectId, content })
/**
 * Reads the stored text, so a test does not rely on what a card claims to have done.
 */
const rules = () =>
  talk.program.ask(async (api, id) => (await api.getProjectInstructions(id))?.content, projectId)

test('a change is refused with a reason, the next one approved and undone, by keyboard alone', async () => {
  const { page } = talk
  await talk.send('Quote letters otherwise', READ, { calls: [edit('italics', 'plain type')] })
  await button(page, YES).waitFor()
  expect(await accessibilityFaultsOf(page, 'aside')).toEqual([])
  // Put in place before the refusal, since the refusal sends the run on for its next answer.
  talk.answers = [{ calls: [edit('italics', 'bold type')] }]
  await button(page, NO).focus()
  // Enter on the refusal opens a field for the reason and puts the focus there; Tab then leads to
  // the button that confirms.
  await page.keyboard.press('Enter')
  await page.keyboard.type('Bold, please')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await log(page).getByText('“Bold, please”').waitFor()
  // It takes the focus once the change is shown.
  await button(page, YES).click({ trial: true })
  // The trial click above only waits until the button could be clicked; the approval itself comes
  // from the key.
  await button(page, YES).focus()
  await page.keyboard.press('Enter')
  await log(page).getByText('Fine.').waitFor()
  expect(await rules()).toBe(RULES.replace('italics', 'bold type'))

  await log(page).getByRole('button', { name: 'Writing rules changed' }).focus()
  await page.keyboard.press('Enter')
  await button(page, 'Undo').focus()
  await page.keyboard.press('Enter')
  await log(page).getByText('The earlier text is back.').waitFor()
  expect(await rules()).toBe(RULES)
})

test('what is said to a proposal in the message field becomes the reason for its refusal', async () => {
  const { page } = talk
  await talk.send('Quote letters otherwise', READ, { calls: [edit('italics', 'plain type')] })
  await button(page, NO).waitFor()
  await composer(page).fill('Bold type, please')
  // While a proposal is open, Enter moves the words into the card's reason field instead of
  // sending a message. Control+Enter then gives the refusal.
  await page.keyboard.press('Enter')
  await expect.poll(() => log(page).getByRole('textbox').last().inputValue()).toBe('Bold type, please')
  // The emptied field still reads as one line break.
  await expect.poll(() => composer(page).innerText()).toBe('\n')
  await page.keyboard.press('Control+Enter')
  await log(page).getByText('“Bold type, please”').last().waitFor()
  await expect
    .poll(() => JSON.stringify(talk.server.requests.at(-1)!.messages))
    .toContain('Bold type, please')
})

test("an answer of one's own waits behind an option, and is back when that is left", async () => {
  const { page } = talk
  await talk.send('Ask me', { calls: [ask(LETTER)] })
  const own = log(page).getByRole('textbox', { name: 'Or in your own words' })
  await own.fill('Nobody knows')
  // Choosing an option empties the field without losing the words: clicking back into it restores
  // them, and they become the answer.
  await log(page).getByRole('radio', { name: 'Hobb' }).check()
  expect(await own.inputValue()).toBe('')
  await own.click()
  expect(await own.inputValue()).toBe('Nobody knows')
  await button(page, 'Answer').click()
  await log(page).getByText('Answered · Nobody knows').waitFor()
})

test('a double click approves the change that was seen, not the next one', async () => {
  const { page } = talk
  await talk.send('Both', READ, {
    calls: [edit('No dreams', 'No sheep'), edit('No prologue', 'No epilogue')],
  })
  await button(page, 'Approve all 2').waitFor()
  await button(page, YES).click()
  await button(page, 'Approve all 2').waitFor({ state: 'detached' })
  // The second half of a double click, at the place where the first click landed and where the
  // next card's button may now be. If it counted, "No prologue" would become "No epilogue".
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  // Refusing takes two clicks: the first opens the reason field, the second confirms without a
  // reason.
  await button(page, NO).click()
  await button(page, NO).click()
  await expect.poll(rules).toBe(RULES.replace('No dreams', 'No sheep'))
  await log(page).getByText('Fine.').last().waitFor()
})

test('questions are answered one after the other by keyboard, and all changes approved at once', async () => {
  const { page } = talk
  const calls = [ask(LETTER, SECRETS), edit('No dreams', 'No sheep'), edit('No prologue', 'No epilogue')]
  await talk.send('And now', READ, { calls })
  await log(page).getByRole('radio', { name: 'Wren' }).focus()
  // The arrow moves the choice from Wren to Hobb, and Enter gives that answer.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await log(page).getByText('What may come out?').waitFor()
  await expect.poll(() => button(page, YES).isEnabled()).toBe(true)
  expect(await accessibilityFaultsOf(page, 'aside')).toEqual([])
  // The focus already stands on the first option of the second question, so one Tab reaches "The
  // seal is new". The next Tab goes to the field for one's own words, and the last to the button.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Space')
  await page.keyboard.press('Tab')
  await page.keyboard.type('Not the bag')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await log(page).getByText('Answered · Hobb, The seal is new, Not the bag').waitFor()
  await button(page, 'Approve all 2').focus()
  await page.keyboard.press('Enter')
  // Approving all applies both edits to the one document, the second on top of the first.
  await expect.poll(rules).toBe('No sheep.\nNo epilogue.\nLetters are quoted in italics.')
  await expect
    .poll(() => JSON.stringify(talk.server.requests.at(-1)!.messages))
    .toMatch(/The seal is new.*Not the bag/)
  // Nothing is left to decide: the next key writes a message.
  await expect.poll(() => composer(page).evaluate((field) => field === document.activeElement)).toBe(true)
})

test('two windows decide what one answer asks, and each shows what the other has decided', async () => {
  const { page } = talk
  const other = await talk.program.openWindow()
  await openWritingRoom(other)
  await log(other).waitFor()
  const calls = [
    ask(LETTER),
    edit('No dreams', 'No sheep'),
    edit('No prologue', 'No maps'),
    edit('italics', 'bold'),
  ]
  await talk.send('All of it', READ, { calls })
  for (const each of [page, other]) await button(each, 'Approve all 3').waitFor()
  // The refusal is made in one window and has to lower the count in the other from three to two.
  await button(other, NO).click()
  await button(other, NO).click()
  await log(page).getByText('Writing rules left as before').last().waitFor()
  await button(page, 'Approve all 2').click()
  await log(other).getByText('Writing rules changed').last().waitFor()
  await log(other).getByRole('radio', { name: 'Wren' }).check()
  await button(other, 'Answer').click()
  for (const each of [page, other]) await log(each).getByText('Answered · Wren').waitFor()
  await other.close()
})

test('a card says when its text has changed meanwhile, and has the change proposed anew', async () => {
  const { page } = talk
  await authorWrites('No letters.')
  await talk.send('One more', READ, { calls: [edit('letters', 'maps')] })
  await button(page, YES).waitFor()
  // "letters" is no longer in the text, so the waiting edit has lost its passage.
  await authorWrites('No letter, no rain.')
  // Imitates the author's return to the window, after which the card must notice the change.
  await page.evaluate(() => dispatchEvent(new Event('focus')))
  await log(page).getByText('Something here has changed').waitFor()
  expect(await button(page, YES).count()).toBe(0)
  // The proposal stays readable although it can no longer be approved.
  expect(await log(page).locator('ins').last().innerText()).toBe('maps')
  // The model reads the current text before it proposes again, so the new edit looks for "letter",
  // which is there.
  talk.answers = [READ, { calls: [edit('letter', 'map')] }]
  await button(page, 'Propose anew').click()
  await button(page, YES).click()
  await expect.poll(rules).toBe('No map, no rain.')
})

test('what was proposed can be read and copied, whether it was refused, stopped or never whole', async () => {
  const { page } = talk
  const replace = (content: string) => ({
    calls: [{ name: 'replace_document', args: { kind: 'project-rules', content } }],
  })
  const lastLine = (name: string | RegExp) => log(page).getByRole('button', { name }).last()
  await talk.send('Anew', READ, replace('Only dreams.'))
  await button(page, NO).click()
  await button(page, NO).click()
  await untilAnswered(page)
  // Opening the line must still show the refused proposal although the rules have changed since.
  await authorWrites('No letters.')
  await lastLine('Writing rules left as before').click()
  await log(page).getByText('Only dreams.').waitFor()

  await talk.send('Again', READ, replace('Only rain.'))
  await button(page, YES).waitFor()
  // Stopping takes the buttons of the pending card away, but its text must stay readable.
  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  await button(page, YES).waitFor({ state: 'detached' })
  await lastLine(/Writing rules/).click()
  await log(page).getByText('Only rain.').waitFor()

  // At 11 characters each, 400 repeats make 4,400, and the pauses leave time to stop while the
  // text is still arriving.
  await talk.send('And again', { ...replace('Only snow. '.repeat(400)), pauseMs: 100 })
  await lastLine('Getting ready').click()
  await log(page).getByText('Only snow.').waitFor()
  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  // The return of Send marks the end of the run, so what is copied next has stopped growing.
  await page.getByRole('button', { name: 'Send', exact: true }).waitFor()
  await button(page, 'Copy').last().click()
  // How much had arrived varies from run to run, so only the beginning is compared.
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(/^Only snow. Only/)
})

test('a card says that its chapter was deleted meanwhile, and can be let go', async () => {
  const { page } = talk
  const chapterId = await talk.program.ask(
    async (api, id) => (await api.createChapter({ projectId: id, title: 'Ebb' })).id,
    projectId,
  )
  // The first chapter of a novel opens by itself.
  const prose = page.getByRole('textbox', { name: 'Chapter prose' })
  // Keys typed before the field is editable would be lost.
  await expect.poll(() => prose.getAttribute('contenteditable')).toBe('true')
  await prose.click()
  await page.keyboard.type('Nobody calls.')
  const document = { kind: 'chapter', name: 'Ebb' }
  await talk.send(
    'Somebody does',
    { calls: [{ name: 'read_document', args: document }] },
    {
      calls: [
        {
          name: 'edit_document',
          args: { ...document, edits: [{ oldText: 'Nobody calls', newText: 'Wren calls' }] },
        },
      ],
    },
  )
  // Waits until the card could be approved without approving it, so that the deletion comes after
  // the proposal.
  await button(page, YES).click({ trial: true })
  await talk.program.ask((api, id) => api.deleteChapter({ id }), chapterId)
  await button(page, NO).focus()
  await log(page).getByText('This chapter was deleted.').waitFor()
  expect(await button(page, YES).count()).toBe(0)
  // With the chapter gone there is nothing left to approve; dropping the change settles the card
  // and lets the run end.
  await button(page, 'Drop this change').click()
  await log(page).getByText('Ebb left as before').waitFor()
  await log(page).getByText('Fine.').last().waitFor()
})

test('what was answered and typed is there again after the pane was closed and the program killed', async () => {
  await talk.send('Ask me', { calls: [ask(LETTER, SECRETS)] })
  const { page } = talk
  await log(page).getByRole('radio', { name: 'Hobb' }).check()
  await button(page, 'Answer').click()
  // Takes the page as an argument because the restart below replaces it.
  const own = (each: Page) => log(each).getByRole('textbox', { name: 'Or in your own words' })
  await own(page).fill('Where the bag lay')
  // The same shortcut closes the pane and opens it again; words typed but not yet sent must
  // survive that.
  await page.keyboard.press('Control+i')
  await page.keyboard.press('Control+i')
  await expect.poll(() => own(page).inputValue()).toBe('Where the bag lay')

  await talk.program.kill()
  // The kill has ended the first window, so from here on `talk.page` is used and no longer `page`.
  await talk.start()
  await openWritingRoom(talk.page)
  // Continues the interrupted run through the API, which brings the question back into the log.
  await talk.program.ask(async (api, id) => {
    const [session] = await api.listAiAssistantSessions({ scopeType: 'project', projectId: id })
    const sessionId = session!.id
    const run = (await api.listAiAssistantRunSummaries()).find((one) => one.sessionId === sessionId)
    await api.continueAiAssistantRun({ sessionId, sourceRunId: run!.runId })
  }, projectId)
  await expect.poll(() => own(talk.page).inputValue()).toBe('Where the bag lay')
  // One click sends both answers: Hobb, chosen before the kill, and the words typed for the second
  // question.
  await button(talk.page, 'Answer').click()
  await log(talk.page).getByText('Answered · Hobb, Where the bag lay').waitFor()
})
