/*
 * Checks how states, relations, claims and event awareness are recorded against chapters, and how
 * they read back before a given chapter or now. The tests share one small novel, made anew for
 * each: three chapters, two characters, an item and a character that belongs to no novel. Records
 * go in through short helpers; then chapters are emptied, deleted, moved or restored, and the
 * reads have to follow. What holds depends on the place of a record's chapter and on whether that
 * chapter has text, so the order in which a test creates chapters and records is part of its
 * meaning.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  type AuthorStateEdit,
  MAX_AUTHOR_STATE_ROWS,
  MAX_LAYER_RELATIONS,
  MAX_SUPPORTING_QUOTE_CHARS,
} from '../../../shared/story/index.ts'
import {
  createOutlineNode,
  markChapterSynced,
  placeOfNumber,
  readDanglingLedgerForChapter,
  restoreChapterRecovery,
  updateChapter,
  updateOutlineNode,
} from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { endOfNumber, StoryOnPaper } from '../story-on-paper.ts'
import {
  applyAuthorAssetStateEdits,
  countEventAwareness,
  facetEverSet,
  findAwarenessRecord,
  getClaim,
  listChapterAwarenessRecords,
  listChapterClaimStances,
  listChapterStateDeltaRows,
  listCurrentRelationSummaries,
  listCurrentRelationSummariesForAsset,
  listEventLinkAwareness,
  readAssetStateProjection,
  readAssetStatesAtChapterEntry,
  readCharacterClaimsAtOrder,
  readCurrentAssetStates,
  readProjectFacetVocabulary,
  readVisibleClaimsAtOrder,
  rebuildRelationProjection,
  rebuildStateProjection,
  recordClaimStance,
  recordEventAwareness,
  recordRelationChange,
  recordStateDelta,
  retractRelationRef,
  retractStateDelta,
  reviseRelationByRef,
  reviseStateDelta,
  reviseStateDeltaByFacet,
  upsertClaim,
} from './index.ts'
import { createKnowledge, deleteKnowledge, listKnowledge, updateKnowledge } from './knowledge.ts'

let story: StoryOnPaper
let connection: Connection
let projectId: string
let chapters: [string, string, string]
// Ids such as 'Ada' are fixed, and some tests compare the whole outbox or count rows, so nothing
// may remain from the test before.
beforeEach(() => {
  story = new StoryOnPaper()
  ;({ connection, projectId } = story)
  chapters = [story.chapter(), story.chapter(), story.chapter()]
  // The name given here also serves as the asset's id, which is why the helpers can pass 'Ada' or
  // 'Lamp' where an id is asked for.
  for (const name of ['Ada', 'Bo']) story.asset(name)
  story.asset('Lamp', 'item')
  story.asset('Stranger', 'character', null)
})

/**
 * A null chapter means that the state held before the story begins: it is already there at the
 * entry to chapter 1.
 */
const setState = (facet: string, value: string, sourceChapterId: string | null, assetId = 'Ada') =>
  recordStateDelta(connection, projectId, { assetId, facet, action: 'set', value, sourceChapterId })
const endState = (facet: string, sourceChapterId: string | null) =>
  recordStateDelta(connection, projectId, { assetId: 'Ada', facet, action: 'clear', sourceChapterId })
/**
 * Returns the entries as they stand after the save, so a test can compare the outcome without
 * reading again.
 */
const edit = (...entries: AuthorStateEdit[]) =>
  applyAuthorAssetStateEdits(connection, { projectId, assetId: 'Ada', entries }).entries
/**
 * Without a `relationRef` each call starts a relation of its own, even between the same ends and
 * with the same type. `given` is spread last, so it can replace the ends as well as add a ref or a
 * chapter.
 */
const relate = (relationType = 'friend', given = {}) =>
  recordRelationChange(connection, projectId, {
    action: 'set',
    sourceAssetId: 'Ada',
    targetAssetId: 'Bo',
    relationType,
    ...given,
  })
/**
 * The claim is upserted first because a stance needs its id; a text that differs from a known
 * claim only in punctuation or case lands on that claim.
 */
const believe = (text: string, sourceChapterId: string | null = null, stance = 'believes' as const) =>
  recordClaimStance(connection, projectId, {
    characterAssetId: 'Ada',
    claimId: upsertClaim(connection, projectId, text).claim.id,
    stance,
    sourceChapterId,
  })

// Novel, asset, facet and chapter together identify a record. The second call therefore keeps id
// and creation time, and a call after the retraction revives the same row, which the outbox has to
// report as 'restore', not as a second 'create'.
test('recording the same thing from the same chapter again changes one record, and brings it back', () => {
  const first = setState('place', 'harbour', chapters[0])
  const again = setState('place', 'tower', chapters[0])
  expect(again).toMatchObject({ id: first.id, value: 'tower', createdAt: first.createdAt })
  retractStateDelta(connection, projectId, first.id)
  expect(readCurrentAssetStates(connection, projectId)).toEqual([])
  expect(setState('place', 'inn', chapters[0]).id).toBe(first.id)
  expect(story.outbox('asset_state_deltas')).toEqual(['create', 'update', 'delete', 'restore'])
})

// Each builder starts from a valid record and spoils it with `change`, so that a refusal can be
// put down to the one field that was altered.
test('a record may speak only of what belongs to the novel, and says why it was refused', () => {
  const state = (change: object) => () =>
    recordStateDelta(connection, projectId, {
      assetId: 'Ada',
      facet: 'place',
      action: 'set',
      value: 'inn',
      ...change,
    })
  const claimId = upsertClaim(connection, projectId, 'The king lives').claim.id
  const stance = (change: object) => () =>
    recordClaimStance(connection, projectId, {
      characterAssetId: 'Ada',
      claimId,
      stance: 'believes',
      ...change,
    })
  // This chapter is real, but it stands in another story, so its id must be refused here like an
  // unknown one.
  const other = new StoryOnPaper().chapter()
  // The long inputs lie one character past what is accepted: a claim may have 120 characters, so
  // 121 are tried. The 'clear' row fails because the builder's value 'inn' is still in it.
  const refusals: [() => unknown, string][] = [
    [state({ assetId: 'Stranger' }), 'State assets must belong to the project: Stranger'],
    [state({ facet: ' ' }), '状态名称不能为空。'],
    [state({ facet: 'x'.repeat(41) }), '状态名称过长'],
    [state({ action: 'end' }), 'Unknown state action: end'],
    [state({ value: ' ' }), 'set 必须提供 value'],
    [state({ action: 'clear' }), 'clear 不带 value'],
    [state({ sourceChapterId: other }), `Anchor chapter does not exist in the project: ${other}`],
    [stance({ characterAssetId: 'Lamp' }), 'Claim stances belong to characters in the project: Lamp'],
    [stance({ claimId: 'none' }), 'Claim does not exist in the project: none'],
    [stance({ stance: 'doubts' }), 'Unknown claim stance: doubts'],
    [() => upsertClaim(connection, projectId, 'x'.repeat(121)), '命题过长（上限 120 字）'],
    [() => upsertClaim(connection, projectId, '……'), '命题内容不能只有标点或空白。'],
    [() => relate('twin', { targetAssetId: 'Ada' }), 'Source and target assets must be different.'],
    [
      () => relate('friend', { targetAssetId: 'Stranger' }),
      'Relation assets must belong to the project: Stranger',
    ],
    [() => relate('friend', { relationRef: 'none' }), 'Unknown relation ref: none'],
    [
      () => relate('owner', { relationRef: relate().relationRef, targetAssetId: 'Lamp' }),
      'A relation ref cannot change endpoints',
    ],
    [
      () => recordRelationChange(connection, projectId, { action: 'clear', relationRef: 'none' }),
      'Unknown relation ref: none',
    ],
    [() => readAssetStatesAtChapterEntry(connection, projectId, ' '), '无法作为锚点'],
  ]
  // `toThrow` with a string looks for a part of the message, so shortened reasons are enough. The
  // second argument of `expect` names the row that failed.
  for (const [write, reason] of refusals) expect(write, reason).toThrow(reason)
})

// Stranger has no novel of its own, and the table of refusals shows it turned away. The row in
// `project_assets` alone makes it a member whose states may be recorded.
test('an asset that was linked into the novel may have a story there', () => {
  connection
    .prepare('INSERT INTO project_assets (project_id, asset_id, created_at, updated_at) VALUES (?, ?, 0, 0)')
    .run(projectId, 'Stranger')
  expect(setState('place', 'inn', null, 'Stranger').value).toBe('inn')
})

// Place is set before the story and cleared in chapter 2, so there is no value left to correct and
// 'tower' becomes a new record. It goes to chapter 3, the last one with text; the empty fourth
// chapter is passed over.
test('a state that has ended begins anew where the book is now', () => {
  setState('place', 'harbour', null)
  endState('place', chapters[1])
  story.chapter('')
  expect(edit({ facet: 'place', value: 'tower' })).toMatchObject([
    { facet: 'place', value: 'tower', sourceChapter: { id: chapters[2], orderIndex: 3 } },
  ])
  // Entry means before the chapter's own facts: 'tower' belongs to chapter 3 and does not show
  // there yet. `facetEverSet` still answers true, since it asks about the past and not about what
  // holds.
  const before = readAssetStatesAtChapterEntry(connection, projectId, chapters[2])
  expect([before, facetEverSet(connection, projectId, 'Ada', 'place')]).toEqual([[], true])
})

test('a correction changes the record that gave the value, not a later one that does not count yet', () => {
  // An empty chapter is only planned, and its facts wait until it has text. 'grave' is thus the
  // later record but not the current value, and both ways of correcting have to pass it by.
  const planned = story.chapter('')
  const shown = setState('place', 'harbour', chapters[0])
  setState('place', 'grave', planned)
  expect(edit({ facet: 'place', value: 'tower' })).toMatchObject([{ deltaRef: shown.id, value: 'tower' }])
  reviseStateDeltaByFacet(connection, projectId, 'Ada', 'place', { value: 'inn' })
  expect(readAssetStateProjection(connection, projectId, 'Ada').entries).toMatchObject([{ value: 'inn' }])
  // Once the chapter has text its fact counts, and being later in the book it takes over from the
  // corrected 'inn'.
  story.write(planned, 'She died.')
  expect(readAssetStateProjection(connection, projectId, 'Ada').entries).toMatchObject([{ value: 'grave' }])
})

// `told` holds two readings: the value at the entry to chapter 2, which comes from chapter 1
// alone, and the value after all three chapters. A correction may change only the first, a new
// record only the second, and ending a value that was already replaced changes neither.
test.each([
  ['a correction belongs to the record that the author saw', { value: 'harbour' }, ['harbour', 'tower']],
  ['what was ended has already given way', { value: '' }, ['harbur', 'tower']],
  ['a change of the story is the latest word', { value: 'inn', verb: 'record' }, ['harbur', 'inn']],
] as const)('a state that another window has recorded since is not written over: %s', (_, change, told) => {
  const seen = setState('place', 'harbur', chapters[0])
  setState('place', 'tower', chapters[1])
  // `deltaRef` says which record the author had on screen. By now chapter 2 has put 'tower' over
  // it, so the edit must not be applied to whatever is current.
  edit({ facet: 'place', deltaRef: seen.id, ...change })
  const asOf = (chapter: string) =>
    readAssetStatesAtChapterEntry(connection, projectId, chapter).map(({ value }) => value)
  // The new chapter is appended only to have an entry point behind chapter 3; being empty, it adds
  // no facts.
  expect([asOf(chapters[1]), asOf(story.chapter(''))]).toEqual(told.map((value) => [value]))
})

// The record that the author saw is gone with chapter 2, so there is nothing to correct in place.
// The value is recorded anew instead: the entry to chapter 3 still reads 'harbour' from chapter 1,
// while the current state is 'tower'.
test('a correction of a record that went with its chapter leaves the earlier one alone', () => {
  setState('place', 'harbour', chapters[0])
  const seen = setState('place', 'towr', chapters[1])
  story.deleteChapter(chapters[1])
  edit({ facet: 'place', value: 'tower', deltaRef: seen.id })
  expect(readAssetStatesAtChapterEntry(connection, projectId, chapters[2])).toMatchObject([
    { value: 'harbour' },
  ])
  expect(readCurrentAssetStates(connection, projectId)).toMatchObject([{ value: 'tower' }])
})

test('one save of the asset form takes each state once, ends what is emptied and leaves the rest alone', () => {
  setState('place', 'harbour', chapters[0])
  setState('wound', 'arm', chapters[0])
  // Names are trimmed before they are compared, so ' wound ' and 'wound' are one state and the
  // first row wins: it is ended and 'leg' is dropped. Emptying 'never', which was not set, records
  // nothing.
  const entries = edit(
    { facet: 'place', value: 'harbour', verb: 'record' },
    { facet: ' wound ', value: '' },
    { facet: 'wound', value: 'leg' },
    { facet: 'never', value: '' },
    { facet: 'mood', value: 'calm', verb: 'record', sourceChapterId: chapters[1] },
    { facet: 'eyes', value: 'grey' },
    ...Array.from({ length: MAX_AUTHOR_STATE_ROWS }, (_, index) => ({ facet: `f${index}`, value: 'x' })),
  )
  const named = entries.filter(({ facet }) => !/^f\d/.test(facet))
  // 'harbour' keeps chapter 1 although it came with the verb 'record', because a value that
  // already holds is not recorded again. 'eyes' has no chapter, as a first value given without one
  // counts from before the story.
  expect(named.map(({ facet, value, sourceChapter }) => [facet, value, sourceChapter?.orderIndex])).toEqual([
    ['eyes', 'grey', undefined],
    ['mood', 'calm', 2],
    ['place', 'harbour', 1],
  ])
  // The limit counts the rows as given, before doubles and empty ones fall away. The six named
  // rows use up six places, which leaves MAX_AUTHOR_STATE_ROWS - 6 for the filler, plus the three
  // named states that hold.
  expect(entries).toHaveLength(3 + MAX_AUTHOR_STATE_ROWS - 6)
  expect(() => edit({ facet: 'x', value: 'y', verb: 'record', sourceChapterId: 'gone' })).toThrow(
    '章节不存在或已删除：gone',
  )
})

// Nothing is retracted here: chapter 2 without text merely stops counting, and the value from
// chapter 1 shows through on the next read.
test('an emptied chapter gives back at once what held before it', () => {
  setState('place', 'harbour', chapters[0])
  setState('place', 'tower', chapters[1])
  story.write(chapters[1], '')
  expect(readCurrentAssetStates(connection, projectId, { assetIds: ['Ada'] })).toMatchObject([
    { value: 'harbour' },
  ])
  // A list with nothing but blanks asks for no asset. Read as "no filter", it would return the
  // states of the whole novel.
  expect(readCurrentAssetStates(connection, projectId, { assetIds: [' '] })).toEqual([])
})

test('folding a novel anew touches only what has changed', () => {
  setState('place', 'harbour', chapters[0])
  setState('wound', 'arm', chapters[1])
  relate('friend')
  // `total_changes()` counts the rows that this connection has inserted, updated or deleted so
  // far, so the difference is what the two rebuilds really wrote. Zero shows that equal rows are
  // skipped and keep their `updated_at`.
  const rebuilt = () => {
    const before = connection.prepare('SELECT total_changes()').pluck().get() as number
    rebuildStateProjection(connection, projectId)
    // The blank ref is dropped, which leaves an empty list, and for this function an empty list
    // means the whole novel. The last check depends on that: the deleted relation row comes back
    // without being named.
    rebuildRelationProjection(connection, projectId, [' '])
    return (connection.prepare('SELECT total_changes()').pluck().get() as number) - before
  }
  expect(rebuilt()).toBe(0)
  // Emptying chapter 2 takes away the wound, so the rebuild deletes one row and leaves 'place' and
  // the relation as they are.
  story.write(chapters[1], '')
  expect(rebuilt()).toBe(1)
  connection.prepare('DELETE FROM asset_relation_current').run()
  expect(rebuilt()).toBe(1)
})

test('the names of states are offered by use, as of the chapter that is being settled', () => {
  setState('place', 'harbour', null)
  setState('place', 'tower', chapters[0])
  setState('wound', 'arm', chapters[1])
  setState('crown', 'gold', chapters[2])
  const words = (limit?: number, order?: number) =>
    readProjectFacetVocabulary(connection, projectId, limit, order ? endOfNumber(order) : undefined).map(
      ({ facet }) => facet,
    )
  // 'place' comes first with two uses. A limit of 0 still yields one name, and as of the end of
  // chapter 2 'crown' is absent because it first appears in chapter 3.
  expect([words(), words(0), words(9, 2)]).toEqual([
    ['place', 'crown', 'wound'],
    ['place'],
    ['place', 'wound'],
  ])
  expect(listChapterStateDeltaRows(connection, projectId, chapters[1])).toMatchObject([{ facet: 'wound' }])
  expect(() => reviseStateDelta(connection, projectId, 'none', {})).toThrow(
    'State change does not exist: none',
  )
})

// The ref carries the identity of the relation, and each chapter adds one change to its history.
// What holds is the latest change that counts, so deleting chapters from the end uncovers the
// earlier ones step by step.
test('a relation keeps its ends while its type changes, and goes with its whole history', () => {
  const { relationRef } = relate('friend', { description: ' since school ', sourceChapterId: chapters[0] })
  relate('rival', { relationRef, sourceChapterId: chapters[1] })
  const now = () =>
    listCurrentRelationSummariesForAsset(connection, 'Bo', projectId).map((row) => [
      row.label,
      row.description,
    ])
  // The description is not carried over from the change before: 'rival' came without one and reads
  // as empty, although 'friend' had one.
  expect(now()).toEqual([['rival', '']])
  // Revises the change in chapter 2, the one that holds. Chapter 1 keeps its 'since school', which
  // is what returns when chapter 2 is deleted.
  reviseRelationByRef(connection, projectId, relationRef, { description: 'over a girl' })
  expect(now()).toEqual([['rival', 'over a girl']])
  recordRelationChange(connection, projectId, { action: 'clear', relationRef, sourceChapterId: chapters[2] })
  expect(now()).toEqual([])
  story.deleteChapter(chapters[2])
  expect(now()).toEqual([['rival', 'over a girl']])
  story.deleteChapter(chapters[1])
  expect(now()).toEqual([['friend', 'since school']])
  expect(listCurrentRelationSummariesForAsset(connection, 'Bo', 'another')).toEqual([])
  // Unlike a 'clear', which is one more change in the history, this takes back all changes under
  // the ref. The ref is unknown afterwards, and only `derivedRef` allows a caller to bring its own
  // ref into being.
  retractRelationRef(connection, projectId, relationRef)
  expect(now()).toEqual([])
  expect(() => relate('friend', { relationRef })).toThrow('Unknown relation ref')
  expect(relate('friend', { relationRef, derivedRef: true }).relationRef).toBe(relationRef)
})

test('a chapter that comes back brings its facts back, from its new place on', () => {
  const { relationRef } = relate('friend', { sourceChapterId: chapters[0] })
  relate('rival', { relationRef, sourceChapterId: chapters[1] })
  setState('place', 'harbour', chapters[0])
  setState('place', 'tower', chapters[1])
  // Both parts read the stored projections, not the ledger, so they prove that deleting and
  // restoring a chapter bring those tables up to date without a rebuild being asked for.
  const now = () => [
    ...listCurrentRelationSummariesForAsset(connection, 'Ada', projectId).map(({ label }) => label),
    ...connection.prepare('SELECT value FROM asset_state_current').pluck().all(),
  ]
  story.deleteChapter(chapters[1])
  expect(now()).toEqual(['friend', 'harbour'])
  const copy = connection.prepare('SELECT id FROM chapter_recovery_packages').pluck().get() as string
  const { chapterId } = restoreChapterRecovery(connection, copy)
  expect(now()).toEqual(['rival', 'tower'])
  // The restored chapter's own 'tower' must not hold at its entry yet; there the value from
  // chapter 1 still stands.
  expect(readAssetStatesAtChapterEntry(connection, projectId, chapterId)).toMatchObject([
    { value: 'harbour' },
  ])
})

test('what holds in the end follows chapters to another volume, and volumes to another place', () => {
  setState('place', 'harbour', chapters[0])
  setState('place', 'tower', chapters[1])
  const now = () => connection.prepare('SELECT value FROM asset_state_current').pluck().get()
  const { id: volumeId } = createOutlineNode(connection, { projectId, nodeType: 'volume', title: 'Ebb' })
  // No record changes here, only the order of reading. In the new last volume chapter 1 comes
  // after chapter 2, so its 'harbour' is the final word; moved to the front by index -1, it gives
  // way to 'tower' again.
  updateChapter(connection, { id: chapters[0], volumeId })
  expect(now()).toBe('harbour')
  updateOutlineNode(connection, volumeId, { orderIndex: -1 })
  expect(now()).toBe('tower')
})

test('one step of the relation graph says when it holds more than it shows', () => {
  // Fills the layer exactly to its limit, which is not yet truncated. The query fetches one row
  // more than it shows, so the next relation is what turns the flag.
  for (let index = 0; index < MAX_LAYER_RELATIONS; index++) relate()
  const layer = (...types: string[]) => listCurrentRelationSummaries(connection, projectId, ['Bo'], types)
  expect(layer()).toMatchObject({ truncated: false, relations: { length: MAX_LAYER_RELATIONS } })
  relate('twin')
  expect(layer()).toMatchObject({ truncated: true, relations: { length: MAX_LAYER_RELATIONS } })
  // The types are filtered in the query, before the limit, so the one 'twin' is found among all
  // the 'friend' relations and the layer is complete again.
  expect(layer('twin', ' ')).toMatchObject({ truncated: false, relations: [{ relationType: 'twin' }] })
  // The projection keeps its rows when an asset is deleted this way; the join on live assets is
  // what hides them.
  connection.prepare("UPDATE assets SET deleted_at = 1 WHERE id = 'Ada'").run()
  expect(layer().relations).toEqual([])
})

test('of more relations than are shown those with people stay', () => {
  // `derivedRef` lets the test choose the refs. Sorted by ref alone, 'z' would come behind the 'a'
  // refs and be cut off; it stays because two characters rank above a character and an item.
  relate('twin', { relationRef: 'z', derivedRef: true })
  for (let index = 0; index < MAX_LAYER_RELATIONS; index++) {
    relate('owns', { targetAssetId: 'Lamp', relationRef: `a${index}`, derivedRef: true })
  }
  const { relations } = listCurrentRelationSummaries(connection, projectId, ['Ada'])
  expect(relations[0]).toMatchObject({ relationType: 'twin' })
  expect(listCurrentRelationSummariesForAsset(connection, 'Ada', projectId)).toEqual(relations)
})

test('claims that differ in punctuation are one, in its first wording; those in use are offered latest first', () => {
  const { claim } = upsertClaim(connection, projectId, 'The king is dead.')
  expect(upsertClaim(connection, projectId, 'the king is dead')).toEqual({ claim, reused: true })
  // Nobody takes a stance on this claim, so it must not turn up in the lists below.
  upsertClaim(connection, projectId, 'Nobody thinks so')
  believe('The king is dead')
  believe('The gate is shut', chapters[0])
  believe('The sea is near', chapters[1])
  const visible = (order: number, limit?: number) =>
    readVisibleClaimsAtOrder(connection, projectId, placeOfNumber(order), limit).map(
      ({ claimText }) => claimText,
    )
  // The order given is exclusive: before chapter 3 the claims of chapters 1 and 2 count, before
  // chapter 1 only the one held from the start. The limit cuts after sorting, so one claim before
  // chapter 2 is the latest, from chapter 1.
  expect(visible(3)).toEqual(['The sea is near', 'The gate is shut', 'The king is dead.'])
  expect([visible(2, 1), visible(1)]).toEqual([['The gate is shut'], ['The king is dead.']])
  expect(listChapterClaimStances(connection, projectId, chapters[0])).toMatchObject([
    { characterName: 'Ada', claimText: 'The gate is shut' },
  ])
  expect(readCharacterClaimsAtOrder(connection, projectId, placeOfNumber(3), { claimIds: [''] })).toEqual([])
})

test('an author corrects what a character knows', () => {
  const input = { projectId, knowerAssetId: 'Ada', fact: 'the king is dead', stance: 'believes' as const }
  const entry = createKnowledge(connection, input)
  createKnowledge(connection, { ...input, fact: 'The gate is shut', learnedChapterId: chapters[1] })
  // The new wording still amounts to the same claim, so the entry keeps its id and the text of the
  // claim itself is rewritten.
  const reworded = updateKnowledge(connection, {
    id: entry.id,
    fact: 'The King is dead!',
    stance: 'suspects',
  })
  expect(reworded).toMatchObject({ id: entry.id, fact: 'The King is dead!', stance: 'suspects' })
  expect(getClaim(connection, projectId, entry.claimRef)?.text).toBe('The King is dead!')
  // Moving what was learned to another chapter yields an entry with a new id, and the old id is
  // unknown from then on. A blank `fact` is taken as not given and leaves the wording alone.
  const moved = updateKnowledge(connection, { id: entry.id, learnedChapterId: chapters[0], fact: ' ' })
  expect(moved).toMatchObject({ fact: 'The King is dead!', learnedChapterOrder: 1 })
  expect(listKnowledge(connection, { assetId: 'Ada' }).map(({ fact }) => fact)).toEqual([
    'The King is dead!',
    'The gate is shut',
  ])
  expect(listKnowledge(connection, { assetId: 'Ada', projectId: 'another' })).toEqual([])
  expect(() => deleteKnowledge(connection, entry.id)).toThrow(`Knowledge entry not found: ${entry.id}`)
  deleteKnowledge(connection, moved.id)
  expect(listKnowledge(connection, { assetId: 'Ada' })).toHaveLength(1)
})

test('witnesses of an event are told apart from those who learn of it later', () => {
  // 'fire' happens in chapter 1, while 'feast' is tied to no chapter. Who counts as a witness is
  // decided by comparing the event's chapter with the one where the awareness was recorded.
  for (const [name, chapter] of [
    ['fire', chapters[0]],
    ['feast', null],
  ] as const) {
    story.asset(name, 'event')
    connection
      .prepare(
        'INSERT INTO asset_event_details (asset_id, source_chapter_id, created_at, updated_at) VALUES (?, ?, 0, 0)',
      )
      .run(name, chapter)
  }
  const learn = (characterAssetId: string, sourceChapterId: string, eventAssetId = 'fire') =>
    recordEventAwareness(connection, projectId, {
      characterAssetId,
      eventAssetId,
      awareness: 'aware',
      supportingQuote: 'x'.repeat(MAX_SUPPORTING_QUOTE_CHARS + 1),
      sourceChapterId,
    })
  // A quote that is too long is shortened to the limit, not refused, so the record itself is not
  // lost.
  const witness = learn('Ada', chapters[0])
  expect(witness.supportingQuote).toHaveLength(MAX_SUPPORTING_QUOTE_CHARS)
  learn('Bo', chapters[1])
  learn('Bo', chapters[1], 'feast')
  expect(listEventLinkAwareness(connection, projectId, 'fire', chapters[0])).toMatchObject([
    { characterName: 'Ada' },
  ])
  // Ada was there when the fire happened, so she appears with the event and not among those who
  // learn something in chapter 1. In chapter 2 Bo's 'fire' is listed, but not 'feast', which has
  // no chapter to be later than.
  expect(listChapterAwarenessRecords(connection, projectId, chapters[0])).toEqual([])
  expect(listChapterAwarenessRecords(connection, projectId, chapters[1])).toMatchObject([
    { eventName: 'fire' },
  ])
  expect(findAwarenessRecord(connection, projectId, chapters[1], 'Ada', 'fire')).toBeNull()
})

test('nobody knows of an event that is deleted, also when it had left the novel before', () => {
  for (const [name, owner] of [
    ['fire', projectId],
    ['feast', null],
    ['flood', projectId],
  ] as const) {
    story.asset(name, 'event', owner)
    const known = { characterAssetId: 'Ada', eventAssetId: name, awareness: 'aware' } as const
    recordEventAwareness(connection, projectId, { ...known, sourceChapterId: chapters[0] })
  }
  connection.exec("UPDATE assets SET deleted_at = 1 WHERE id IN ('fire', 'feast')")
  // Three events were recorded for Ada and two are deleted. 'feast' belongs to no novel, so a
  // count that looked for deleted events only among the novel's own would wrongly give 2.
  expect(countEventAwareness(connection, projectId, endOfNumber(3), ['Ada'])).toEqual(new Map([['Ada', 1]]))
})

test('a chapter whose text has yet to come from another computer keeps its facts', () => {
  setState('place', 'harbour', chapters[0])
  markChapterSynced(connection, projectId, chapters[0])
  // NULL text means that the text has not arrived, unlike the empty text of a chapter that was
  // emptied, whose facts stop counting. Taking the two for the same would drop 'harbour' here and
  // report it as dangling.
  connection.exec('UPDATE chapters SET plain_text = NULL, text_hash = NULL, word_count = 0')
  expect(readCurrentAssetStates(connection, projectId)).toMatchObject([{ value: 'harbour' }])
  expect(readDanglingLedgerForChapter(connection, projectId, chapters[0])).toBeNull()
})
