/*
 * Runs getNovelContents against one account database that both tests share. The first test fills a
 * novel with volumes and chapters out of reading order and lists it whole and cut short; the
 * second asks with a blank and with an unknown project id.
 */
import { expect, test } from 'vitest'
import { createEmptyAccountDatabase, runInTransaction } from '../../runtime/index.ts'
import { createOutlineNode } from '../outline/index.ts'
import { createProject } from '../projects/index.ts'
import { createChapter, deleteChaptersInTransaction } from './index.ts'
import { getNovelContents } from './novel-contents.ts'

const connection = createEmptyAccountDatabase()
const { id: projectId } = createProject(connection, { title: 'Tides' })

test('the contents list chapters as they are read, and their beginning shows no volume emptier than it is', () => {
  const volume = (title: string, orderIndex: number) =>
    createOutlineNode(connection, { projectId, nodeType: 'volume', title, orderIndex }).id
  const [flood, ebb] = [volume('Flood', 2), volume('Ebb', 1)]
  volume('Calm', 3)
  const add = (title: string, volumeId: string) =>
    createChapter(connection, { projectId, title, volumeId }).id
  add('One', flood)
  add('Two', ebb)
  const gone = add('Gone', ebb)
  add('Three', ebb)
  // No volume has this id, so the chapter must turn up among the loose ones instead of vanishing.
  connection.prepare(`UPDATE chapters SET volume_id = 'elsewhere' WHERE id = ?`).run(add('Found', ebb))
  runInTransaction(connection, () => deleteChaptersInTransaction(connection, [gone]))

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
  // The two rows read are Found and Two, of four live chapters. Ebb still counts 2 although one is
  // shown, and Flood and Calm are left out because they would look empty.
  expect(list(2)).toEqual(['Found', ['Ebb', 2, 'Two']])
})

test('a novel that is not there has no contents', () => {
  expect(() => getNovelContents(connection, { projectId: ' ' })).toThrow('Project ID is required')
  expect(() => getNovelContents(connection, { projectId: 'x' })).toThrow(/not.found/i)
})
