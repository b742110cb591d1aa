/*
 * Runs the scene tools through a scripted conversation against a project of four chapters, and
 * tests `fitScene` by itself. Before each test three chapters get text and the first alone is
 * settled, which leaves the second and third behind the record and the fourth empty. Many expected
 * values follow from that setup: the writing frontier, the chapters under `recordBehind` and what
 * Mei and Wren know. Tests that need more settle another chapter or add text themselves.
 */
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { mentionObject } from '../../assistant/calls/index.ts'
import {
  connectNovelPorts,
  createChapter,
  createProject,
  requireChapterDocumentService,
} from '../../novel/index.ts'
import {
  applyChapterStorySync,
  chapterStoryChangeset,
  createAsset,
  createPlotline,
  type EntrySceneState,
  prepareChapterStorySync,
  resolveChapterStorySync,
} from '../../story/index.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'
import { fitScene } from './budget.ts'

let talk: ScriptedConversation
let projectId: string
let chapterIds: string[]
/**
 * Database ids by name, for settlements. Tool calls take the handles in `people` and `chapters`
 * instead.
 */
const ids: Record<string, string> = {}
/** By which the model knows them. */
let chapters: string[]
const people: Record<string, string> = {}

// The order matters: the chapters and assets must exist before text is written and handles are
// made, and the text must be stored before the first chapter is settled.
beforeEach(async () => {
  talk = await ScriptedConversation.start(async (database) => {
    await database.writeTransaction((db) => {
      projectId = createProject(db, { title: 'Tides' }).id
      chapterIds = ['Rain', 'Harbour', 'Fire', 'Ash'].map(
        (title) => createChapter(db, { projectId, title }).id,
      )
      for (const name of ['Mei', 'Wren'])
        ids[name] = createAsset(db, { projectId, type: 'character', name }).id
      ids.line = createPlotline(db, { projectId, name: 'The letter' }).id
    })
    return { scopeType: 'project', projectId }
  })
  const write = { mode: 'append', text: 'Mei found a letter.\nWren saw it.', writer: 'author' } as const
  // The fourth chapter stays without text, so the frontier is the third.
  for (const id of chapterIds.slice(0, 3)) await requireChapterDocumentService().applyProseEdit(id, write)
  await talk.database.writeTransaction((db) => {
    const scope = { sessionId: talk.sessionId, scopeType: 'project', projectId } as const
    // Handles belong to a session, so they are made with the session of this conversation.
    chapters = chapterIds.map((id) => mentionObject(db, scope, 'chapter', id))
    for (const name of ['Mei', 'Wren']) people[name] = mentionObject(db, scope, 'asset', ids[name]!)
  })
  for (const id of chapterIds.slice(0, 3)) await requireChapterDocumentService().storeLiveBody(id)
  // Mei takes part in the event and Wren is aware of it. The difference is on purpose, as several
  // tests check that the one doesn't imply the other. The promise is due in chapter 4, the one
  // most tests look at.
  await settle(0, {
    events: [
      {
        disposition: 'create',
        tempRef: 'found',
        name: 'The letter is found',
        summary: 'Mei finds it.',
        links: [
          { assetId: ids.Mei, role: 'involved' },
          { assetId: ids.Wren, role: 'aware' },
        ],
      },
    ],
    knowledge: [
      { disposition: 'create', characterRef: ids.Mei, newClaim: 'Wren wrote it.', stance: 'suspects' },
    ],
    plotlines: [
      {
        disposition: 'create',
        plotlineRef: ids.line,
        meaning: 'A trace.',
        eventTempRefs: ['found'],
        opensPromises: [{ description: 'Who wrote it?', dueChapterOrder: 4 }],
      },
    ],
    appearingAssetRefs: [ids.Mei, ids.Wren],
  })
})
afterEach(() => talk.end())

/**
 * Settles a chapter, by index from 0, with only the parts a test cares about; the rest is filled
 * with empty lists before parsing.
 */
const settle = (chapter: number, given: object) =>
  talk.database.writeTransaction((db) => {
    // Preparing, resolving and applying happen in one transaction.
    const settled = { projectId, chapter: prepareChapterStorySync(db, projectId, chapterIds[chapter]!) }
    const empty = { events: [], states: [], knowledge: [], awareness: [], plotlines: [] }
    const changeset = chapterStoryChangeset.parse({ ...empty, ...given })
    return applyChapterStorySync(
      db,
      settled,
      resolveChapterStorySync(db, settled, changeset, (_kind, _id, name) => name),
    )
  })

/**
 * `look`, `find` and `knows` only build tool calls; nothing runs until `talk.call` gets them.
 */
const look = (index: number, more = {}) => ({
  name: 'read_scene_state',
  args: { chapter: chapters[index], ...more },
})
const find = (args: object) => ({ name: 'find_story_events', args })
/**
 * Asks about Mei before the fourth chapter unless a test overrides it.
 */
const knows = (args: object) => ({
  name: 'list_character_knowledge',
  args: { characterAssetId: people.Mei, targetChapterId: chapters[3], ...args },
})

test('who asks what somebody knows, or what has happened, hears of chapters that the record lacks', async () => {
  const answers = await talk.call([knows({}), find({}), knows({ targetChapterId: chapters[0] })])
  // These two have text but no settlement. The fourth is not among them, as it is not before the
  // anchor, and before the first chapter the field is missing altogether.
  const behind = [2, 3].map((chapter) => ({ chapter, why: 'not recorded' }))
  expect(answers.map(({ recordBehind }) => recordBehind)).toEqual([behind, behind, undefined])
})

test('before the fourth chapter the model hears who knows of the letter and what is due, before the first nothing', async () => {
  const everybody = { additionalAssets: [people.Mei, people.Wren] }
  const [early] = await talk.call([look(3, everybody)])
  // The previous chapter is far shorter than the ending may be, so all of it is shown from offset
  // 0. The hint to read its ending would repeat that and is left out.
  expect(early).toMatchObject({ previousEnding: { content: 'Mei found a letter.\nWren saw it.' } })
  expect(early).not.toHaveProperty('proseReadHints')
  // Of a longer chapter the ending alone is not enough.
  const night = { mode: 'append', text: 'It burned all night.\n'.repeat(100), writer: 'author' } as const
  // A hundred lines of 21 characters make 2100, more than the 1500 of an ending. Now the ending
  // starts later than offset 0 and the hint comes back.
  await requireChapterDocumentService().applyProseEdit(chapterIds[2]!, night)
  const [fourth, first] = await talk.call([look(3, everybody), look(0, everybody)])
  // Wren has no claims and no events left out, so only Mei is under `characterKnowledge`; that
  // Wren knows is told with the event.
  expect(fourth).toMatchObject({
    target: { chapter: chapters[3], number: 4, title: 'Ash' },
    continuityAssets: [{ assetId: people.Mei, name: 'Mei' }, { name: 'Wren' }],
    characterKnowledge: [{ name: 'Mei', claims: [{ claimText: 'Wren wrote it.', stance: 'suspects' }] }],
    duePromises: [{ description: 'Who wrote it?', reason: 'due_this_chapter', plotline: 'The letter' }],
    eventHints: [
      {
        name: 'The letter is found',
        chapter: 1,
        relevance: 'About this scene: Mei (took part), Wren (knows)',
      },
    ],
    proseReadHints: [{ kind: 'chapter_ending', bodyRead: { kind: 'chapter', name: 'Fire', offset: 0 } }],
    // Not from the middle of a sentence on.
    previousEnding: { content: expect.stringMatching(/^It burned all night\./) },
  })
  // No database id may reach the model.
  expect(JSON.stringify(fourth)).not.toContain(ids.Mei)
  // Before the first chapter nothing has happened, and empty sections are absent instead of being
  // shown as empty lists.
  for (const section of ['characterKnowledge', 'eventHints', 'duePromises', 'proseReadHints'])
    expect(first).not.toHaveProperty(section)
  const [passage] = fourth!.proseReadHints as { bodyRead: object }[]
  // The hint's `bodyRead` must work unchanged as the arguments of `read_document`.
  const [text] = await talk.call([{ name: 'read_document', args: passage!.bodyRead }])
  expect(text).toMatchObject({ content: expect.stringMatching(/^Mei found a letter\.\nWren saw it\./) })
})

test('where to read on is also told of a chapter whose text comes from the cloud only now', async () => {
  // The fourth chapter loses its local text and a fifth is put after it, so the chapter before the
  // target is the one whose text is missing.
  const [ash = ''] = chapterIds.slice(3)
  await talk.database.writeTransaction((db) => {
    db.prepare(
      'UPDATE chapters SET yjs_state = NULL, content = NULL, plain_text = NULL, text_hash = NULL WHERE id = ?',
    ).run(ash)
    const { id } = createChapter(db, { projectId, title: 'Snow' })
    const scope = { sessionId: talk.sessionId, scopeType: 'project', projectId } as const
    chapters.push(mentionObject(db, scope, 'chapter', id))
  })
  // Stands in for the cloud: it writes the text when the tool asks for it and reports success.
  const pullChapterTexts = async () => {
    // Disconnecting first keeps the edit below from asking for the text again. `disconnect` is
    // declared further down, which works because this runs only after that line.
    disconnect()
    const night = { mode: 'append', text: 'It burned all night.\n'.repeat(100) } as const
    await requireChapterDocumentService().applyProseEdit(ash, night)
    await requireChapterDocumentService().storeLiveBody(ash)
    return true
  }
  const disconnect = connectNovelPorts({ pullChapterTexts })
  // Also disconnects when the tool never asked for the text.
  onTestFinished(disconnect)
  const [state] = await talk.call([look(4)])
  // The hint can only be there if the state was worked out after the text had arrived.
  expect(state).toMatchObject({ proseReadHints: [{ kind: 'chapter_ending', bodyRead: { name: 'Ash' } }] })
})

test('what a character thinks and knows is listed with handles that a settlement takes, page by page', async () => {
  // Only the claim is listed for Mei. She took part in finding the letter, but her awareness of it
  // is not recorded.
  const [all, page] = await talk.call([knows({}), knows({ limit: 1 })])
  expect(all).toMatchObject({
    character: 'Mei',
    beforeChapter: 4,
    total: 1,
    items: [{ claimRef: expect.stringMatching(/^d\w+$/), claimText: 'Wren wrote it.', chapter: 1 }],
    nextCursor: null,
  })
  // A full last page has no cursor: the page ends at 1 and there is one item.
  expect(page).toMatchObject({ nextCursor: null })
  // Who took part in an event need not know of it.
  const wren = { characterAssetId: people.Wren }
  // The second query needs both words in one text, and "king" is not in the event's name. The
  // third asks about the time before the event.
  const [known, none, earlier] = await talk.call([
    knows(wren),
    knows({ ...wren, query: 'letter king' }),
    knows({ ...wren, targetChapterId: chapters[0] }),
  ])
  expect(known).toMatchObject({ items: [{ event: 'The letter is found', awareness: 'aware' }] })
  expect([none!.total, earlier!.total]).toEqual([0, 0])

  // Who of all knows of the letter takes one question.
  const [everybody] = await talk.call([knows({ characterAssetId: null, query: 'letter' })])
  // Mei's claim doesn't contain the word, so Wren's awareness is the only match, and the item
  // carries a name because no character was given.
  expect(everybody).toMatchObject({ items: [{ character: 'Wren', event: 'The letter is found' }] })

  // Gives Mei a second item, so that a limit of 1 makes two pages.
  await settle(1, {
    awareness: [
      {
        disposition: 'create',
        characterRef: ids.Mei,
        eventRef: talk.database.read((db) =>
          db.prepare("SELECT id FROM assets WHERE type = 'event'").pluck().get(),
        ),
        awareness: 'aware',
      },
    ],
  })
  // Claims come before events, so the first page holds the claim and its cursor leads to the
  // event.
  const [first] = await talk.call([knows({ limit: 1 })])
  const cursor = first!.nextCursor
  // The same cursor is used twice: with its own question it gives the next page, with an added
  // query it is refused.
  const [second, other] = await talk.call([knows({ limit: 1, cursor }), knows({ query: 'letter', cursor })])
  expect(second).toMatchObject({ items: [{ event: 'The letter is found' }], nextCursor: null })
  expect(other).toMatchObject({ code: 'INVALID_CURSOR' })
})

test('without a chapter, events are found up to the last written one, and can be read by what a search has shown', async () => {
  // The first call has no anchor, so it sees everything before chapter 4. The second is anchored
  // at the chapter in which the event happens, and that chapter is already too late.
  const [found, before] = await talk.call([find({ asset: people.Wren }), find({ asOfChapter: chapters[0] })])
  // Mei took part too, but only the roles of the asset that was asked for are given.
  expect(found).toMatchObject({
    beforeChapter: 4,
    events: [{ name: 'The letter is found', roles: ['aware'], chapter: { number: 1, title: 'Rain' } }],
  })
  expect(before).toMatchObject({ events: [], hasMore: false })
  // The handle that a search has shown must be accepted as a ref by the detailed read.
  const [{ eventRef }] = found!.events as [{ eventRef: string }]
  const [read, unseen] = await talk.call([
    find({ refs: [eventRef] }),
    find({ refs: [eventRef], asOfChapter: chapters[0] }),
  ])
  // Each list has exactly one entry, so Mei is not reported as aware and Wren not as involved.
  expect(read).toMatchObject({
    events: [
      { involved: [{ assetId: people.Mei, name: 'Mei' }], aware: [{ name: 'Wren', sinceChapter: 1 }] },
    ],
  })
  // A known ref is still bound to the anchor. It comes back under `notVisible` instead of causing
  // an error.
  expect(unseen).toMatchObject({ events: [], notVisible: [{ eventRef }] })
})

test('a scene that is too long gives up hints first, then who was only mentioned, and never those it is about', () => {
  // Holds only the fields that narrowing touches, hence the cast. Just a5 is there for a reason
  // other than the mention.
  const state = {
    inputSources: { previousChapterMentionRefs: [] },
    bonds: [],
    continuityAssets: Array.from({ length: 7 }, (_, index) => ({
      assetId: `a${index}`,
      sources: [index === 5 ? 'explicit' : 'previous_chapter_mention'],
    })),
    entryStates: [{ assetId: 'a6' }],
    characterKnowledge: [{ assetId: 'a0', eventAwareness: [{ eventRef: 'e0' }, { eventRef: 'e1' }] }],
    eventHints: [{ eventRef: 'e0' }, { eventRef: 'e1' }],
    proseReadHints: [{ kind: 'chapter_ending' }, { kind: 'mention_range' }],
  } as unknown as EntrySceneState
  // Counts entries in place of tokens, so each removal lowers the size by one: 2 + 2 + 7 = 11 at
  // the start.
  const sizeOf = ({ eventHints, proseReadHints, continuityAssets }: EntrySceneState) =>
    eventHints.length + proseReadHints.length + continuityAssets.length
  const fitted = (limit: number) => fitScene(state, sizeOf, limit)
  // A size equal to the limit still fits.
  expect(fitted(11)).toMatchObject({ state, budget: { narrowed: false, omitted: [] } })
  const shorter = fitted(10)
  expect(shorter.budget).toMatchObject({ omitted: ['eventHints'], estimatedTokens: 10 })
  // The last hint, e1, is gone, and the awareness of it must go too.
  expect(shorter.state.characterKnowledge[0]!.eventAwareness).toEqual([{ eventRef: 'e0' }])
  // A limit that cannot be met shows what stays in the end: two events, one reading hint, a6 and
  // a4 go, which leaves 6. The first four assets stay by position and a5 by its source.
  const shortest = fitted(1)
  expect(shortest.budget).toMatchObject({
    omitted: ['eventHints', 'proseReadHints', 'continuityAssets'],
    narrowedAssetRefs: ['a6', 'a4'],
    overBudget: true,
  })
  // The entry state belonged to a6 and leaves with it.
  expect(shortest.state).toMatchObject({ proseReadHints: [{ kind: 'chapter_ending' }], entryStates: [] })
})
