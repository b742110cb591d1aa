/*
 * Runs the whole scene state against a story built through the same settlement, ledger, mention
 * and plotline calls that the program offers. Each test records things in some chapters and then
 * asks what a later, or the same, chapter starts with. The recurring rule is that a chapter's own
 * records do not count at its own beginning. Helpers shorten the settling of a chapter, the
 * reading of a scene and the writing of events and moves.
 */
import { beforeEach, expect, test } from 'vitest'
import { placeOfNumber, updateChapter } from '../../novel/index.ts'
import { updateAsset } from '../assets/index.ts'
import { readEvents, searchEvents } from '../events/index.ts'
import { recordClaimStance, recordRelationChange, upsertClaim } from '../ledger/index.ts'
import { createAssetMention } from '../mentions/index.ts'
import { createPlotline, findPlotline, updatePlotline } from '../plotlines/index.ts'
import {
  applyChapterStorySync,
  chapterStoryChangeset,
  prepareChapterStorySync,
  resolveChapterStorySync,
} from '../settlement/index.ts'
import { StoryOnPaper } from '../story-on-paper.ts'
import { resolveEntrySceneState, type SceneStateInput } from './index.ts'

let story: StoryOnPaper
let chapters: string[]

// Each test gets a fresh story with five chapters and three characters, whose names also serve as
// their ids.
beforeEach(() => {
  story = new StoryOnPaper()
  chapters = Array.from({ length: 5 }, () => story.chapter())
  for (const name of ['Lin', 'Wen', 'Bo']) story.asset(name)
})

/**
 * Settles one chapter, counted from 1, in the order prepare, parse, resolve, apply. Lists that a
 * test does not give are filled in as empty, so each call names only what matters to it.
 */
function settle(chapter: number, given: object) {
  const { connection, projectId, env } = story
  const settled = {
    projectId,
    chapter: prepareChapterStorySync(connection, projectId, chapters[chapter - 1]!),
  }
  const empty = { events: [], states: [], knowledge: [], awareness: [], plotlines: [] }
  const changeset = chapterStoryChangeset.parse({ ...empty, ...given })
  const settlement = resolveChapterStorySync(connection, settled, changeset, (_kind, _id, name) => name, env)
  return applyChapterStorySync(connection, settled, settlement, env)
}
/**
 * Reads the scene at the start of a chapter, counted from 1 like in settle.
 */
const scene = (chapter: number, more: Omit<SceneStateInput, 'chapterId'> = {}) =>
  resolveEntrySceneState(story.connection, story.projectId, { chapterId: chapters[chapter - 1]!, ...more })

const happens = (name: string, ...links: [who: string, role: string][]) => ({
  disposition: 'create',
  name,
  summary: `${name}.`,
  links: links.map(([assetId, role]) => ({ assetId, role })),
})
const move = (assetRef: string, value: string) => ({
  disposition: 'create',
  assetRef,
  facet: 'Place',
  action: 'set',
  value,
})

test('a chapter begins with what those before it have told, and never with its own records', () => {
  // Taken before chapter 2 has any records, to be compared with the same scene after it has been
  // settled.
  const before = scene(2, { additionalAssetIds: ['Lin', 'Wen'] })
  settle(2, {
    events: [happens('Fire', ['Lin', 'involved'], ['Wen', 'aware'])],
    states: [move('Lin', 'ship')],
    appearingAssetRefs: ['Wen'],
  })
  expect(scene(2, { additionalAssetIds: ['Lin', 'Wen'] })).toEqual(before)
  // Chapter 1 is settled after chapter 2 on purpose: what counts is the place of a chapter in the
  // story, not the order of recording.
  settle(1, { events: [happens('Rain', ['Bo', 'involved'])], states: [move('Lin', 'quay')] })
  expect(scene(2, { additionalAssetIds: ['Lin'] })).toMatchObject({
    entryStates: [{ name: 'Lin', states: [{ facet: 'Place', value: 'quay', sourceChapterOrderIndex: 1 }] }],
    // Nobody has said who is in the first chapter, but Bo took part in what it tells.
    continuityAssets: [{ name: 'Lin' }, { name: 'Bo' }],
    eventHints: [{ name: 'Rain' }],
  })
  const third = scene(3, { additionalAssetIds: ['Lin', 'gone'], povAssetIds: ['Wen'] })
  // Lin took part in the fire of chapter 2 but has no mention as a source: Wen was named as
  // appearing there, and participants are consulted only when a chapter has no mentions. Lin's
  // place is now the ship, since chapter 2 replaced the quay of chapter 1.
  expect(third).toMatchObject({
    inputSources: { unknownRefs: ['gone'], povCandidates: [{ assetId: 'Wen', source: 'pov_input' }] },
    continuityAssets: [
      { assetId: 'Lin', sources: ['explicit'] },
      { assetId: 'Wen', sources: ['pov_input', 'previous_chapter_mention'] },
    ],
    entryStates: [{ states: [{ value: 'ship' }] }],
    characterKnowledge: [{ name: 'Wen', eventAwareness: [{ eventName: 'Fire', awareness: 'aware' }] }],
    eventHints: [{ name: 'Fire', involvedAssetIds: ['Lin'] }],
  })
  // More events than a scene can name, each of them known to Wen.
  const burnt = Array.from({ length: 14 }, (_, index) =>
    happens(`House ${index}`, ['Bo', 'involved'], ['Wen', 'aware']),
  )
  settle(3, { events: burnt })
  const [wen] = scene(4, { additionalAssetIds: ['Wen'] }).characterKnowledge
  // Wen knows of 15 events, the fire and 14 houses. The scene names 12 of them as hints, and the
  // remaining 3 are only counted.
  expect([wen!.eventAwareness.length, wen!.moreEvents]).toEqual([12, 3])
})

test('a scene comes with its outline, and with who is in it and what they are to each other by then', () => {
  const { connection, projectId, env } = story
  updateChapter(connection, {
    id: chapters[2]!,
    outlineSummary: 'Lin sells the boat to Bo.',
    estimatedWordCount: 900,
  })
  // 16 characters repeated 100 times make 1600, well over the 500 kept of a setting.
  const setting = 'Rows the ferry. '.repeat(100)
  const typedDetail = { type: 'character', detail: { taboos: 'Swim.' } } as const
  updateAsset(connection, { id: 'Lin', coreSetting: setting, typedDetail }, env)
  const letter = { type: 'item', detail: { limitations: 'Burned.' } } as const
  updateAsset(connection, { id: story.asset('Letter', 'item'), typedDetail: letter }, env)
  const bond = (relationType: string, chapter: number) =>
    recordRelationChange(
      connection,
      projectId,
      {
        action: 'set',
        sourceAssetId: 'Lin',
        targetAssetId: 'Wen',
        relationType,
        sourceChapterId: chapters[chapter - 1]!,
      },
      env,
    )
  bond('owes', 1)
  // Recorded in the very chapter whose beginning is read below, so it must not show up there.
  bond('married to', 3)
  settle(1, { events: [happens('Rain', ['Lin', 'involved'], ['Wen', 'involved'])] })
  const { target, continuityAssets, bonds } = scene(3, { additionalAssetIds: ['Lin', 'Wen', 'Letter'] })
  expect(target).toMatchObject({ outline: 'Lin sells the boat to Bo.', plannedWords: 900 })
  // The three explicit assets keep the order in which they were given. Bo follows, known only from
  // the outline, because sources are gone through by weight.
  expect(continuityAssets).toMatchObject([
    { name: 'Lin', ownText: 'Swim.' },
    { name: 'Wen', setting: '' },
    { name: 'Letter', ownText: 'Burned.' },
    { name: 'Bo', sources: ['outline_mention'] },
  ])
  // 25 repeats are 400 characters. Together with the upper bound below, this leaves open where
  // exactly near 500 the text is cut.
  expect(continuityAssets[0]!.setting).toMatch(/^(Rows the ferry. ){25}/)
  expect(continuityAssets[0]!.setting.length).toBeLessThan(600)
  expect(bonds.map(({ relationType }) => relationType)).toEqual(['owes'])
  // Lin still owes Wen, but Wen is not in this scene, and a bond needs both of its ends there.
  expect(scene(3, { additionalAssetIds: ['Lin'] }).bonds).toEqual([])
})

test('of what a character thinks, old claims about others in the scene go before the latest ones', () => {
  const { connection, projectId } = story
  const thinks = (text: string, chapter: number) => {
    const { claim } = upsertClaim(connection, projectId, text, story.env)
    const sourceChapterId = chapters[chapter - 1]!
    const stance = {
      characterAssetId: 'Lin',
      claimId: claim.id,
      stance: 'believes',
      sourceChapterId,
    } as const
    recordClaimStance(connection, projectId, stance, story.env)
  }
  // Written in lower case, and still recognised as speaking of Wen.
  thinks('wen wrote the letter', 1)
  // Contains the letters of Wen inside a longer word. It must not count as being about her, and as
  // one of the oldest claims it then drops out of the list.
  thinks('The wend is deep', 1)
  // Six claims fall to chapter 2 and six to chapter 3.
  for (let index = 0; index < 12; index++) thinks(`Claim ${index}`, 2 + (index % 2))
  const [lin] = scene(4, { additionalAssetIds: ['Lin', 'Wen'] }).characterKnowledge
  // 14 claims are held and 10 are shown, which leaves 4. The old claim about Wen leads although
  // twelve others are later.
  expect([lin!.moreClaims, lin!.claims[0]!.claimText]).toEqual([4, 'wen wrote the letter'])
  // The nine places left go to the latest claims: all six of chapter 3, then three of the six from
  // chapter 2.
  expect(lin!.claims.slice(1).map((claim) => claim.sourceChapterOrderIndex)).toEqual([
    ...Array.from({ length: 6 }, () => 3),
    ...Array.from({ length: 3 }, () => 2),
  ])
})

test('a promise is due in its chapter, late after it, and owed when its plotline is over', () => {
  const { connection, projectId, env } = story
  const [letter, feud, dropped] = ['Letter', 'Feud', 'Dropped'].map((name) =>
    createPlotline(connection, { projectId, name }, env),
  )
  const moves = (plotlineRef: string, more: object) => ({
    disposition: 'create',
    plotlineRef,
    meaning: 'Moves.',
    ...more,
  })
  // Without a second argument the promise has no due chapter, so only the end of its plotline can
  // make it owed.
  const promise = (description: string, dueChapterOrder?: number) => ({ description, dueChapterOrder })
  settle(1, {
    events: [happens('Rain', ['Bo', 'involved'])],
    plotlines: [
      moves(letter!.id, { opensPromises: [promise('late', 2), promise('now', 3), promise('later', 4)] }),
      moves(feud!.id, { opensPromises: [promise('forgotten')] }),
      moves(dropped!.id, { opensPromises: [promise('dropped', 3)] }),
    ],
  })
  settle(2, { plotlines: [moves(feud!.id, { lifecycleAction: 'resolve' })] })
  // The version is read after the settlements, because the update has to state which version it
  // expects.
  const { version } = findPlotline(connection, dropped!.id)!
  updatePlotline(connection, { id: dropped!.id, abandoned: true, expectedVersion: version }, env)
  const due = () => scene(3).duePromises.map(({ description, reason }) => [description, reason])
  // Sorted by distance from chapter 3: due in 3 is 0, due in 2 is 1, and the undated one comes
  // last. The promise due in 4 is not owed yet, and the one of the abandoned plotline is dropped
  // although its chapter has come.
  expect(due()).toEqual([
    ['now', 'due_this_chapter'],
    ['late', 'horizon_passed'],
    ['forgotten', 'line_resolved_unpaid'],
  ])
  expect(scene(3).activePlotlines.map(({ name }) => name)).toEqual(['Letter'])
  const { promiseRef } = scene(3).duePromises[0]!
  settle(3, { plotlines: [moves(letter!.id, { paysOffPromiseRefs: [promiseRef] })] })
  // The promise is paid off within chapter 3, which changes nothing for how chapter 3 begins.
  expect(due()).toHaveLength(3)
  // At chapter 4 the paid promise is gone and the one due in 4 has come up at distance 0, ahead of
  // the late one at distance 2.
  expect(scene(4).duePromises.map(({ description }) => description)).toEqual(['later', 'late', 'forgotten'])
})

test('what to read again is named by places in the text with a line for each paragraph', () => {
  const { connection, projectId, env } = story
  // Blank lines separate the paragraphs, 600 before and 600 after the sentence, so places in the
  // raw text and in the text as read lie far apart: Lin stands at 4200 in the one and at 3600 in
  // the other.
  const text = `${'Rain.\n\n'.repeat(600)}Lin waved.\n\n${'Rain.\n\n'.repeat(600)}`
  story.write(chapters[0]!, text)
  const start = text.indexOf('Lin')
  const mention = (assetId: string, more: object) =>
    createAssetMention(
      connection,
      { projectId, chapterId: chapters[0]!, assetId, source: 'manual', ...more } as never,
      env,
    )
  mention('Lin', { mentionText: 'Lin', textRangeStart: start, textRangeEnd: start + 3 })
  // Somebody has written before the words since they were marked.
  mention('Wen', { mentionText: 'old Wen', textRangeStart: 10, textRangeEnd: 17 })
  const read = text.replaceAll('\n\n', '\n')
  const hints = scene(2).proseReadHints
  // Wen's marked words are not at their stored place, so no range is given. The search uses the
  // marked words first and adds the asset's name.
  expect(hints).toMatchObject([
    { kind: 'chapter_ending', offset: read.length - 3000, maxChars: 3000 },
    { kind: 'mention_range', assetRefs: ['Lin'], keywords: ['Lin'] },
    { kind: 'keyword_search', assetRefs: ['Wen'], keywords: ['old Wen', 'Wen'] },
  ])
  const { offset, maxChars } = hints[1] as { offset: number; maxChars: number }
  // The window runs from 3400 to 4003 and holds the sentence. Counted from the raw place it would
  // start at 4000 and miss it.
  expect(read.slice(offset, offset + maxChars)).toContain('Lin waved.')
  // The first chapter has none before it to read.
  expect(scene(1).proseReadHints).toEqual([])
})

test('events are found by all their words, page by page, the latest first, and read in full', () => {
  const { connection, projectId } = story
  settle(1, { events: [happens('Đức finds the letter', ['Lin', 'involved'], ['Wen', 'aware'])] })
  settle(2, {
    events: ['Letter one', 'Letter two', 'Storm'].map((name) => happens(name, ['Bo', 'involved'])),
    awareness: [
      {
        disposition: 'create',
        characterRef: 'Wen',
        eventRef: find({}, 2)[0]!.eventRef,
        awareness: 'unknown',
      },
    ],
  })
  // The default order 9 lies beyond all five chapters, so everything told so far is searched.
  // Being a function declaration, it can already be called in the settlement above.
  function find(search: Parameters<typeof searchEvents>[3], order = 9) {
    return searchEvents(connection, projectId, placeOfNumber(order), search).items
  }
  const names = (search: Parameters<typeof searchEvents>[3], order?: number) =>
    find(search, order).map(({ name }) => name)
  // Both words must occur, in whatever order and case.
  expect(names({ query: 'LETTER đức' })).toEqual(['Đức finds the letter'])
  // Being aware of an event is enough to be found as its participant.
  expect(names({ participantAssetIds: ['Wen'] }, 2)).toEqual(['Đức finds the letter'])
  // Chapter 2 records that Wen does not know of the event, so from then on it is no longer found
  // through her.
  expect(names({ participantAssetIds: ['Wen'] })).toEqual([])
  // Three events match: two from chapter 2 fill the first page, and the older one from chapter 1
  // is left for offset 2.
  const page = searchEvents(connection, projectId, placeOfNumber(9), { query: 'letter', limit: 2 })
  expect([page.items.length, page.hasMore, page.nextOffset]).toEqual([2, true, 2])
  expect(names({ query: 'letter', limit: 2, offset: 2 })).toEqual(['Đức finds the letter'])
  const [first] = find({}, 2)
  const last = find({})[0]!
  // Before chapter 2 only the event of chapter 1 can be read, and Wen still counts as aware of it.
  // The other reference is returned as not visible instead of raising an error.
  expect(readEvents(connection, projectId, placeOfNumber(2), [last.eventRef, first!.eventRef])).toMatchObject(
    {
      events: [{ links: [{ assetName: 'Lin' }], awareCharacters: [{ name: 'Wen' }] }],
      notVisible: [last.eventRef],
    },
  )
  // An event goes out of sight together with the chapter that tells it.
  story.deleteChapter(chapters[0]!)
  expect(names({ query: 'đức' })).toEqual([])
})
