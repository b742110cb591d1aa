/*
 * Settles three chapters of a small novel through scripted tool calls and checks what the
 * assistant is then told about a scene, a character and an event. A settlement lists chapters and
 * characters, prepares, stages a change and submits it, and `resultOf` passes values from earlier
 * results into later calls. What the model was told is read from the requests that reached the
 * model server. The second test settles the second chapter again and needs the record that the
 * first one leaves behind.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Answer, callOf, resultOf } from '../../backend/models/index.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation, log, YES } from '../conversation.ts'
import { writeChapter } from './written-chapter.ts'

/**
 * Mei is made after Wren in `beforeAll` and so comes first. Making them in the other order would
 * swap the two throughout.
 */
const [MEI, WREN] = [resultOf('list_assets.items.0.ref'), resultOf('list_assets.items.1.ref')]
/**
 * Counts from one as a reader does: `chapter(4)` reads `items.3`, which is Ash.
 */
const chapter = (number: number) => resultOf(`list_chapters.items.${number - 1}.ref`)
const ref = resultOf('prepare_chapter_sync.ref')
/**
 * Points into what the preparation found on record, such as events of earlier chapters.
 */
const baseline = (path: string) => resultOf(`prepare_chapter_sync.baseline.${path}`)
const create = (section: string, change: object) => ({
  section,
  action: 'append',
  change: { disposition: 'create', ...change },
})
/**
 * States are set on Mei alone, so the projection read in the second test is hers.
 */
const state = (facet: string, value: string) =>
  create('states', { assetRef: MEI, facet, action: 'set', value })

/** The steps of a settlement, up to the card. */
const settle = (number: number, change: object): Answer[] => [
  callOf('list_chapters', {}),
  callOf('list_assets', { type: 'character' }),
  callOf('prepare_chapter_sync', { chapter: chapter(number) }),
  callOf('stage_chapter_story_change', { ref, ...change }),
  callOf('sync_chapter_story', { ref }),
]

const talk = new Conversation()
let projectId: string
let meiId: string

beforeAll(async () => {
  await talk.begin()
  const made = await talk.program.ask(async (api) => {
    const { id } = await api.createProject({ title: 'Tides', language: 'en-US' })
    // The latest comes first in lists.
    await api.createAsset({ projectId: id, type: 'character', name: 'Wren' })
    const mei = await api.createAsset({ projectId: id, type: 'character', name: 'Mei' })
    await api.createPlotline({ projectId: id, name: 'The unsent letter' })
    const chapters: string[] = []
    // Made one after another, so that their order in the novel is that of the titles.
    for (const title of ['Rain', 'Harbour', 'Fire', 'Ash'])
      chapters.push((await api.createChapter({ projectId: id, title })).id)
    return { id, meiId: mei.id, chapters }
  })
  projectId = made.id
  meiId = made.meiId
  // Ash gets no prose: it is the chapter about to be written, and isn't settled.
  for (const id of made.chapters.slice(0, 3)) await writeChapter(talk.program, id, 'Mei finds a letter.')
  await talk.openBeside('Tides')
})
afterAll(() => talk.end())

/** Approves the settlement of a chapter once its card is there. */
async function approve(title: string): Promise<void> {
  await log(talk.page).getByRole('button', { name: YES, exact: true }).click()
  // Waiting for the result keeps the next approval from clicking the card that was just answered.
  await log(talk.page)
    .getByRole('button', { name: `Story record of ${title} updated` })
    .last()
    .waitFor()
}
/** What the model has heard of its latest calls. */
const heard = (count: number) =>
  talk.server.requests
    .at(-1)!
    .messages.filter(({ role }) => role === 'tool')
    .slice(-count)
    .map(({ content }) => content as string)

test('before the fourth chapter the assistant knows who has read the letter and what is due, before the second less', async () => {
  const { page } = talk
  // Within one settlement `tempRef` names an event that isn't stored yet, so that the plotline can
  // refer to it. The second settlement reaches the same event through its baseline. Wren learns of
  // it in chapter 2, and the promise falls due in chapter 4.
  await talk.send(
    'Note down the first three chapters',
    ...settle(1, {
      ops: [
        create('events', {
          tempRef: 'found',
          name: 'The letter is found',
          summary: 'Mei finds it under the quay.',
          links: [{ assetId: MEI, role: 'involved' }],
        }),
        create('knowledge', { characterRef: MEI, newClaim: 'Wren wrote the letter.', stance: 'suspects' }),
        create('plotlines', {
          plotlineRef: baseline('plotlineChoices.0.plotlineRef'),
          meaning: 'It turns up.',
          eventTempRefs: ['found'],
          opensPromises: [{ description: 'Who wrote it?', dueChapterOrder: 4 }],
        }),
        state('Place', 'quay'),
      ],
    }),
    ...settle(2, {
      ops: [
        create('awareness', {
          characterRef: WREN,
          eventRef: baseline('earlierEvents.0.eventRef'),
          awareness: 'aware',
        }),
        state('Place', 'ferry'),
      ],
    }),
    ...settle(3, { ops: [state('Wound', 'burnt hand')] }),
  )
  // In the order of the script, since a settlement waits for its approval before the next begins.
  for (const title of ['Rain', 'Harbour', 'Fire']) await approve(title)
  await log(page).getByText('Fine.').waitFor()

  const look = (number: number) =>
    callOf('read_scene_state', { chapter: chapter(number), additionalAssets: [MEI, WREN] })
  await talk.send('Who knows what?', look(4), look(2), { text: ['Wren knows.'] })
  await log(page).getByText('Wren knows.').waitFor()
  // The last two tool results, in the order of the calls: chapter 4, then chapter 2.
  const [fourth, second] = heard(2)
  expect(fourth).toContain('Mei (took part), Wren (knows)')
  expect(fourth).toContain('"reason":"due_this_chapter"')
  expect(fourth).toContain('burnt hand')
  expect(second).toContain('Mei (took part)')
  // The state before a chapter leaves out what that chapter and later ones add. Wren's knowledge
  // and the ferry come from chapter 2 itself, the burn from chapter 3, and the promise isn't due
  // yet.
  expect(second).not.toMatch(/Wren \(knows\)|duePromises|ferry|burnt/)
  await log(page).getByRole('button', { name: /^Done/ }).last().click()
  const card = log(page).getByRole('button', { name: /^How Ash begins/ })
  await card.click()
  await log(page).getByText('Wren: aware').waitFor()
  const knowledge = { characterAssetId: WREN, targetChapterId: chapter(4) }
  await talk.send(
    'And Wren?',
    callOf('list_character_knowledge', knowledge),
    callOf('find_story_events', { query: 'quay letter' }),
    { text: ['Wren has read it.'] },
  )
  await log(page).getByText('Wren has read it.').waitFor()
  await log(page).getByRole('button', { name: /^Done/ }).last().click()
  await log(page)
    .getByRole('button', { name: /^What Wren knows/ })
    .click()
  // The source is the chapter in which she learned of it, not the one where the event took place.
  await log(page).getByText('aware · Chapter 2').waitFor()
  await log(page).getByRole('button', { name: 'Search for “quay letter”' }).click()
  await log(page).getByText('The letter is found · Mei finds it under the quay.').waitFor()
  expect(await accessibilityFaultsOf(page, 'aside')).toEqual([])
})

test('settled again, a chapter says nothing twice, and asks before it touches what its author has corrected', async () => {
  const { page } = talk
  const states = () =>
    talk.program.ask(
      async (api, which) => (await api.getAssetStateProjection(which)).entries.map(({ value }) => value),
      { projectId, assetId: meiId },
    )
  // From here on the session approves by itself, so a card that still appears in this test has a
  // reason of its own.
  await talk.program.ask(async (api) => {
    const [run] = await api.listAiAssistantRunSummaries()
    await api.setAgentSettings({ sessionId: run!.sessionId, approvalMode: 'auto' })
  }, undefined)
  // `keep` names entries of the earlier settlement by index, in place of sending them again.
  await talk.send('Note the second one down again', ...settle(2, { keep: { awareness: [0], states: [0] } }), {
    text: ['As before.'],
  })
  await log(page).getByText('As before.').waitFor()
  expect(heard(1)[0]).toContain('"kept":1')
  // One value for each facet: the ferry of chapter 2 has replaced the quay of chapter 1, and a
  // repeated settlement adds no third entry.
  expect(await states()).toEqual(['ferry', 'burnt hand'])

  // The author's own correction, made through the API and not by the assistant. It is what the
  // next settlement runs into.
  await talk.program.ask(
    (api, { value, ...which }) =>
      api.applyAssetStateEdits({ ...which, entries: [{ facet: 'Place', value, verb: 'revise' }] }),
    { projectId, assetId: meiId, value: 'pier' },
  )
  const change = { disposition: 'revise', value: 'ferry' }
  await talk.send(
    'She was on the ferry',
    ...settle(2, { keep: { awareness: [0] }, ops: [{ section: 'states', action: 'set', index: 0, change }] }),
  )
  const approval = log(page).getByRole('button', { name: YES, exact: true })
  // The card appears although approval is automatic, because the change would replace the author's
  // value.
  await approval.waitFor()
  await log(page).getByText('You had corrected this.').waitFor()
  expect(await log(page).locator('del').allTextContents()).toEqual(['pier'])
  // Until the approval the correction stands; the card merely shows it as struck out.
  expect(await states()).toEqual(['pier', 'burnt hand'])
  await approval.click()
  await expect.poll(states).toEqual(['ferry', 'burnt hand'])
})
