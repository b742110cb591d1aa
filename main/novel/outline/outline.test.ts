/*
 * Exercises outline nodes, the choice of a volume for a chapter, and writing tasks through the
 * functions that the index exports. Each test starts from a new database with two novels, 'p' and
 * 'q'; the second is there to show that nothing reaches across from one novel to another.
 */
import { beforeEach, expect, test } from 'vitest'
import { type Connection, createEmptyAccountDatabase } from '../../runtime/index.ts'
import {
  createOutlineNode,
  createWritingTask,
  findLatestVolumeId,
  listOutlineNodes,
  listVolumeChapterOutlines,
  listWritingTasks,
  resolveChapterVolumeId,
  setWritingTaskCompleted,
  updateOutlineNode,
} from './index.ts'

let connection: Connection
beforeEach(() => {
  connection = createEmptyAccountDatabase()
  connection.exec(`
    INSERT INTO projects (id, title, created_at, updated_at) VALUES ('p', 'Tides', 0, 0), ('q', 'Ebb', 0, 0)
  `)
})

/**
 * The title is passed on as given, so the tests can also try blank and padded ones.
 */
const volume = (title: string, parentId?: string) =>
  createOutlineNode(connection, { projectId: 'p', nodeType: 'volume', title, parentId })

test('nodes are appended to those of their parent', () => {
  const first = volume(' One ')
  expect([first.title, first.orderIndex, first.status]).toEqual(['One', 0, 'draft'])
  expect(volume('Two').orderIndex).toBe(1)
  // Numbering starts again at 0 under a parent, although the top level has already reached 1. Two
  // nodes may share a title.
  expect([volume('Child', first.id).orderIndex, volume('Child', first.id).orderIndex]).toEqual([0, 1])
  expect(() => volume(' ')).toThrow('Title cannot be empty.')
  expect(listOutlineNodes(connection, 'p')).toHaveLength(4)
})

test('an update keeps what it does not name, and always counts as a change', () => {
  const { id } = volume('One')
  // The summary keeps its blanks, unlike a title, and 12.6 planned words are rounded to 13.
  updateOutlineNode(connection, id, { summary: ' The storm ', estimatedWordCount: 12.6 })
  expect(updateOutlineNode(connection, id, {})).toMatchObject({
    title: 'One',
    summary: ' The storm ',
    estimatedWordCount: 13,
  })
  expect(updateOutlineNode(connection, id, { summary: null }).summary).toBeNull()
  // One creation and three updates make version 4. The update with an empty input is among them.
  expect(connection.prepare('SELECT max(next_version) FROM sync_operations').pluck().get()).toBe(4)
  expect(() => updateOutlineNode(connection, id, { title: '' })).toThrow('Title cannot be empty.')
  expect(() => updateOutlineNode(connection, 'x', {})).toThrow('Outline node not found: x')
})

test('a chapter node of the older kind keeps its chapter', () => {
  const { id } = createOutlineNode(connection, {
    projectId: 'p',
    nodeType: 'chapter_node',
    title: 'One',
    chapterId: 'c',
  })
  // Naming the chapter that is already bound is no change and passes; a different one is refused.
  expect(updateOutlineNode(connection, id, { chapterId: 'c' }).chapterId).toBe('c')
  expect(() => updateOutlineNode(connection, id, { chapterId: 'd' })).toThrow('binding cannot be changed')
})

test('a chapter goes into the wanted volume, the latest, or a new one', () => {
  // A blank ID counts as none, and as the novel has no volume yet, one is made.
  const made = resolveChapterVolumeId(connection, 'p', ' ')
  expect(listOutlineNodes(connection, 'p')).toMatchObject([{ id: made }])
  const second = volume('Two').id
  expect(resolveChapterVolumeId(connection, 'p', null)).toBe(second)
  expect(resolveChapterVolumeId(connection, 'p', made)).toBe(made)
  // The volume exists but belongs to 'p', so asking for it on behalf of 'q' must fail.
  expect(() => resolveChapterVolumeId(connection, 'q', made)).toThrow(
    `Volume does not exist in this project: ${made}`,
  )
  // Puts both volumes at the same place and makes the first one the younger, so that created_at
  // has to decide.
  connection.prepare('UPDATE outline_nodes SET order_index = 1, created_at = iif(id = ?, 2, 1)').run(made)
  expect(findLatestVolumeId(connection, 'p')).toBe(made)
})

test.each([
  ['zh-CN', '第一卷'],
  ['en-US', 'Volume One'],
  ['ja-JP', '第1巻'],
  ['ko-KR', '1권'],
  ['vi-VN', 'Quyển 1'],
  ['th-TH', 'เล่มที่ 1'],
])('the first volume has a name in the language of its novel (%s)', (language, title) => {
  connection.prepare("UPDATE projects SET language = ? WHERE id = 'p'").run(language)
  resolveChapterVolumeId(connection, 'p', undefined)
  expect(listOutlineNodes(connection, 'p')).toMatchObject([{ title }])
})

test('chapters outside any volume belong to no list, least of all to one of another novel', () => {
  // Neither chapter is given a volume. An empty volume ID must not match them, above all not the
  // one in 'q'.
  connection.exec(`
    INSERT INTO chapters (id, project_id, title, created_at, updated_at) VALUES
      ('c', 'p', 'One', 0, 0), ('d', 'q', 'Other', 0, 0)
  `)
  expect(listVolumeChapterOutlines(connection, '')).toEqual([])
})

test('a writing task is checked, kept in order and ticked off', () => {
  const task = (title: string, goal = 'Draft it') =>
    createWritingTask(connection, { projectId: 'p', title, goal })
  // The limit of 300 applies after trimming: with its two blanks this title has 302 characters and
  // still passes, while 301 letters are refused below.
  const first = task(` ${'x'.repeat(300)} `)
  for (const refused of [() => task('x'.repeat(301)), () => task('One', ' ')]) {
    expect(refused).toThrow('请填写有效的创作任务名称和目标。')
  }
  connection.prepare('UPDATE writing_tasks SET deleted_at = 1').run()
  const second = task('Two')
  // The first task was deleted before the second was made, yet the second gets 1 and not 0.
  // Deleted tasks still count for the order here, whereas outline nodes leave them out.
  expect([first.orderIndex, second.orderIndex]).toEqual([0, 1])

  // Returns the statuses that are listed after the change. Deleted tasks are not in that list, so
  // a single entry is expected.
  const complete = (id: string, completed: boolean, projectId = 'p') => {
    setWritingTaskCompleted(connection, { projectId, id, completed })
    return listWritingTasks(connection, projectId).map(({ status }) => status)
  }
  expect(complete(second.id, true)).toEqual(['completed'])
  expect(complete(second.id, false)).toEqual(['pending'])
  // Three ways to miss: the task belongs to another novel, the task is deleted, or the novel
  // itself does not exist. The last fails with an error of its own.
  expect(() => complete(second.id, true, 'q')).toThrow('创作任务不存在。')
  expect(() => complete(first.id, true)).toThrow('创作任务不存在。')
  expect(() => complete(second.id, true, 'none')).toThrow('NOT_FOUND')
})
