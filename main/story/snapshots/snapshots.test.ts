/*
 * Checks both snapshots, by direct calls and through the requests that pages send. Most tests
 * share a story, its connection and its project, made anew before each test. The one about the
 * latest words builds its own novel on disk instead, because it needs registered handlers and the
 * service that edits prose.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { askAsPage } from '../../ipc/ask-as-page.ts'
import { clearAccountIpcHandlers } from '../../ipc/index.ts'
import { NovelOnDisk } from '../../novel/documents/novel-on-disk.ts'
import { createChapter, createProject, updateProjectOpenState } from '../../novel/index.ts'
import { accountRuntime, type Connection } from '../../runtime/index.ts'
import { createAssetMention } from '../mentions/index.ts'
import { StoryOnPaper } from '../story-on-paper.ts'
import { getNovelWorkspaceSnapshot, getWritingWorkspaceSnapshot, registerSnapshotHandlers } from './index.ts'

let story: StoryOnPaper
let connection: Connection
let projectId: string
beforeEach(() => {
  story = new StoryOnPaper()
  ;({ connection, projectId } = story)
})

const addChapter = (title: string, estimatedWordCount = 0) =>
  createChapter(connection, { projectId, title, estimatedWordCount }).id

// Walks through the choices from the weakest up: no chapter at all, the first, the one open last,
// the one asked for.
test('writing goes on in the wanted chapter, else in the one open last, else in the first', () => {
  const shown = (chapterId?: string) =>
    getWritingWorkspaceSnapshot(connection, { projectId, chapterId }).currentChapter?.title
  expect(shown()).toBeUndefined()
  const [, second, third] = ['One', 'Two', 'Three'].map((title) => addChapter(title))
  expect(shown()).toBe('One')
  updateProjectOpenState(connection, { projectId, lastOpenChapterId: second })
  expect([shown(), shown(third)]).toEqual(['Two', 'Three'])
  // A chapter of another novel counts as none and does not fall back to the chapter open last
  // here.
  const other = createProject(connection, { title: 'Ebb' }).id
  expect(shown(createChapter(connection, { projectId: other }).id)).toBeUndefined()
  // One and Three are still there, yet nothing is shown: the choice is made among ids, and a
  // remembered id that leads to no chapter does not give way to the next.
  story.deleteChapter(second!)
  expect(shown()).toBeUndefined()
})

// A plan of 0 words takes the usual target, so 1500 of 3000 words are 50 percent. The second row
// shows that progress may pass 100.
test.each([
  [0, 3000, 50],
  [1000, 1000, 150],
])('a plan of %i words makes a target of %i', (estimate, targetWordCount, progressPercent) => {
  const id = addChapter('One', estimate)
  connection.prepare('UPDATE chapters SET word_count = 1500').run()
  expect(getWritingWorkspaceSnapshot(connection, { projectId }).chapterInfo).toMatchObject({
    chapterId: id,
    targetWordCount,
    currentWordCount: 1500,
    progressPercent,
  })
})

test('the writing room shows whom a chapter mentions, and some of those whom its text seems to mean', () => {
  const related = (chapterId?: string) => {
    const snapshot = getWritingWorkspaceSnapshot(connection, { projectId, chapterId })
    const { confirmedRelatedAssets: confirmed, candidateRelatedAssets: candidates } = snapshot
    return [confirmed.map(({ name }) => name), candidates.map(({ asset }) => asset.name)]
  }
  expect(related()).toEqual([[], []])
  // Fourteen names besides Lamp stand in the text, two more than the 12 candidates that the
  // snapshot lets through.
  const people = ['Lamp', ...Array.from({ length: 14 }, (_, index) => `Ada${'e'.repeat(index + 1)}`)]
  for (const name of people) story.asset(name)
  const chapterId = story.chapter(`${people.join(', ')}.`)
  createAssetMention(connection, { projectId, chapterId, assetId: 'Lamp', source: 'manual' })
  const [confirmed, candidates] = related(chapterId)
  expect(confirmed).toEqual(['Lamp'])
  expect(candidates).toHaveLength(12)
  expect(candidates).not.toContain('Lamp')
})

test('the home of a novel shows the relations of a character, and opens without them', () => {
  const graph = (graphCenterAssetId?: string) =>
    getNovelWorkspaceSnapshot(connection, { projectId, graphCenterAssetId }).relationshipGraph?.centerAssetId
  expect(graph()).toBeUndefined()
  story.asset('lamp', 'item')
  for (const name of ['lin', 'shen']) story.asset(name)
  // Either character will do, as both rows carry the same timestamps; the item made before them
  // must not be chosen.
  expect(['lin', 'shen']).toContain(graph())
  // An item can be the centre when it is asked for, and an id without an asset gives no graph but
  // still a snapshot.
  expect([graph('shen'), graph('lamp'), graph('gone')]).toEqual(['shen', 'lamp', undefined])
})

test('a page hears of the latest words, stored or not', async () => {
  accountRuntime.select('anna')
  const novel = new NovelOnDisk()
  // Both clean-ups are set before the handlers are registered, so they run even when an
  // expectation below fails.
  onTestFinished(() => novel.remove())
  onTestFinished(clearAccountIpcHandlers)
  registerSnapshotHandlers(() => novel.database)
  const { projectId: id } = novel
  const chapterId = novel.addChapter()
  // An append adds two words and the question follows at once, so the counts must be 2 and then 4,
  // read through two different requests.
  const write = () =>
    novel.service.applyProseEdit(chapterId, { mode: 'append', text: 'The tide.', writer: 'author' })
  await write()
  expect((await askAsPage('writingGetSnapshot', { projectId: id })).chapterInfo?.currentWordCount).toBe(2)
  await write()
  expect((await askAsPage('novelWorkspaceGetSnapshot', { projectId: id })).chapters[0]?.wordCount).toBe(4)
})

test('a novel that is not there is refused', () => {
  // Both functions keep the same rule: a blank id is refused as missing, an unknown one as not
  // found.
  for (const read of [getNovelWorkspaceSnapshot, getWritingWorkspaceSnapshot]) {
    expect(() => read(connection, { projectId: ' ' })).toThrow('Project ID is required')
    expect(() => read(connection, { projectId: 'x' })).toThrow(/not.found/i)
  }
})
