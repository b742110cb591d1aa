import { beforeEach, expect, test } from 'vitest'
import { listChapterRecovery, restoreChapterRecovery } from '../../novel/index.ts'
import { runInTransaction } from '../../runtime/index.ts'
import { deleteAsset, updateAsset } from '../assets/index.ts'
import {
  applyAuthorAssetStateEdits,
  listChapterStateDeltaRows,
  readCurrentAssetStates,
  readRelationsAtOrder,
  recordRelationChange,
  retractStateDelta,
  reviseRelationByRef,
} from '../ledger/index.ts'
import { listKnowledge, updateKnowledge } from '../ledger/knowledge.ts'
import { createPlotline, proposePlotline } from '../plotlines/index.ts'
import { attachProposalToPlotline } from '../plotlines/proposals.ts'
import { endOfNumber, StoryOnPaper } from '../story-on-paper.ts'
import {
  applyChapterStorySync,
  type ChapterStoryPreparation,
  chapterStoryChangeset,
  ChapterStorySyncError,
  prepareChapterStorySync,
  resolveChapterStorySync,
} from './index.ts'

let story: StoryOnPaper
let chapters: string[]
let line: string

beforeEach(() => {
  story = new StoryOnPaper()
  chapters = [story.chapter(), story.chapter(), story.chapter()]
  for (const name of ['Lin', 'Wen']) story.asset(name)
  story.asset('Quay', 'location')
  line = createPlotline(story.connection, { projectId: story.projectId, name: 'The letter' }, story.env).id
})

const EMPTY = { events: [], states: [], knowledge: [], awareness: [], plotlines: [] }
type Given = Partial<Record<keyof typeof EMPTY, object[]>> & { appearingAssetRefs?: string[] | null }

const prepared = (chapter: number) =>
  prepareChapterStorySync(story.connection, story.projectId, chapters[chapter]!)

function resolve(chapter: number, given: Given) {
  const settled = { projectId: story.projectId, chapter: prepared(chapter) }
  const changeset = chapterStoryChangeset.parse({ ...EMPTY, ...given })
  const settlement = resolveChapterStorySync(
    story.connection,
    settled,
    changeset,
    (_kind, _id, name) => `<${name}>`,
    story.env,
  )
  return { settled, settlement }
}

function settle(chapter: number, given: Given) {
  const { settled, settlement } = resolve(chapter, given)
  return applyChapterStorySync(story.connection, settled, settlement, story.env)
}

function refusal(chapter: number, given: Given): string {
  try {
    resolve(chapter, given)
  } catch (error) {
    if (error instanceof ChapterStorySyncError) return `${error.code} ${error.message}`
    throw error
  }
  return ''
}

const letterFound = {
  disposition: 'create',
  tempRef: 'found',
  name: 'The letter is found',
  summary: 'Lin finds it on the quay.',
  links: [
    { assetId: 'Lin', role: 'involved' },
    { assetId: 'Wen', role: 'aware', description: 'from the window' },
  ],
}

/** A first chapter with a record of every kind that a first chapter can have. */
const firstChapter = () => ({
  events: [letterFound],
  states: [{ disposition: 'create', assetRef: 'Lin', facet: 'Place', action: 'set', value: 'quay' }],
  knowledge: [
    { disposition: 'create', characterRef: 'Lin', newClaim: 'Father is alive.', stance: 'suspects' },
  ],
  plotlines: [
    {
      disposition: 'create',
      plotlineRef: line,
      meaning: 'A trace.',
      eventTempRefs: ['found'],
      opensPromises: [{ description: 'Who wrote it?', dueChapterOrder: 3 }],
    },
  ],
  appearingAssetRefs: ['Lin', 'Quay'],
})

/** All records of a chapter, each with the same answer. */
function answerAll(chapter: ChapterStoryPreparation, disposition: string) {
  const keys = (records: object[], names: string[]) =>
    records.map((record) => ({
      disposition,
      ...Object.fromEntries(names.map((name) => [name, (record as Record<string, unknown>)[name]])),
    }))
  return {
    events: keys(chapter.events, ['eventRef']),
    states: keys(chapter.states, ['assetRef', 'facet']),
    knowledge: keys(chapter.knowledge, ['characterRef', 'claimRef']),
    awareness: keys(chapter.awareness, ['characterRef', 'eventRef']),
    plotlines: keys(chapter.plotlines, ['plotlineRef']),
  }
}

test('an event that was somebody for a while is taken back with what they believed', () => {
  settle(0, firstChapter())
  const id = prepared(0).events[0]!.eventRef
  updateAsset(story.connection, { id, type: 'character' }, story.env)
  const believes = { disposition: 'create', characterRef: id, newClaim: 'Lin lies.', stance: 'believes' }
  settle(0, {
    ...answerAll(prepared(0), 'keep'),
    knowledge: [...answerAll(prepared(0), 'keep').knowledge, believes],
  })
  updateAsset(story.connection, { id, type: 'event' }, story.env)
  settle(0, answerAll(prepared(0), 'retract'))
  expect(prepared(0)).toMatchObject(EMPTY)
})

test('a chapter is settled in all groups, and settling it again as it is changes nothing', () => {
  const receipt = settle(0, firstChapter())
  expect(receipt).toMatchObject({
    changes: {
      events: { created: 1 },
      states: { created: 1 },
      knowledge: { created: 1 },
      plotlines: { created: 1 },
    },
    mentions: { declared: 2 },
    warnings: [],
  })
  const first = prepared(0)
  const [event] = first.events
  expect(event).toMatchObject({
    name: 'The letter is found',
    importance: 3,
    links: [
      { assetId: 'Lin', role: 'involved' },
      { assetId: 'Wen', role: 'aware', description: 'from the window' },
    ],
  })
  expect(first.awareness).toEqual([])
  expect(first.plotlines[0]!.eventRefs).toEqual([event!.eventRef])

  const sent = story.connection.prepare('SELECT count(*) FROM sync_operations').pluck()
  const rows = story.connection.prepare('SELECT sum(version) FROM assets').pluck()
  const before = rows.get()
  expect(settle(0, answerAll(first, 'keep')).changes.events).toEqual({
    created: 0,
    revised: 0,
    kept: 1,
    retracted: 0,
  })
  expect(rows.get()).toBe(before)
  expect(sent.get()).toBeGreaterThan(0)
  expect(prepared(0)).toEqual(first)

  const later = prepared(1)
  expect(later.openPromises).toMatchObject([{ description: 'Who wrote it?', plantedChapterOrder: 1 }])
  const { promiseRef } = later.openPromises[0]!
  const told = [{ disposition: 'create', characterRef: 'Lin', eventRef: event!.eventRef, awareness: 'aware' }]
  const paying = {
    disposition: 'create',
    plotlineRef: line,
    meaning: 'He wrote it.',
    paysOffPromiseRefs: [promiseRef],
  }
  settle(2, { awareness: told, plotlines: [{ ...paying, lifecycleAction: 'resolve' }] })
  expect(prepared(1).openPromises).toMatchObject([{ paidByChapterOrder: 3 }])
  expect(refusal(1, { plotlines: [paying] })).toMatch(/^promise_already_paid .*第 3 章/)
  const isPaid = () => prepared(0).plotlines[0]!.opensPromises[0]!.paid
  expect(isPaid()).toBe(true)
  story.deleteChapter(chapters[2]!)
  expect(isPaid()).toBe(false)
})

test('a chapter can keep the latest promise of a book that owes many', () => {
  const opensPromises = ['Who?', 'Why?', 'Where?', 'When?', 'How?'].map((description) => ({ description }))
  for (const [index, name] of ['Lamp', 'Ring', 'Door', 'Last'].entries()) {
    const plotlineRef = createPlotline(story.connection, { projectId: story.projectId, name }).id
    chapters[index] ??= story.chapter()
    settle(index, { plotlines: [{ disposition: 'create', plotlineRef, meaning: 'Asked.', opensPromises }] })
  }
  chapters.push(story.chapter())
  expect(prepared(4).openPromises.at(-1)).toMatchObject({ plotlineName: 'Last', description: 'How?' })
})

test('a revision keeps what it leaves out, and one that retracts takes along what hangs on it', () => {
  settle(0, firstChapter())
  const { events, states, knowledge } = prepared(0)
  const { eventRef } = events[0]!
  settle(0, {
    events: [
      {
        disposition: 'revise',
        eventRef,
        storyTimeText: 'at dawn',
        links: [{ assetId: 'Quay', role: 'involved' }],
      },
    ],
    states: [{ disposition: 'revise', assetRef: 'Lin', facet: 'ｐｌａｃｅ', action: 'clear' }],
    knowledge: [
      { disposition: 'revise', characterRef: 'Lin', claimRef: knowledge[0]!.claimRef, stance: 'believes' },
    ],
    plotlines: [{ disposition: 'revise', plotlineRef: line, newCurrentState: 'Open.' }],
  })
  const revised = prepared(0)
  expect(revised.events[0]).toMatchObject({
    summary: 'Lin finds it on the quay.',
    storyTimeText: 'at dawn',
    links: [{ assetId: 'Quay' }],
  })
  expect(revised.states).toMatchObject([{ facet: states[0]!.facet, action: 'clear', value: null }])
  expect(revised.plotlines).toMatchObject([
    { meaning: 'A trace.', newCurrentState: 'Open.', opensPromises: [{}] },
  ])

  settle(1, {
    states: [{ disposition: 'create', assetRef: eventRef, facet: 'Known to', action: 'set', value: 'all' }],
  })
  settle(1, {
    states: [{ disposition: 'keep', assetRef: eventRef, facet: 'Known to' }],
    awareness: [{ disposition: 'create', characterRef: 'Lin', eventRef, awareness: 'aware' }],
  })
  const gone = resolve(0, { ...answerAll(revised, 'keep'), events: [{ disposition: 'retract', eventRef }] })
  expect(gone.settlement.needsAuthor).toBe(true)
  const { warnings } = applyChapterStorySync(story.connection, gone.settled, gone.settlement, story.env)
  expect(warnings).toEqual([
    {
      kind: 'retracted_event_dependents',
      name: 'The letter is found',
      chapters: [{ orderIndex: 2, records: 1 }],
    },
  ])
  expect(prepared(0)).toMatchObject({ events: [], plotlines: [{ eventRefs: [] }], danglingReferences: [] })
  expect(prepared(1)).toMatchObject({ states: [], awareness: [], danglingReferences: [] })
})

test('what hangs on an event goes with it in the same settlement, and nothing can be said of it any more', () => {
  settle(0, { events: [letterFound] })
  const { eventRef } = prepared(0).events[0]!
  const state = { assetRef: eventRef, facet: 'Known to' }
  settle(0, {
    events: [{ disposition: 'keep', eventRef }],
    states: [{ disposition: 'create', ...state, action: 'set', value: 'all' }],
  })
  const events = [{ disposition: 'retract', eventRef }]
  expect(refusal(0, { events, states: [{ disposition: 'revise', ...state, value: 'none' }] })).toMatch(
    /^unknown_state_asset_ref/,
  )
  expect(
    refusal(0, {
      events,
      plotlines: [{ disposition: 'create', plotlineRef: line, meaning: 'x', eventRefs: [eventRef] }],
    }),
  ).toMatch(/^unknown_plotline_event_ref .*<The letter is found>/)
  expect(settle(0, { events }).changes).toMatchObject({ events: { retracted: 1 }, states: { retracted: 1 } })
})

test('an effect that names an event which the author has deleted is mended by any revision', () => {
  settle(0, firstChapter())
  deleteAsset(story.connection, prepared(0).events[0]!.eventRef, story.env)
  const chapter = prepared(0)
  expect(chapter).toMatchObject({ plotlines: [{ citesMissingEvents: true }], danglingReferences: [{}] })
  settle(0, { ...answerAll(chapter, 'keep'), plotlines: [{ disposition: 'revise', plotlineRef: line }] })
  expect(prepared(0).danglingReferences).toEqual([])
})

test('the author is asked about what they have set right by hand, and not about the rest', () => {
  const { projectId, connection, env } = story
  settle(0, firstChapter())
  const keep = () => answerAll(prepared(0), 'keep')
  const revise = { disposition: 'revise', assetRef: 'Lin', facet: 'Place', value: 'ship' }
  expect(resolve(0, { ...keep(), states: [revise] }).settlement.needsAuthor).toBe(false)
  const edit = { facet: 'Place', value: 'pier', verb: 'revise' as const }
  applyAuthorAssetStateEdits(connection, { projectId, assetId: 'Lin', entries: [edit] }, env)
  expect(prepared(0)).toMatchObject({ states: [{ value: 'pier', changedByAuthor: true }], knowledge: [{}] })
  expect(prepared(0).knowledge[0]).not.toHaveProperty('changedByAuthor')
  expect(resolve(0, keep()).settlement.needsAuthor).toBe(false)
  // A settlement that leaves the correction alone doesn't make it its own.
  settle(0, keep())
  expect(prepared(0).knowledge[0]).not.toHaveProperty('changedByAuthor')
  expect(resolve(0, { ...keep(), states: [revise] }).settlement.needsAuthor).toBe(true)

  const [state] = listChapterStateDeltaRows(connection, projectId, chapters[0]!)
  retractStateDelta(connection, projectId, state!.id, env)
  expect(prepared(0)).toMatchObject({
    states: [],
    removedByAuthor: [{ section: 'states', key: ['Lin', 'Place'], was: 'Lin · Place' }],
  })
  settle(0, keep())
  const again = { disposition: 'create', assetRef: 'Lin', facet: 'Place', action: 'set', value: 'quay' }
  expect(resolve(0, { ...keep(), states: [again] }).settlement.needsAuthor).toBe(true)
  expect(resolve(0, { ...keep(), states: [{ ...again, facet: 'Wound' }] }).settlement.needsAuthor).toBe(false)
  const dropped = { disposition: 'revise', plotlineRef: line, opensPromises: [] }
  expect(resolve(0, { ...keep(), plotlines: [dropped] }).settlement.needsAuthor).toBe(true)
  // What the author has allowed belongs to the settlement again.
  settle(0, { ...keep(), states: [again] })
  expect(prepared(0).removedByAuthor).toEqual([])
  expect(resolve(0, { ...keep(), states: [revise] }).settlement.needsAuthor).toBe(false)
})

test.each([undefined, 1])(
  'what the author has made of a part in an event is not settled over unasked',
  (later) => {
    const { connection, projectId, env } = story
    settle(0, { events: [letterFound] })
    const [part] = readRelationsAtOrder(connection, projectId, endOfNumber(1))
    const { relationRef, sourceAssetId, targetAssetId } = part!
    const relation = { relationRef, sourceAssetId, targetAssetId, relationType: 'regrets it' }
    if (later === undefined) reviseRelationByRef(connection, projectId, relationRef, relation, env)
    else
      recordRelationChange(
        connection,
        projectId,
        { action: 'set', ...relation, sourceChapterId: chapters[later] },
        env,
      )
    const links = [{ assetId: 'Quay', role: 'involved' }]
    const again = { events: [{ disposition: 'revise', eventRef: sourceAssetId, links }] }
    expect(resolve(0, again).settlement.needsAuthor).toBe(true)
  },
)

test('an event that the author has set right stays theirs when its chapter comes back from the trash', () => {
  const { connection, env } = story
  settle(0, { events: [letterFound] })
  updateAsset(connection, { id: prepared(0).events[0]!.eventRef, name: 'The letter is stolen' }, env)
  settle(0, answerAll(prepared(0), 'keep'))
  expect(prepared(0).events).toMatchObject([{ changedByAuthor: true }])
  story.deleteChapter(chapters[0]!)
  const { chapterId } = restoreChapterRecovery(connection, listChapterRecovery(connection)[0]!.id)
  chapters[0] = chapterId
  expect(prepared(0).events).toMatchObject([{ name: 'The letter is stolen', changedByAuthor: true }])
})

test('what an author has decided on a plotline stays theirs when an event goes of which it speaks', () => {
  const { connection, projectId, env } = story
  settle(0, firstChapter())
  const proposal = { projectId, sourceChapterId: chapters[0]!, suggestedName: 'x', entrySummary: 'Betrayal.' }
  const { proposalId } = proposePlotline(connection, proposal, env)
  attachProposalToPlotline(connection, proposalId, line, env)
  const told = prepared(0)
  const events = [{ disposition: 'retract', eventRef: told.events[0]!.eventRef }]
  settle(0, { ...answerAll(told, 'keep'), events })
  expect(prepared(0).plotlines).toMatchObject([{ eventRefs: [], changedByAuthor: true }])
})

test('a claim that the author has reworded stays one, and another wording of it is found again', () => {
  settle(0, firstChapter())
  const [known] = listKnowledge(story.connection, { assetId: 'Lin' })
  updateKnowledge(story.connection, { id: known!.id, fact: 'FATHER is alive!' }, story.env)
  settle(1, {
    knowledge: [{ disposition: 'create', characterRef: 'Wen', claimRef: known!.claimRef, stance: 'rejects' }],
  })
  const claims = story.connection
    .prepare('SELECT claim_text FROM story_claims WHERE deleted_at IS NULL')
    .pluck()
  expect(claims.all()).toEqual(['FATHER is alive!'])
  const same = { disposition: 'create', characterRef: 'Wen', newClaim: 'father is ALIVE', stance: 'believes' }
  expect(settle(2, { knowledge: [same] }).warnings).toEqual([
    { kind: 'reused_claim', requestedText: 'father is ALIVE', claimText: 'FATHER is alive!' },
  ])
})

test('a settlement whose last step fails leaves nothing behind, nor anything to send', () => {
  const dump = () =>
    ['assets', 'story_claims', 'plotline_effects', 'asset_state_deltas', 'sync_operations', 'activity_logs']
      .map((table) => story.connection.prepare(`SELECT count(*) FROM ${table}`).pluck().get())
      .join()
  const before = dump()
  const { settled, settlement } = resolve(0, firstChapter())
  story.connection.exec(
    `CREATE TEMP TRIGGER fails BEFORE UPDATE OF continuity_synced ON chapters BEGIN SELECT raise(ABORT, 'no'); END`,
  )
  expect(() =>
    runInTransaction(story.connection, () =>
      applyChapterStorySync(story.connection, settled, settlement, story.env),
    ),
  ).toThrow('no')
  expect(dump()).toBe(before)
})

test('a chapter that has lost its text only takes back', () => {
  settle(0, { events: [letterFound] })
  story.write(chapters[0]!, ' \n')
  const chapter = prepared(0)
  expect(refusal(0, answerAll(chapter, 'keep'))).toMatch(/^chapter_body_required/)
  expect(settle(0, answerAll(chapter, 'retract')).changes.events.retracted).toBe(1)
})

test('a state whose name is longer than a new one may be can be kept, and taken back', () => {
  const { connection, projectId } = story
  settle(0, {
    states: [{ disposition: 'create', assetRef: 'Lin', facet: 'Place', action: 'set', value: 'quay' }],
  })
  const facet = 'How far the tide has come up the stairs of the old lighthouse'
  for (const table of ['asset_state_deltas', 'asset_state_current'])
    connection.prepare(`UPDATE ${table} SET facet = ?`).run(facet)
  settle(0, answerAll(prepared(0), 'keep'))
  expect(readCurrentAssetStates(connection, projectId)).toMatchObject([{ facet }])
  settle(0, answerAll(prepared(0), 'retract'))
  expect(readCurrentAssetStates(connection, projectId)).toEqual([])
})

test('what does not fit is refused, and the message says what it was about', () => {
  settle(1, firstChapter())
  const { events, knowledge } = prepared(1)
  const { eventRef } = events[0]!
  const { claimRef } = knowledge[0]!
  updateAsset(story.connection, { id: 'Wen', name: 'Old Wen' }, story.env)
  story.asset('Ghost')
  story.connection.prepare("UPDATE assets SET deleted_at = 1 WHERE id = 'Ghost'").run()
  const event = (links: object[]) => ({ events: [{ ...letterFound, links }] })
  const knows = { disposition: 'create', characterRef: 'Wen' }
  const effect = { disposition: 'create', plotlineRef: line, meaning: 'x' }
  const cases: [number, Given, string][] = [
    [1, {}, 'missing_event_dispositions .*<The letter is found>'],
    [0, { events: [{ disposition: 'keep', eventRef }] }, 'cross_chapter_event_ref .*第 2 章'],
    [0, event([{ assetId: 'Wen', role: 'aware' }]), 'event_link_required'],
    [0, event([{ assetId: 'Ghost', role: 'involved' }]), 'invalid_event_link .*<Ghost>'],
    [0, event([{ assetId: eventRef, role: 'involved' }]), 'invalid_event_link .*另一个事件'],
    [
      0,
      event([
        { assetId: 'Lin', role: 'involved' },
        { assetId: 'Quay', role: 'aware' },
      ]),
      'invalid_event_link .*地点',
    ],
    [0, { events: [letterFound, letterFound] }, 'duplicate_event_temp_ref'],
    [
      0,
      { states: [{ disposition: 'create', assetRef: 'Lin', facet: 'Wound', action: 'clear' }] },
      'invalid_state_fields',
    ],
    [
      0,
      { states: [{ disposition: 'create', assetRef: 'Ghost', facet: 'x', action: 'set', value: 'y' }] },
      'unknown_state_asset_ref .*<Ghost>',
    ],
    [
      0,
      { states: [{ disposition: 'keep', assetRef: 'Lin', facet: 'Place' }] },
      'cross_chapter_state_record .*第 2 章',
    ],
    [0, { knowledge: [{ ...knows, stance: 'believes' }] }, 'invalid_knowledge_fields'],
    [0, { knowledge: [{ ...knows, stance: 'believes', newClaim: '…' }] }, 'invalid_knowledge_fields'],
    [
      0,
      { knowledge: [{ ...knows, characterRef: 'Quay', stance: 'believes', claimRef }] },
      'unknown_knowledge_character_ref .*<Quay>',
    ],
    [
      0,
      {
        knowledge: [
          { ...knows, stance: 'believes', newClaim: 'One.' },
          { ...knows, stance: 'rejects', newClaim: 'one' },
        ],
      },
      'duplicate_knowledge_disposition',
    ],
    [0, { awareness: [{ ...knows, eventRef, awareness: 'aware' }] }, 'awareness_before_event .*第 2 章'],
    [
      1,
      { ...answerAll(prepared(1), 'keep'), awareness: [{ ...knows, eventRef, awareness: 'aware' }] },
      'awareness_belongs_to_event_links',
    ],
    [0, { plotlines: [{ ...effect, plotlineRef: 'none' }] }, 'unknown_plotline_ref'],
    [0, { plotlines: [{ ...effect, eventRefs: [eventRef] }] }, 'plotline_event_not_yet_visible'],
    [0, { plotlines: [{ ...effect, eventTempRefs: ['nothing'] }] }, 'unknown_event_temp_ref'],
    [0, { plotlines: [{ disposition: 'keep', plotlineRef: line }] }, 'cross_chapter_plotline_record'],
  ]
  for (const [chapter, given, expected] of cases)
    expect(refusal(chapter, given)).toMatch(new RegExp(`^${expected}`))
  expect(readCurrentAssetStates(story.connection, story.projectId)).toHaveLength(1)
})
