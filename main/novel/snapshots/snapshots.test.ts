/*
 * Checks what the contents, the home and the writing page of a novel are given to show. Chapters,
 * volumes and projects are real rows in an empty database that is made anew for each test, while
 * everything about assets comes from stubs. The stubs are connected once, when the module loads,
 * and read `assets` at each call, so a test steers them by assigning that variable.
 */
import { beforeEach, expect, test } from 'vitest'
import type { AssetMatchCandidate, AssetSummary } from '../../../shared/story/index.ts'
import { type Connection, createEmptyAccountDatabase } from '../../runtime/index.ts'
import { createChapter, deleteChaptersInTransaction } from '../chapters/index.ts'
import { updateProjectOpenState } from '../open-state/index.ts'
import { createOutlineNode } from '../outline/index.ts'
import { connectNovelPorts } from '../ports.ts'
import { createProject } from '../projects/index.ts'
import { getNovelContents, getNovelWorkspaceSnapshot, getWritingWorkspaceSnapshot } from './index.ts'

/**
 * `projectId` is read when an asset is made, so this may be called only once `beforeEach` has set
 * it.
 */
const asset = (id: string, type: AssetSummary['type'] = 'item'): AssetSummary => ({
  id,
  projectId,
  type,
  name: id,
  tags: [],
  relationCount: 0,
  recentChapterTitle: '',
  chapterMentionCount: 0,
  scope: 'project',
  importance: 3,
  updatedAt: 0,
})
const match = (id: string): AssetMatchCandidate => ({
  asset: asset(id),
  score: 1,
  reasons: [],
  matchedText: id,
  textRangeStart: 0,
  textRangeEnd: 1,
})

let assets: AssetSummary[] = []
connectNovelPorts({
  listAssets: () => assets,
  listMentionedAssets: () => [asset('lamp')],
  // Fifteen matches whatever the text is: "lamp", which the stub above also reports as mentioned,
  // and a0 to a13.
  matchAssetsForText: () => ['lamp', ...Array.from({ length: 14 }, (_, index) => `a${index}`)].map(match),
  getAssetRelationshipGraph: (_connection, { centerAssetId }) => {
    // Stands for a centre that no longer exists, to show that the home of the novel survives the
    // failure.
    if (centerAssetId === 'gone') throw new Error('Center asset does not exist: gone')
    return { centerAssetId, depth: 1, nodes: [], edges: [], truncated: false }
  },
})

let connection: Connection
let projectId: string
beforeEach(() => {
  assets = []
  connection = createEmptyAccountDatabase()
  projectId = createProject(connection, { title: 'Tides' }).id
})

const addChapter = (title: string, estimatedWordCount = 0) =>
  createChapter(connection, { projectId, title, estimatedWordCount }).id

test('writing goes on in the wanted chapter, else in the one open last, else in the first', () => {
  const shown = (chapterId?: string) =>
    getWritingWorkspaceSnapshot(connection, { projectId, chapterId }).currentChapter?.title
  expect(shown()).toBeUndefined()
  const [, second, third] = ['One', 'Two', 'Three'].map((title) => addChapter(title))
  expect(shown()).toBe('One')
  updateProjectOpenState(connection, { projectId, lastOpenChapterId: second })
  expect([shown(), shown(third)]).toEqual(['Two', 'Three'])
  const other = createProject(connection, { title: 'Ebb' }).id
  // A chapter of another novel is not shown, and no other chapter takes its place.
  expect(shown(createChapter(connection, { projectId: other }).id)).toBeUndefined()
  // The deleted chapter is the one noted as open last. The answer is then no chapter at all,
  // although "One" is still there.
  connection.transaction(() => deleteChaptersInTransaction(connection, [second!]))()
  expect(shown()).toBeUndefined()
})

// Without an estimate the target is 3000, and 1500 words are 50 percent of it. Against 1000 they
// are 150, so progress is not capped at 100.
test.each([
  [0, 3000, 50],
  [1000, 1000, 150],
])('a plan of %i words makes a target of %i', (estimate, targetWordCount, progressPercent) => {
  const id = addChapter('One', estimate)
  // Sets the count directly, which spares the test a text of 1500 words.
  connection.prepare('UPDATE chapters SET word_count = 1500').run()
  expect(getWritingWorkspaceSnapshot(connection, { projectId }).chapterInfo).toMatchObject({
    chapterId: id,
    targetWordCount,
    currentWordCount: 1500,
    progressPercent,
  })
})

test('an asset that is linked to the chapter is no candidate for it', () => {
  // The stub would match any text, so the empty list shows that nothing is matched without a
  // chapter.
  expect(getWritingWorkspaceSnapshot(connection, { projectId }).assetTextMatches).toEqual([])
  addChapter('One')
  const snapshot = getWritingWorkspaceSnapshot(connection, { projectId })
  expect(snapshot.assetTextMatches).toHaveLength(15)
  // Of the fifteen matches "lamp" drops out as linked, and the first 12 of the other 14 remain, a0
  // to a11. The full list of matches above keeps all fifteen.
  expect(snapshot.candidateRelatedAssets.map((candidate) => candidate.asset.id)).toEqual(
    Array.from({ length: 12 }, (_, index) => `a${index}`),
  )
})

test('the home of a novel shows the relations of its latest character, and opens without them', () => {
  const graph = (graphCenterAssetId?: string) =>
    getNovelWorkspaceSnapshot(connection, { projectId, graphCenterAssetId }).relationshipGraph?.centerAssetId
  expect(graph()).toBeUndefined()
  assets = [asset('lamp'), asset('lin', 'character'), asset('shen', 'character')]
  // "lamp" comes first but is an item, so the first character, "lin", is the centre. A wanted
  // centre goes before it, and one that fails leaves the graph undefined without failing the
  // snapshot.
  expect([graph(), graph('shen'), graph('gone')]).toEqual(['lin', 'shen', undefined])
})

test('the contents list chapters as they are read, and their beginning shows no volume emptier than it is', () => {
  const volume = (title: string, orderIndex: number) =>
    createOutlineNode(connection, { projectId, nodeType: 'volume', title, orderIndex }).id
  // Created against their order, so that the list can only come out right by `orderIndex`.
  const [flood, ebb] = [volume('Flood', 2), volume('Ebb', 1)]
  volume('Calm', 3)
  const add = (title: string, volumeId: string) =>
    createChapter(connection, { projectId, title, volumeId }).id
  add('One', flood)
  add('Two', ebb)
  const gone = add('Gone', ebb)
  add('Three', ebb)
  // Points the chapter at a volume that does not exist; it has to appear among the loose ones
  // instead of vanishing.
  connection.prepare(`UPDATE chapters SET volume_id = 'elsewhere' WHERE id = ?`).run(add('Found', ebb))
  connection.transaction(() => deleteChaptersInTransaction(connection, [gone]))()

  const list = (limit?: number) => {
    const { loose, volumes } = getNovelContents(connection, { projectId, limit })
    const titles = (chapters: readonly { title: string }[]) => chapters.map(({ title }) => title).join()
    return [
      titles(loose),
      ...volumes.map(({ volume: { title, chapterCount }, chapters }) => [
        title,
        chapterCount,
        titles(chapters),
      ]),
    ]
  }
  expect(list()).toEqual(['Found', ['Ebb', 2, 'Two,Three'], ['Flood', 1, 'One'], ['Calm', 0, '']])
  // The limit counts loose chapters too, so "Found" and "Two" use it up. Ebb still reports 2
  // chapters though one is listed, and the volumes after it are left out.
  expect(list(2)).toEqual(['Found', ['Ebb', 2, 'Two']])
})

test('a novel that is not there is refused', () => {
  for (const read of [getNovelContents, getNovelWorkspaceSnapshot, getWritingWorkspaceSnapshot]) {
    expect(() => read(connection, { projectId: ' ' })).toThrow('Project ID is required')
    // The pattern takes any character between the words, so it fits a message as well as a code
    // like NOT_FOUND.
    expect(() => read(connection, { projectId: 'x' })).toThrow(/not.found/i)
  }
})
