import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ChapterDetail, ProjectRecord } from '../../shared/novel/index.ts'
import { readIpcError, type RequestKey } from '../../shared/requests/index.ts'
import { answerRequest, clearAccountIpcHandlers, type Page } from '../ipc/index.ts'
import { accountRuntime, LocalDatabase } from '../runtime/index.ts'
import { novelSubsystem } from './index.ts'

const ORIGIN = 'https://pages.invalid'
const page: Page = { id: 'p', windowId: 'w', push: () => {}, onGone: () => () => {} }
const database = new LocalDatabase(':memory:')

beforeAll(() => {
  accountRuntime.select('anna')
  for (const [name, register] of Object.entries(novelSubsystem)) {
    if (name.startsWith('register')) (register as (getDatabase: () => LocalDatabase) => void)(() => database)
  }
})

afterAll(() => {
  clearAccountIpcHandlers()
  database.close()
})

async function ask(channel: RequestKey, input?: unknown): Promise<unknown> {
  const args = [{ accountGeneration: accountRuntime.generation }, input]
  try {
    return await answerRequest({ channel, args, url: `${ORIGIN}/`, page }, ORIGIN)
  } catch (error) {
    return readIpcError((error as Error).message)
  }
}

test('a page makes a novel, writes its plan, and throws parts of it away', async () => {
  const novel = (await ask('projectCreate', { title: 'Tides', language: 'en-US' })) as ProjectRecord
  const projectId = novel.id
  const [first, second] = (await Promise.all([
    ask('chapterCreate', { projectId }),
    ask('chapterCreate', { projectId, title: 'The storm' }),
  ])) as [ChapterDetail, ChapterDetail]
  expect(first).not.toHaveProperty('yjsState')

  const rename = { id: second.id, title: 'Landfall', expectedVersion: second.version }
  expect(await ask('chapterUpdate', rename)).toMatchObject({ title: 'Landfall', version: 2 })
  expect(await ask('chapterUpdate', rename)).toEqual({ code: 'CONFLICT', message: 'ALREADY_EXISTS' })
  expect(
    await ask('chapterSetPov', { chapterId: second.id, povType: 'single', povAssetId: 'a' }),
  ).toMatchObject({
    povAssetId: 'a',
  })
  expect(await ask('outlineListVolumeChapters', { volumeId: first.volumeId })).toMatchObject([
    { title: 'Chapter 1' },
    { title: 'Landfall', povType: 'single', version: 3 },
  ])
  expect(await ask('chapterDelete', { id: first.id })).toEqual({ ok: true })
  expect(await ask('chapterList', { projectId })).toMatchObject([{ title: 'Landfall', orderIndex: 1 }])
  expect(await ask('chapterListRevisions', { chapterId: second.id })).toEqual([])

  expect(await ask('dashboardGetHomeSnapshot')).toMatchObject({
    goal: { projectId, currentWordCount: 0 },
    progressByProjectId: { [projectId]: { latestChapterTitle: 'Landfall', totalChapterCount: 1 } },
  })
  expect(await ask('projectMarkOpened', { projectId })).toMatchObject({ projectId })
  expect(await ask('projectDelete', { id: projectId })).toEqual({ ok: true })
  expect(await ask('projectListDeleted')).toMatchObject([{ id: projectId }])
  expect(await ask('chapterCreate', { projectId })).toEqual({ code: 'NOT_FOUND', message: 'NOT_FOUND' })
})

test.each<[RequestKey, unknown]>([
  ['projectCreate', { title: 5 }],
  ['projectOpenStateUpdate', { projectId: 'p', lastDestination: 'elsewhere' }],
  ['projectMarkOpened', { projectId: ' ' }],
  ['chapterSetPov', { chapterId: 'c', povType: 'many', povAssetId: null }],
  ['goalUpdateTarget', { projectId: 'p', target: 1.5 }],
])('%s refuses %o', async (channel, input) => {
  expect(await ask(channel, input)).toMatchObject({ code: 'VALIDATION_FAILED' })
})
