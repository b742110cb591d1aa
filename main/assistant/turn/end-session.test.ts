/*
 * Checks what becomes of a novel's conversations when deleting it for good is overtaken by a
 * restore or fails. Each test starts from a fresh in-memory database with the novel already in the
 * trash, and judges the outcome by which sessions are not revoked.
 */
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test } from 'vitest'
import {
  createProject,
  deleteProject,
  disposeChapterDocumentServices,
  finishPurges,
  purgeProject,
  restoreProject,
} from '../../novel/index.ts'
import {
  accountRuntime,
  configureDataProfile,
  LocalDatabase,
  selectAccountDataPaths,
} from '../../runtime/index.ts'
import '../index.ts'
import { createAiAssistantSession, enforceAiSessionLimit, revokeSessionTree } from '../record/index.ts'

const folder = mkdtempSync(join(tmpdir(), 'end-session-'))
configureDataProfile(false, folder)
accountRuntime.select('mei')
selectAccountDataPaths('mei')
// With force, a folder that is already gone is no error, and the retries help where a file is
// still held open for a moment.
afterAll(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))

let database: LocalDatabase
let projectId: string
/** A novel in the trash with a conversation that has sent out a helper, and one that its author was deleting. */
beforeEach(() => {
  database = new LocalDatabase(':memory:')
  database.read((db) => {
    projectId = createProject(db, { title: 'Tides' }).id
    const scope = { scopeType: 'project', projectId } as const
    createAiAssistantSession(db, scope, 'talk')
    createAiAssistantSession(db, scope, 'helper', { parentSessionId: 'talk' })
    createAiAssistantSession(db, scope, 'unwanted')
    // Revoked before the novel goes to the trash, so neither test may bring it back: it has to be
    // missing from every list of living sessions.
    revokeSessionTree(db, 'unwanted', 1)
    deleteProject(db, projectId)
  })
  // Vitest runs the returned function after each test. The services are disposed of while the
  // database is still open.
  return () => {
    disposeChapterDocumentServices()
    database.close()
  }
})

const restore = () => database.read((db) => restoreProject(db, projectId))
const living = () =>
  database.read((db) =>
    db.prepare('SELECT id FROM ai_assistant_sessions WHERE revoked_at IS NULL ORDER BY id').pluck().all(),
  )

test('a novel that comes back while it is being deleted for good has its conversations', async () => {
  // Not awaited, so the restore on the next line happens while the purge is still pending.
  const purging = purgeProject(database, projectId)
  restore()
  expect(await purging).toEqual({ purged: false })
  expect(living()).toEqual(['helper', 'talk'])
})

test('a novel that could not be deleted and was brought back has its conversations from the next start', async () => {
  // The trigger makes every delete of a project fail. It stays for as long as the connection does,
  // so it is still there when finishPurges runs.
  database.read((db) =>
    db.exec("CREATE TEMP TRIGGER full BEFORE DELETE ON projects BEGIN SELECT RAISE(ABORT, 'full'); END"),
  )
  // The second attempt finds them ended.
  for (let attempt = 0; attempt < 2; attempt++)
    await expect(purgeProject(database, projectId)).rejects.toThrow('Local data write failed')
  expect(living()).toEqual([])
  restore()
  // The limit of 1 is below the two sessions that are expected back, so this shows that ended
  // conversations of a restored novel outlast the retention that runs before finishPurges.
  await database.writeTransaction((db) => enforceAiSessionLimit(db, 1, 9))
  await finishPurges(database)
  expect(living()).toEqual(['helper', 'talk'])
})
