/*
 * Lets two models write rival versions of one chapter and checks how the author picks among them,
 * undoes the choice, is told of a chapter changed since, and swaps a change that still waits for
 * approval. The tests build on each other: they share one conversation and the chapter, whose text
 * passes from "Rain fell." to "Mine." to "The sun came.". What the models write is scripted in
 * `talk.answers`, and the outcome is read back through the program as well as from the page.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation, log, openAssistant, YES } from '../conversation.ts'
import { openWritingRoom } from '../writing-room.ts'
import { writeChapter } from './written-chapter.ts'

const talk = new Conversation()
let chapterId: string

beforeAll(async () => {
  await talk.begin()
  // The second provider gets the address of the scripted server, so its requests are answered from
  // the script and counted in `talk.server.requests` too.
  chapterId = await talk.program.ask(async (api, baseUrl) => {
    const provider = { type: 'custom', name: 'Second', apiKey: 'any', defaultModel: 'quill' } as const
    await api.createModelProvider({ ...provider, baseUrl })
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    return (await api.createChapter({ projectId, title: 'Ebb' })).id
  }, talk.server.url)
  await talk.page.reload()
  await openWritingRoom(talk.page)
  await openAssistant(talk.page)
})
afterAll(() => talk.end())

const write = (content: string) => ({
  calls: [{ name: 'replace_document', args: { kind: 'chapter', name: 'Ebb', content } }],
})
/**
 * `exact` matters for plain names only, as Playwright ignores it for a regular expression.
 */
const button = (name: string | RegExp) => log(talk.page).getByRole('button', { name, exact: true })
const versions = () => talk.page.getByRole('region', { name: 'Ebb' })
const prose = () => talk.program.ask(async (api, id) => (await api.getChapter({ id }))?.plainText, chapterId)

test('of three versions by two models, whose names are hidden, one is taken and taken back', async () => {
  const { page } = talk
  await talk.send('Write chapter 1', write('Rain fell.'))
  await button(YES).click()
  await log(page).getByText('Fine.').waitFor()
  await log(page).getByRole('button', { name: 'Ebb changed' }).click()
  await button('See more versions').click()
  const form = page.getByRole('dialog', { name: 'See more versions' })
  await form.getByRole('radio', { name: '3' }).click()
  await form.getByRole('checkbox', { name: 'quill' }).click()
  expect(await accessibilityFaultsOf(page, '[role=dialog]')).toEqual([])
  // Two answers make three versions, because "Rain fell." already counts as the first one written.
  // They have to be in place before the click that asks for them.
  talk.answers = [write('Snow fell.\nNobody came.'), write('Hail fell.')]
  await form.getByRole('button', { name: 'Write', exact: true }).click()

  // Which place holds which text is not fixed, so the texts are gathered in the order of the
  // places and sorted only for the comparison.
  const found: string[] = []
  for (const place of ['First', 'Second', 'Third']) {
    await versions()
      .getByRole('radio', { name: `${place} · written` })
      .click()
    // Only the first paragraph is taken, so the version with two lines is found as "Snow fell.".
    found.push(await versions().locator('.manuscript p').first().innerText())
  }
  expect(found.toSorted()).toEqual(['Hail fell.', 'Rain fell.', 'Snow fell.'])
  // No model name may show before the choice is made.
  await expect.poll(() => versions().getByText('quill').count()).toBe(0)
  expect(await accessibilityFaultsOf(page, 'aside')).toEqual([])
  // Turns the text back into its place: had the places shown Rain, Snow and Hail, the index would
  // be 1 and the button "Second".
  await versions()
    .getByRole('radio', { name: `${['First', 'Second', 'Third'][found.indexOf('Snow fell.')]} · written` })
    .click()
  await versions().getByRole('button', { name: 'Use this version' }).click()
  await versions().getByText('You have taken this version.').waitFor()
  // Either name will do, since the test does not settle which model wrote the snow.
  await versions()
    .getByText(/^(quill|m)$/)
    .waitFor()
  expect(await prose()).toContain('Snow fell.')
  // "Snow fell. Nobody came." has 4 words, and "Rain fell." has 2 once the choice is undone.
  await log(page).getByText('4 words').waitFor()
  await button('Undo').click()
  await expect.poll(prose).toBe('Rain fell.')
  await log(page).getByText('2 words').waitFor()
})

test('whoever has typed in the chapter hears of it before a version is paid for', async () => {
  const { page } = talk
  // Changes the chapter behind the back of the version list, which was made for the older text.
  await writeChapter(talk.program, chapterId, 'Mine.')
  const before = talk.server.requests.length
  await button('See more versions').click()
  const form = page.getByRole('dialog', { name: 'See more versions' })
  await form.getByText('The chapter has been changed since.').waitFor()
  // Opening the form must not send a single request to a model.
  expect(talk.server.requests).toHaveLength(before)
})

test('another version takes the place of one that waits for its author, and the assistant goes on', async () => {
  const { page } = talk
  const read = { calls: [{ name: 'read_document', args: { kind: 'chapter', name: 'Ebb' } }] }
  await talk.send('Write it anew', read, write('Fog came.'))
  const card = log(page).getByRole('group', { name: 'Waiting for your approval: Ebb' })
  await card.getByRole('button', { name: 'See more versions' }).click()
  talk.answers = [write('The sun came.')]
  const form = page.getByRole('dialog', { name: 'See more versions' })
  await form.getByRole('button', { name: 'Write', exact: true }).click()
  await versions()
    .getByRole('radio', { name: /^Second/ })
    .click()
  await versions().getByText('The sun came.').waitFor()
  // The chapter still says "Mine." here. The word "came" occurs in both the waiting text and the
  // new version, so one check rules out both.
  expect(await prose()).not.toContain('came')
  await versions().getByRole('button', { name: 'Use this version' }).click()
  await card.waitFor({ state: 'detached' })
  await expect.poll(prose).toBe('The sun came.')
  // One "Fine." is left from the first test. The second shows that the run went on after the swap.
  await expect.poll(() => log(page).getByText('Fine.').count()).toBe(2)
})
