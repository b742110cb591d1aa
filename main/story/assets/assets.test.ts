/*
 * Exercises the assets of a novel from creation to deletion, along with their lists, relationship
 * graph and timeline. Every test gets a fresh story with a database of its own and a second, empty
 * novel, so none depends on another. The helpers write through the same functions as the program,
 * and the tests then compare what reads return with what is stored and what is queued in the
 * outbox.
 */
import { beforeEach, expect, test } from 'vitest'
import type { AssetDetail, CreateAssetInput, UpdateAssetInput } from '../../../shared/story/index.ts'
import { createProject, placeOfNumber } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  readCharacterClaimsAtOrder,
  recordClaimStance,
  recordRelationChange,
  recordStateDelta,
  upsertClaim,
} from '../ledger/index.ts'
import { createAssetMention } from '../mentions/index.ts'
import { StoryOnPaper } from '../story-on-paper.ts'
import {
  createAsset,
  deleteAsset,
  getAsset,
  getAssetRelationshipGraph,
  listAssets,
  listTimelineEvents,
  updateAsset,
} from './index.ts'

let story: StoryOnPaper
let connection: Connection
let projectId: string
let otherId: string
beforeEach(() => {
  story = new StoryOnPaper()
  ;({ connection, projectId } = story)
  otherId = createProject(connection, { title: 'Ebb' }).id
})

/**
 * The name doubles as the id, so a test can refer to an asset by the name it gave. It comes after
 * `input` and therefore wins over a name in there.
 */
const create = (name: string, input: Partial<CreateAssetInput> = {}) =>
  createAsset(connection, { projectId, type: 'character', ...input, name }, { id: name }, story.env)
const update = (id: string, input: Omit<UpdateAssetInput, 'id'>) =>
  updateAsset(connection, { ...input, id }, story.env)
/**
 * `within` is the novel that the relation is recorded in; the same two assets can stand
 * differently in another one.
 */
const relate = (sourceAssetId: string, targetAssetId: string, relationType = 'knows', within = projectId) =>
  recordRelationChange(connection, within, { action: 'set', sourceAssetId, targetAssetId, relationType })
/**
 * Without a `start` the mention has no place in the text; with one, its range begins and ends
 * there.
 */
const mention = (assetId: string, chapterId: string, start: number | null = null) => {
  const words = { mentionText: assetId, textRangeStart: start, textRangeEnd: start }
  createAssetMention(connection, { projectId, chapterId, assetId, ...words, source: 'manual' }, story.env)
}

test.each<[Partial<CreateAssetInput>, string]>([
  [{ name: '  ' }, 'Asset name is required.'],
  [{ projectId: null, scope: 'project' }, 'Scope "project" requires a linkedProjectId.'],
  [{ projectId: null, linkType: 'owned' }, 'linkType "owned" requires a linkedProjectId or projectId.'],
  [{ importance: 2 as 3 }, 'Importance must be 1, 3, or 5.'],
  [
    { projectId: null, initialRelations: [{ targetAssetId: 'Ada', relationType: 'kin' }] },
    'Initial relations require a projectId or linkedProjectId.',
  ],
  [{ initialRelations: [{ targetAssetId: 'nobody', relationType: 'kin' }] }, 'must belong to the project'],
  [{ typedDetail: { type: 'item', detail: { limitations: 'heavy' } } }, 'do not fit the type "character"'],
])('an asset that makes no sense is refused and leaves nothing: %j', (input, reason) => {
  // The case is spread last, so its own values, such as `projectId: null`, replace the valid ones.
  expect(() => createAsset(connection, { projectId, name: 'Bo', type: 'character', ...input })).toThrow(
    reason,
  )
  // Neither a row nor an outbox entry may remain, also when what is wrong is a relation and not
  // the asset itself.
  expect(listAssets(connection)).toEqual([])
  expect(story.outbox('assets')).toEqual([])
})

test('a new asset is the novel’s own, with its details and its first relations', () => {
  create('Ada')
  // Blanks are trimmed, and a tag or note that is then empty is dropped. A label takes the place
  // of the relation type, so `kin` reads back as `sister`, while the blank label leaves `rival` as
  // it is.
  const bo = create('Bo', {
    tags: [' hero ', ''],
    metadata: { ' 别名 ': ' Bob ', empty: ' ' },
    typedDetail: { type: 'character', detail: { taboos: 'never lies' } },
    initialRelations: [
      { targetAssetId: 'Ada', relationType: 'kin', label: ' sister ' },
      { targetAssetId: 'Ada', relationType: 'rival', label: ' ' },
    ],
  })
  expect(bo).toMatchObject({
    projectId,
    scope: 'project',
    importance: 3,
    tags: ['hero'],
    metadata: { 别名: 'Bob' },
    typedDetail: { type: 'character', detail: { taboos: 'never lies' } },
    relationCount: 2,
  })
  expect(bo.relations.map(({ relationType }) => relationType).sort()).toEqual(['rival', 'sister'])
  // Ada appears once for each relation, not once for each asset.
  expect(bo.relatedAssets.map(({ id }) => id)).toEqual(['Ada', 'Ada'])
  expect(story.outbox('project_assets')).toEqual(['create', 'create'])
  // One entry for two assets: Ada was created without typed details, so none were queued for her.
  expect(story.outbox('asset_character_details')).toEqual(['create'])
})

type OwnField = Exclude<keyof UpdateAssetInput & keyof AssetDetail, 'id'>

test('an asset keeps all that its author says of it, at once or later', () => {
  // `satisfies Required` makes the compiler ask for a value here as soon as a field is added to
  // both the update input and the detail.
  const said = {
    name: 'Ada Lee',
    type: 'character',
    tags: ['spy'],
    aliases: ['The Fox'],
    metadata: { age: '30' },
    coreSetting: 'A spy.',
    supplementarySettings: 'Cold hands.',
    scope: 'global',
    importance: 5,
    coverImage: 'ada.png',
    typedDetail: { type: 'character', detail: { taboos: 'Lie.' } },
  } satisfies Required<Pick<UpdateAssetInput, OwnField>>
  // The supplementary settings are left out at creation and checked through the update of Bo
  // instead.
  const { supplementarySettings: _, ...atOnce } = said
  expect(createAsset(connection, atOnce)).toMatchObject(atOnce)
  create('Bo')
  expect(update('Bo', said)).toMatchObject(said)
})

test('other names take the place of all that were noted, leave the other notes alone, and find the asset', () => {
  // Two of the notes count as other names, and a single note can hold several, split at the
  // separator.
  create('Ann Lee', { metadata: { 别名: 'Annie、The Fox', 称呼: 'Miss Lee', age: '30' } })
  expect(getAsset(connection, 'Ann Lee')?.aliases).toEqual(['Annie', 'The Fox', 'Miss Lee'])
  // The new list replaces the names from both notes, and `Ann/Anna` becomes two of them. The age
  // is no name and stays.
  update('Ann Lee', { aliases: ['The Fox', 'Ann/Anna'] })
  expect(getAsset(connection, 'Ann Lee')).toMatchObject({
    aliases: ['The Fox', 'Ann', 'Anna'],
    metadata: { age: '30' },
  })
  const found = (query: string) => listAssets(connection, { projectId, query }).length
  // The search finds a new name whatever its case, and no longer finds the one that was replaced.
  expect([found('the fox'), found('Miss')]).toEqual([1, 0])
  expect(update('Ann Lee', { aliases: [] })).toMatchObject({ aliases: [], metadata: { age: '30' } })
})

test('an asset belongs to the novels that it joins, and to all when it has left the last that owned it', () => {
  const novels = () =>
    [projectId, otherId].filter((id) => listAssets(connection, { projectId: id }).length > 0).length
  create('Ada')
  // Each step works on the result of the one before. Leaving its owner in the second step makes
  // the asset global, although the other novel still lists it; the fourth joins one novel and
  // leaves the other in a single update; and `linkedProjectId: null` at the end takes it out of
  // both.
  const steps: [Omit<UpdateAssetInput, 'id'>, owner: string, scope: string, novels: number][] = [
    [{ linkedProjectId: otherId, linkType: 'linked' }, projectId, 'project', 2],
    [{ leaveProjectId: projectId }, '', 'global', 1],
    [{ linkedProjectId: otherId, linkType: 'owned' }, otherId, 'project', 1],
    [{ linkedProjectId: projectId, leaveProjectId: otherId }, projectId, 'project', 1],
    [{ linkedProjectId: otherId }, projectId, 'project', 2],
    // The other novel has made it its own as well.
    [{ leaveProjectId: projectId }, otherId, 'project', 1],
    [{ linkedProjectId: null }, '', 'global', 0],
  ]
  for (const [input, owner, scope, count] of steps) {
    expect(update('Ada', input), JSON.stringify(input)).toMatchObject({ projectId: owner, scope })
    expect(novels(), JSON.stringify(input)).toBe(count)
  }
  // Compared as a set, because what matters is that links are also deleted and restored, not how
  // often.
  expect(new Set(story.outbox('project_assets'))).toEqual(new Set(['create', 'update', 'delete', 'restore']))
})

test('what two novels share is its own novel’s alone again when the other one lets go of it', () => {
  create('Ada')
  // The global scope is asked for outright and survives an unrelated update. It falls back to
  // `project` when one novel is left.
  const shared = { linkedProjectId: otherId, linkType: 'linked', scope: 'global' } as const
  expect(update('Ada', shared)).toMatchObject({ projectId, scope: 'global' })
  expect(update('Ada', { tags: ['hero'] }).scope).toBe('global')
  expect(update('Ada', { leaveProjectId: otherId })).toMatchObject({ projectId, scope: 'project' })
})

test('an event that has left its novel does not go with the chapter that told of it', () => {
  const chapter = story.chapter()
  const settled = { type: 'event', detail: { sourceChapterId: chapter, summary: 'All burns.' } } as const
  for (const name of ['Fire', 'Flood']) create(name, { type: 'event', typedDetail: settled })
  // Fire still names the chapter as its source, but no longer belongs to the novel, so deleting
  // the chapter takes Flood alone.
  update('Fire', { leaveProjectId: projectId })
  story.deleteChapter(chapter)
  expect(getAsset(connection, 'Fire')?.typedDetail.detail).toMatchObject({ summary: 'All burns.' })
  expect(getAsset(connection, 'Flood')).toBeNull()
})

test('an event that was something else while its chapter was deleted stays when it is an event again', () => {
  const chapters = [story.chapter(), story.chapter()]
  for (const [index, name] of ['Fire', 'Flood'].entries()) {
    const detail = { sourceChapterId: chapters[index], summary: 'All burns.' }
    create(name, { type: 'event', typedDetail: { type: 'event', detail } })
    // The change of type hides the event's details without discarding them, which is what lets the
    // summary come back below.
    update(name, { type: 'custom' })
  }
  story.deleteChapter(chapters[0]!)
  // Fire returns without a source, since its chapter is gone; Flood, whose chapter still lives,
  // keeps its own.
  const again = ['Fire', 'Flood'].map((name) => update(name, { type: 'event' }).typedDetail.detail)
  expect(again).toMatchObject([
    { summary: 'All burns.', sourceChapterId: null },
    { summary: 'All burns.', sourceChapterId: chapters[1] },
  ])
})

test('an event that went with its chapter counts among nobody’s relations', () => {
  const chapter = story.chapter()
  create('Ada')
  create('Fire', { type: 'event', typedDetail: { type: 'event', detail: { sourceChapterId: chapter } } })
  relate('Ada', 'Fire', 'fears')
  relate('Fire', 'Ada', 'haunts')
  // Relations count in both directions: one starts at Ada, the other ends at her. Both must go
  // with the event.
  expect(getAsset(connection, 'Ada')?.relationCount).toBe(2)
  story.deleteChapter(chapter)
  expect(getAsset(connection, 'Ada')).toMatchObject({ relationCount: 0, relations: [] })
})

test('of typed details an absent field keeps what is stored, and null clears it', () => {
  const chapter = story.chapter()
  const detail = {
    occurredAtText: 'Monday',
    summary: 'All burns.',
    sourceChapterId: chapter,
    occurredAtSort: 3,
  }
  create('Fire', { type: 'event', typedDetail: { type: 'event', detail } })
  // `summary` and `sourceChapterId` are absent and stay as stored, `occurredAtSort` is null and is
  // cleared. Fields that were never given read as null.
  update('Fire', {
    typedDetail: { type: 'event', detail: { occurredAtText: 'Tuesday', occurredAtSort: null } },
  })
  const stored = getAsset(connection, 'Fire')!
  expect(stored.typedDetail.detail).toEqual({
    occurredAtText: 'Tuesday',
    occurredAtSort: null,
    eraId: null,
    summary: 'All burns.',
    canonicalDetail: null,
    sourceChapterId: chapter,
  })
  // No mention was created: the chapter that the event names as its source counts as one.
  expect(stored.chapterMentionCount).toBe(1)
})

test('an update changes what it names, and keeps a cover until it is removed', () => {
  const coverImage = 'quillvane-media://asset/a/images/b.png'
  create('Ada', { coreSetting: 'Tall.', coverImage, tags: ['hero'] })
  expect(
    update('Ada', { name: ' Ada L. ', coverImage: null, supplementarySettings: 'Blind.' }),
  ).toMatchObject({
    name: 'Ada L.',
    coreSetting: 'Tall.',
    supplementarySettings: 'Blind.',
    tags: ['hero'],
    coverImage,
  })
  // Removal needs a flag of its own, because null already means that nothing changes.
  expect(update('Ada', { removeCover: true }).coverImage).toBeUndefined()
  expect(() => update('Ada', { name: ' ' })).toThrow('Asset name is required.')
  expect(() => update('nobody', {})).toThrow('Asset does not exist: nobody')
})

test('with an asset goes all that only speaks of it', () => {
  const chapter = story.chapter()
  create('Ada')
  create('Bo')
  relate('Ada', 'Bo')
  mention('Ada', chapter)
  // Both characters get a stance and a state, so that Bo's surviving rows show that the deletion
  // is limited to Ada.
  for (const assetId of ['Ada', 'Bo']) {
    const { claim } = upsertClaim(connection, projectId, 'The king lives.')
    const stance = {
      characterAssetId: assetId,
      claimId: claim.id,
      stance: 'believes',
      sourceChapterId: chapter,
    }
    recordClaimStance(connection, projectId, stance as Parameters<typeof recordClaimStance>[2])
    const state = { assetId, facet: 'place', value: 'tower', sourceChapterId: chapter }
    recordStateDelta(connection, projectId, { action: 'set', ...state })
  }
  expect(deleteAsset(connection, 'Ada')).toEqual({ ok: true })
  const sent = connection.prepare('SELECT count(*) FROM sync_operations').pluck()
  const before = sent.get()
  // Deleting again succeeds but queues nothing more to sync, so a repeated request is harmless to
  // the count.
  expect(deleteAsset(connection, 'Ada')).toEqual({ ok: true })
  expect(sent.get()).toBe(before)

  const rows = (sql: string) => connection.prepare(sql).pluck().all()
  // Bo stays, but his relation to Ada has gone with her.
  expect(listAssets(connection, { projectId })).toMatchObject([{ id: 'Bo', relationCount: 0 }])
  expect(readCharacterClaimsAtOrder(connection, projectId, placeOfNumber(9))).toMatchObject([
    { characterAssetId: 'Bo' },
  ])
  expect(rows('SELECT asset_id FROM asset_state_current')).toEqual(['Bo'])
  // No read shows them, but the cloud would keep them.
  expect(rows('SELECT character_asset_id FROM claim_stance_changes WHERE deleted_at IS NULL')).toEqual(['Bo'])
  expect(rows('SELECT count(*) FROM asset_relation_current')).toEqual([0])
  expect(rows('SELECT count(*) FROM asset_mentions WHERE deleted_at IS NULL')).toEqual([0])
})

test('a list searches whole settings in any script, but carries only their beginning', () => {
  // The emoji takes two UTF-16 units, at positions 199 and 200. A plain cut after 200 units would
  // split it, so the list is expected to end after the 199 letters.
  const long = `${'x'.repeat(199)}😀 ÉTOILE`
  create('Ada', { coreSetting: long })
  create('Örn', { tags: ['Hero'], type: 'custom' })
  const found = (query: string) => listAssets(connection, { projectId, query }).map(({ id }) => id)
  // `étoile` lies beyond the cut and is still found. These matches need case folding outside
  // ASCII, which SQLite's built-in `lower` does not do. A tag is searched as well.
  expect([found('étoile'), found('ÖRN'), found('hero'), found('nobody')]).toEqual([
    ['Ada'],
    ['Örn'],
    ['Örn'],
    [],
  ])
  expect(listAssets(connection, { type: 'character' })).toMatchObject([
    { id: 'Ada', coreSetting: 'x'.repeat(199) },
  ])
  expect(getAsset(connection, 'Ada')?.coreSetting).toBe(long)
})

test('only live chapters count as mentions, and a shared asset counts those of the novel that asks', () => {
  const [first, second] = [story.chapter(), story.chapter()]
  connection.prepare('UPDATE chapters SET title = ? WHERE id = ?').run('The Harbour', first)
  for (const name of ['Ada', 'Bo']) create(name)
  // Written from the last position to the first, so the ascending order expected below cannot come
  // from the order of insertion.
  for (let start = 14; start > 0; start--) mention('Ada', first, start)
  mention('Ada', second)
  update('Ada', { linkedProjectId: otherId })
  update('Bo', { linkedProjectId: otherId })
  // Recorded in the second novel, so the first one must count no relation for Ada.
  relate('Ada', 'Bo', 'knows', otherId)
  // Takes Ada's fifteenth mention out of the count, which leaves the 14 of the first chapter.
  story.deleteChapter(second)

  const ada = (input: { projectId?: string }) => listAssets(connection, input).find(({ id }) => id === 'Ada')
  expect(ada({ projectId })).toMatchObject({
    chapterMentionCount: 14,
    recentChapterTitle: 'The Harbour',
    relationCount: 0,
  })
  expect(ada({ projectId: otherId })).toMatchObject({
    chapterMentionCount: 0,
    recentChapterTitle: '',
    relationCount: 1,
  })
  // Without a novel to ask for, both are counted: the mentions of the one and the relation of the
  // other.
  expect(ada({})).toMatchObject({ chapterMentionCount: 14, relationCount: 1 })
  const { mentions } = getAsset(connection, 'Ada')!
  // Of 14 mentions the detail carries the first 12 by position.
  expect(mentions.map(({ textRangeStart }) => textRangeStart)).toEqual([
    1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12,
  ])
  expect(getAsset(connection, 'Ada', otherId)?.mentions).toEqual([])
})

test('the graph grows by steps around its centre, in the novel that asks', () => {
  // B is the one item among characters, for the filter by type below.
  for (const name of ['A', 'B', 'C', 'D', 'E']) create(name, { type: name === 'B' ? 'item' : 'character' })
  relate('A', 'B')
  relate('B', 'C')
  relate('C', 'A', 'kin')
  relate('C', 'D')
  const graph = (input: Partial<Parameters<typeof getAssetRelationshipGraph>[1]>) => {
    const { nodes, edges, depth, truncated } = getAssetRelationshipGraph(connection, {
      centerAssetId: 'A',
      ...input,
    })
    // Keyed by id, so the order of the nodes does not matter; the value is the number of steps
    // from the centre.
    const steps = Object.fromEntries(nodes.map(({ id, depth: step }) => [id, step]))
    return { steps, edges: edges.length, depth, truncated }
  }
  const whole = { steps: { A: 0, B: 1, C: 1, D: 2 }, edges: 4, truncated: false }
  // A depth of -1 is raised to 1, and 9 is lowered to 5 below. C is one step away although its
  // relation points towards A, and the edge between B and C is not counted at this depth.
  expect(graph({ depth: -1 })).toEqual({ steps: { A: 0, B: 1, C: 1 }, edges: 2, depth: 1, truncated: false })
  expect(graph({ depth: 9 })).toEqual({ ...whole, depth: 5 })
  // The centre stays although it is a character itself. C is filtered out, and D, which is reached
  // through it, goes too.
  expect(graph({ depth: 2, assetTypes: ['item'] })).toMatchObject({ steps: { A: 0, B: 1 }, edges: 1 })
  expect(graph({ depth: 2, relationTypes: ['kin'] })).toMatchObject({ steps: { A: 0, C: 1 }, edges: 1 })
  expect(graph({ centerAssetId: 'E' })).toMatchObject({ steps: { E: 0 }, edges: 0 })
  // A has not joined this novel yet, so it stands alone there.
  expect(graph({ projectId: otherId })).toMatchObject({ steps: { A: 0 }, edges: 0 })
  // In the second novel the same people stand to each other in another way.
  for (const name of ['A', 'D', 'E']) update(name, { linkedProjectId: otherId })
  relate('D', 'A', 'hunts', otherId)
  relate('D', 'E', 'hides', otherId)
  expect(graph({ projectId: otherId, depth: 2 })).toMatchObject({ steps: { A: 0, D: 1, E: 2 }, edges: 2 })
  expect(graph({ projectId, depth: 2 })).toMatchObject(whole)
  // Takes A out of both novels. Without a novel named, its graph is now A alone, while asking for
  // the first novel by id still gives the whole.
  update('A', { linkedProjectId: null })
  expect(graph({})).toMatchObject({ steps: { A: 0 } })
  expect(graph({ projectId, depth: 2 })).toMatchObject(whole)
  expect(() => graph({ centerAssetId: 'nobody' })).toThrow('Center asset does not exist: nobody')
})

test('events stand in the order of their time, or in that of the chapters that tell them', () => {
  const [first, second] = [story.chapter(), story.chapter()]
  const event = (name: string, occurredAtSort: number | null, sourceChapterId: string | null) =>
    create(name, {
      type: 'event',
      typedDetail: { type: 'event', detail: { occurredAtSort, sourceChapterId } },
    })
  // Time and telling are set against each other: `end` happens later but is told in the earlier
  // chapter. The event with neither comes last in both orders.
  event('end', 9, first)
  event('start', 1, second)
  event('some day', null, null)
  const names = (orderBy?: 'chronology' | 'reveal', limit?: number) =>
    listTimelineEvents(connection, { projectId, orderBy, limit }).map(({ name }) => name)
  expect(names()).toEqual(['start', 'end', 'some day'])
  expect(names('reveal')).toEqual(['end', 'start', 'some day'])
  // A limit of 0 still gives one event.
  expect(names('reveal', 0)).toEqual(['end'])
  // The source chapter counts as a mention here too, and a missing text for the time reads as an
  // empty string.
  expect(listTimelineEvents(connection, { projectId })[0]).toMatchObject({
    chapterMentionCount: 1,
    eventDetail: { occurredAtSort: 1, occurredAtText: '', sourceChapterId: second },
  })
})
