/*
 * Checks how a text is matched against a novel's assets, how a chapter's mentions are linked and
 * reconciled, and which names a novel knows. Before each test a new story supplies a connection, a
 * project and one chapter, and the helpers close over these shared variables. The tests write
 * through the helpers and then read back through the matching and listing functions, so they cover
 * the stored rows as well as the answers.
 */
import { beforeEach, expect, test } from 'vitest'
import type { AssetMatchCandidate, CreateAssetInput, MatchAssetsInput } from '../../../shared/story/index.ts'
import { createProject } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { createAsset, listAssets, updateAsset } from '../assets/index.ts'
import { StoryOnPaper } from '../story-on-paper.ts'
import { listAssetNames } from './asset-names.ts'
import {
  createAssetMention,
  listMentionedAssetsForChapter,
  matchAssetsForText,
  reconcileChapterAssetMentions,
} from './index.ts'

let story: StoryOnPaper
let connection: Connection
let projectId: string
let chapterId: string
beforeEach(() => {
  story = new StoryOnPaper()
  ;({ connection, projectId } = story)
  chapterId = story.chapter()
})

/**
 * The name serves as the id too, so tests can refer to an asset by its name. It is spread last, so
 * `input` cannot replace it.
 */
const create = (name: string, input: Partial<CreateAssetInput> = {}) =>
  createAsset(connection, { projectId, type: 'character', ...input, name }, { id: name }, story.env)
const match = (text: string, input: Partial<MatchAssetsInput> = {}) =>
  matchAssetsForText(connection, { projectId, text, ...input })
/**
 * The text is the asset id on each call, so two links of one asset differ only by their start.
 */
const link = (assetId: string, start: number | null = null) =>
  createAssetMention(connection, {
    projectId,
    chapterId,
    assetId,
    mentionText: assetId,
    textRangeStart: start,
    source: 'manual',
  })

// Places count from the start of the text as given: the leading space of ' Ann Lee ' puts the
// start at 1. In 'Then ANN LEE left.' the name starts at 5 and is 7 long, so the exclusive end is
// 12.
test.each<[text: string, Partial<AssetMatchCandidate> | undefined]>([
  [' Ann Lee ', { score: 103, reasons: ['exact_name'], matchedText: 'Ann Lee', textRangeStart: 1 }],
  [
    'Then ANN LEE left.',
    { score: 73, reasons: ['contained_in_text'], matchedText: 'ANN LEE', textRangeEnd: 12 },
  ],
  ['Lee', { score: 38, reasons: ['text_contained_in_name'], matchedText: 'Lee', textRangeStart: 0 }],
  ['Le', undefined],
  ['The Fox', { score: 93, reasons: ['exact_alias'], matchedText: 'The Fox' }],
  // Every name counts: the asset's own, both of the others, and the tag.
  [
    '　Ann Lee, the fox, Annie: a smuggler',
    { score: 205, reasons: ['contained_in_text', 'tag_match'], matchedText: 'Ann Lee', textRangeStart: 1 },
  ],
  ['Nobody came.', undefined],
  ['  ', undefined],
])('%j speaks of the asset: %j', (text, expected) => {
  create('Ann Lee', { tags: ['Smuggler'], metadata: { aliases: 'Annie / The Fox' } })
  // Takes the first candidate alone; an empty answer leaves it undefined, which the rows without
  // an expectation check.
  const [candidate] = match(text)
  if (expected) expect(candidate).toMatchObject(expected)
  else expect(candidate).toBeUndefined()
})

test('what the chapter mentions already is found without its name, and the best comes first', () => {
  for (const name of ['Ada', 'Bo', 'Cy']) create(name, { importance: name === 'Cy' ? 5 : 1 })
  create('Lamp', { type: 'item' })
  // The text below never says 'Lamp', so only this link can bring it into the answer.
  link('Lamp')
  const names = (input?: Partial<MatchAssetsInput>) =>
    match('Ada met Cy and Bo.', { chapterId, ...input }).map(({ asset }) => asset.name)
  // Cy leads by importance. Bo comes before Ada although Ada stands first in the text, so the
  // order is not that of the text.
  expect(names()).toEqual(['Cy', 'Bo', 'Ada', 'Lamp'])
  // A limit of 0 still yields one candidate, the best.
  expect(names({ limit: 0 })).toEqual(['Cy'])
  // The type filter drops Lamp even though the chapter mentions it.
  expect(names({ ignoredAssetIds: ['Cy'], assetTypes: ['character'] })).toEqual(['Bo', 'Ada'])
  expect(match('Rain.', { chapterId })).toMatchObject([
    { score: 28, reasons: ['already_mentioned'], matchedText: '', textRangeStart: null },
  ])
  const { id: otherId } = createProject(connection, { title: 'Ebb' })
  expect(matchAssetsForText(connection, { projectId: otherId, text: 'Ada' })).toEqual([])
})

test('the same words are linked once, and only in a novel that has the asset and the chapter', () => {
  create('Ada')
  const { id, created } = link('Ada', 3)
  expect(created).toBe(true)
  // Same text, same start and no end on both sides: the first id comes back and nothing is
  // created.
  expect(link('Ada', 3)).toEqual({ id, created: false })
  expect(link('Ada', 9).created).toBe(true)
  expect(() => link('nobody')).toThrow('Asset does not belong to the project: nobody')
  // Start 1 has not been linked yet, so the next call cannot end early at a known mention and has
  // to reach the chapter check.
  story.deleteChapter(chapterId)
  expect(() => link('Ada', 1)).toThrow(/chapter does not exist/)
})

test('the assistant declares each asset of a chapter once, whatever it is called by now', () => {
  for (const name of ['Ada', 'Bo', 'Cy']) create(name)
  // A link by hand, which has to survive each of the calls below.
  link('Cy', 5)
  const settle = (...assetIds: string[]) =>
    reconcileChapterAssetMentions(connection, { projectId, chapterId, assetIds })
  // ' Ada ' and 'Ada' are one id, so two assets are declared, and the id that names nothing is
  // handed back.
  expect(settle('Ada', ' Ada ', 'Bo', 'nobody')).toEqual({ declared: 2, unlinked: 0, unknownIds: ['nobody'] })
  updateAsset(connection, { id: 'Ada', name: 'Countess Ada' })
  expect(settle('Ada')).toEqual({ declared: 1, unlinked: 1, unknownIds: [] })
  const [ada] = listAssets(connection, { projectId, query: 'countess' })
  // A count of 1 shows that the new name went into the old mention and did not add a second.
  expect(ada?.chapterMentionCount).toBe(1)
  expect(listMentionedAssetsForChapter(connection, projectId, chapterId).map(({ name }) => name)).toEqual([
    'Countess Ada',
    'Cy',
  ])
  expect(settle()).toMatchObject({ declared: 0, unlinked: 1 })
  expect(listMentionedAssetsForChapter(connection, projectId, chapterId)).toMatchObject([{ name: 'Cy' }])
})

test('a novel knows by all their names whom it owns and whom it has taken on', () => {
  create('Ann Lee', { metadata: { aliases: 'Annie / The Fox' } })
  const other = createProject(connection, { title: 'Ebb' }).id
  // Wren belongs to no project and is known only through its link; Nobody belongs to the other
  // novel and must be absent.
  create('Wren', { projectId: null, scope: 'global', linkedProjectId: projectId })
  create('Nobody', { projectId: other })
  expect(listAssetNames(connection, projectId)).toEqual([
    { id: 'Ann Lee', type: 'character', names: ['Ann Lee', 'Annie', 'The Fox'] },
    { id: 'Wren', type: 'character', names: ['Wren'] },
  ])
})
