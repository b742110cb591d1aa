import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { createChapter, createProject } from '../../novel/index.ts'
import { SyncedComputer } from '../synced-computer.ts'

let cloud: TestCloud
beforeAll(async () => {
  cloud = await TestCloud.start()
})
afterAll(() => cloud.stop())

test('a novel travels', async () => {
  const desk = new SyncedComputer(cloud)
  const train = new SyncedComputer(cloud)
  const project = await desk.do((db) => createProject(db, { title: 'Tides', language: 'en-US' }))
  await desk.do((db) => createChapter(db, { projectId: project.id, title: 'One' }))
  await desk.syncRows()
  await train.syncRows()
  const rows = 'SELECT id, title, version FROM projects UNION ALL SELECT id, title, version FROM chapters'
  expect(train.all(rows)).toEqual(desk.all(rows))
  expect(train.all('SELECT * FROM sync_remote_inbox')).toEqual([])
  expect(desk.all('SELECT * FROM sync_operations')).toEqual([])
})
