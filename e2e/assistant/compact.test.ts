/*
 * Checks the "/compact" command where there is nothing to sum up, where it stands beside other
 * words, and in a long conversation. The tests share one program and page, and the first needs a
 * server that has had no request yet. In the message field the first Enter picks the command from
 * the list and a second one sends it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Conversation, log, messageField, openAssistant } from '../conversation.ts'

const talk = new Conversation()
beforeAll(async () => {
  await talk.begin()
  await talk.program.ask((api) => api.createProject({ title: 'Tides', language: 'en-US' }))
  await talk.page.reload()
})
afterAll(() => talk.end())

test('on the home page "/compact" begins no conversation', async () => {
  await talk.page.getByRole('button', { name: 'Ask the AI assistant' }).click()
  await talk.page.getByRole('textbox', { name: 'Ask the AI assistant' }).fill('/compact')
  await talk.page.keyboard.press('Enter')
  await talk.page.getByText('This sums up a conversation, and there is none here yet.').waitFor()
  expect(talk.server.requests).toHaveLength(0)
})

test('beside other words "/compact" is text, and can not be chosen', async () => {
  const { page } = talk
  await openAssistant(page)
  await talk.send('/compact')
  // The first Enter has only chosen the command.
  await page.keyboard.press('Enter')
  await page.getByText('There is nothing to sum up yet').waitFor()
  await messageField(page).fill('How does it work?')
  // The caret goes before 'How', so '/comp' is typed in front of existing text.
  await page.keyboard.press('Home')
  await page.keyboard.type('/comp')
  await page.getByRole('option', { name: 'Make room' }).click()
  await page.getByText('“Make room” stands alone in a message.').waitFor()
  // The refused click has left '/comp' and the caret alone: 'act ' completes it to '/compact '.
  await page.keyboard.type('act ')
  expect(await messageField(page).innerText()).toBe('/compact How does it work?')
  expect(await messageField(page).locator('[data-command-token]').count()).toBe(0)
  await page.keyboard.press('Enter')
  await log(page).getByText('Fine.').waitFor()
})

test('a conversation shows at once where it was summed up, or why it could not be', async () => {
  await openAssistant(talk.page)
  // Six answers of 900 times five characters make about 27,000 characters, enough to be worth
  // summing up.
  for (let turn = 0; turn < 6; turn++) {
    await talk.send(`Question ${turn}`, { text: ['word '.repeat(900), `End ${turn}.`] })
    await log(talk.page).getByText(`End ${turn}.`).waitFor()
  }
  await talk.send('/compact', { status: 401, body: { error: { message: 'Verify your organization.' } } })
  await talk.page.keyboard.press('Enter')
  await talk.page.getByText('Verify your organization.').waitFor()
  const summary = 'Wren wrote the letter herself.'
  talk.answers = [{ text: [summary] }]
  const { compacted } = await talk.program.ask(async (api) => {
    const [group] = await api.listAiAssistantSessionGroups()
    // The summary is asked for past the page, which must still show the mark without a reload.
    return api.runAiAssistantSessionCompact({ sessionId: group!.sessions[0]!.id })
  })
  expect(compacted).toBe(true)
  // Neither the questions, the answers nor the summary contain these letters, so a match comes
  // from the page's own wording.
  const marks = () => log(talk.page).getByText(/summ/i).count()
  await expect.poll(marks).toBeGreaterThan(0)
})
