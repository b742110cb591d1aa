/*
 * Checks that words typed without a pause end up where the author began them while the window
 * rearranges itself: in the message field when the assistant moves between page and side or a new
 * novel opens, and in a chapter while a novel is being made. One conversation and one chapter
 * serve the tests in turn, and the last test needs the chapter text just as the first leaves it.
 * What went to the keyboard is collected as a string and compared with what the field or the
 * chapter holds in the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { callOf, resultOf } from '../../backend/models/index.ts'
import { Conversation, log, messageField } from '../conversation.ts'
import { openWritingRoom } from '../writing-room.ts'
import { writeChapter } from './written-chapter.ts'

const talk = new Conversation()
let ebb = ''
beforeAll(async () => {
  await talk.begin()
  ebb = await talk.program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    return (await api.createChapter({ projectId, title: 'Ebb' })).id
  })
  await writeChapter(talk.program, ebb, 'The line has been dead.')
  await talk.openBeside('Tides')
})
afterAll(() => talk.end())

const chapterText = () =>
  talk.program.ask(async (api, id) => (await api.getChapter({ id }))?.plainText.trim(), ebb)

/** Types on without a look at the page, as authors do, until `isOver`. Answers what should stand there. */
async function typeOn(isOver: () => boolean): Promise<string> {
  let typed = ''
  // At least 25 words are typed, then more until `isOver` holds. With `() => true` that makes w0
  // to w24, spread over 750 ms or more by the pauses. The numbers start again at w0 on the next
  // call, and nothing in here ends the loop if `isOver` stays false.
  for (let word = 0; word < 25 || !isOver(); word++) {
    typed += ` w${word}`
    await talk.page.keyboard.type(` w${word}`)
    await talk.page.waitForTimeout(30)
  }
  return typed
}

test('a message that is begun goes on when the conversation becomes a page, and when it goes back to the side', async () => {
  const { page } = talk
  await messageField(page).click()
  await page.keyboard.type('I want')
  await page.getByRole('button', { name: 'Open as a page' }).click()
  const begun = `I want${await typeOn(() => true)}`
  await page.getByRole('button', { name: 'Back to the side' }).click()
  const whole = begun + (await typeOn(() => true))
  await page.getByRole('textbox', { name: 'Chapter prose' }).waitFor()
  await expect.poll(() => messageField(page).innerText()).toBe(whole)
  // The field now stands beside the chapter, so a lost focus could have sent words into the prose
  // instead.
  expect(await chapterText()).toBe('The line has been dead.')
})

const node = (kind: string, parentId: unknown, title: string, completeNovelSetup: unknown) =>
  callOf('manage_outline_nodes', {
    action: 'create',
    kind,
    parentId,
    items: [{ ref: 'null', title, summary: null, estimatedWordCount: null, povAssetId: null }],
    cascade: null,
    completeNovelSetup,
  })

/** On the assistant's own page, outside any novel. */
async function askForNovel(title: string, pauseMs: number): Promise<void> {
  const { page, program } = talk
  await page.goto(new URL('#/ai-assistant', page.url()).href)
  await page.getByRole('button', { name: 'New conversation' }).first().click()
  // The first test leaves its words unsent, so the field is emptied before the greeting.
  await messageField(page).fill('')
  await talk.send('Hello')
  await log(page).getByText('Fine.').waitFor()
  await program.ask(async (api) => {
    const groups = await api.listAiAssistantSessionGroups()
    const ids = groups.flatMap(({ sessions }) => sessions.map(({ id }) => id))
    // The greeting comes first so that the new session is in this list. With `auto` set, the three
    // creating calls below need no click on a card.
    for (const sessionId of ids) await api.setAgentSettings({ sessionId, approvalMode: 'auto' })
  })
  // The order matters: the chapter names its parent by the result of the volume's call, and only
  // that last call completes the setup.
  await talk.send(
    `Make a novel about ${title}.`,
    callOf('create_project', { title, genre: 'Mystery', description: 'A lamp.' }),
    node('volume', null, 'One', null),
    node('chapter', resultOf('manage_outline_nodes.items.0.ref'), 'Wick', true),
    { text: ['Made ', 'it ', 'for ', 'you.'], pauseMs },
  )
}

test('the next message goes on while the novel opens that the assistant has made', async () => {
  const { page } = talk
  await askForNovel('Lamps', 2000)
  const other = await talk.program.openWindow()
  await other.goto(page.url())
  await log(other).getByText('Make a novel').waitFor()
  await page.bringToFront()
  await messageField(page).click()
  // The move to the novel falls into the typing, because the loop goes on until the address has
  // changed.
  const typed = await typeOn(() => page.url().includes('#/projects/'))
  await expect.poll(() => messageField(page).innerText()).toBe(typed)
  await log(other).getByText('Made it for you.').waitFor()
  // The second window merely looks on, so the new novel must not lead it away.
  expect(other.url()).toContain('#/ai-assistant')
  await other.close()
})

test('whoever writes in a chapter meanwhile stays there, and the answer leads to the novel', async () => {
  const { page } = talk
  await askForNovel('Wicks', 3000)
  await page.goto(new URL('#/', page.url()).href)
  await openWritingRoom(page)
  await page.getByRole('textbox', { name: 'Chapter prose' }).getByText('The line has been dead.').click()
  await page.keyboard.press('End')
  const hasEnded = log(page).getByRole('button', { name: 'Copy' }).last()
  let typed = ''
  // `isVisible` answers at once without waiting, so rounds of 25 words follow one another until
  // the answer has ended. One more round then covers the moment just after.
  while (!(await hasEnded.isVisible())) typed += await typeOn(() => true)
  typed += await typeOn(() => true)
  await expect.poll(chapterText).toBe(`The line has been dead.${typed}`)
  await log(page).getByRole('button', { name: /Wicks/ }).last().click()
  await page.getByRole('heading', { name: 'Wicks' }).waitFor()
})
