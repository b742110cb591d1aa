/*
 * Runs cover commits against an in-memory database and real picture files in a temporary folder,
 * then checks which covers, files, queued uploads and queued deletions are left. Each test gets a
 * new database with two novels, but the folder and its picture cache last for the whole run. The
 * helper that stages a picture also sends it through runCoverCommit, and small readers fetch the
 * outcome from the database. The last two tests need no picture: they check reference counting and
 * the order of work on one object.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test } from 'vitest'
import {
  accountRuntime,
  configureDataProfile,
  LocalDatabase,
  selectAccountDataPaths,
} from '../../runtime/index.ts'
import {
  commitStagedProjectCover,
  getLocalR2CachePath,
  parseR2PointerKey,
  patchAppPreferences,
  setAuthoritativeUsage,
} from '../../shell/index.ts'
import { bindVaultOwner } from '../../sync/outbox/index.ts'
import {
  createProject,
  deleteProject,
  getProject,
  restoreProject,
  updateProjectCover,
} from '../projects/index.ts'
import { replaceProjectCover, runCoverCommit } from './commit-cover.ts'
import { withMediaObjectOperation } from './object-operations.ts'
import { countPointerReferences, deleteMediaIfUnreferenced } from './reclaim.ts'

const folder = mkdtempSync(join(tmpdir(), 'covers-'))
configureDataProfile(false, folder)
// With a user selected, resolveCoverCommit takes the cloud branch, so pictures get a storage key
// and an upload row.
accountRuntime.select('anna')
const paths = selectAccountDataPaths('anna')
mkdirSync(paths.stagedMediaPath, { recursive: true })
afterAll(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))

const GB = 1024 ** 3
let database: LocalDatabase
let novels: string[]
beforeEach(async () => {
  database = new LocalDatabase(':memory:')
  // The usage is set without naming a database, so the nearly full quota of one test has to be
  // reset here for the next.
  setAuthoritativeUsage(0, GB)
  novels = await database.writeTransaction((connection) => {
    bindVaultOwner(connection, 'anna')
    patchAppPreferences(connection, { cloudSyncEnabled: true })
    return ['Tides', 'Ebb'].map((title) => createProject(connection, { title }).id)
  })
})

// What follows the end of a PNG is no part of the picture, but of its bytes.
const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/**
 * Counts on through all tests, so no two picks share a token. The first becomes 31 zeros and a 1,
 * which has the 32 hex digits that the handlers ask for.
 */
let picked = 0
async function commit(projectId: string, mark: string, replaceCover = replaceProjectCover) {
  const stagedToken = String(++picked).padStart(32, '0')
  writeFileSync(
    join(paths.stagedMediaPath, `${stagedToken}.png`),
    Buffer.concat([Buffer.from(PIXEL, 'base64'), Buffer.from(mark)]),
  )
  return runCoverCommit(database, {
    stagedToken,
    // Not called while a user is selected, but runCoverCommit requires it.
    localCommit: () => commitStagedProjectCover(projectId, stagedToken),
    // Runs inside the write transaction. A test can pass a function that throws to make exactly
    // this step fail.
    replacePointer: (connection, url) => replaceCover(connection, projectId, url).previous,
  })
}
const coverOf = (id: string) => database.read((connection) => getProject(connection, id))?.coverUrl ?? null
const rows = (sql: string) => database.read((connection) => connection.prepare(sql).pluck().all())
const uploads = () => rows('SELECT storage_key FROM media_upload_queue')
const deletions = () => rows('SELECT dedupe_key FROM cloud_deletion_outbox')

test('two novels share a picture until the last of them lets it go', async () => {
  const [tides, ebb] = novels as [string, string]
  await commit(tides, 'lighthouse')
  await commit(ebb, 'lighthouse')
  const url = coverOf(tides)!
  const key = parseR2PointerKey(url)!
  expect(coverOf(ebb)).toBe(url)
  // Both commits had the same bytes and so the same key, which leaves one row in the queue, not
  // two.
  expect(uploads()).toEqual([key])
  expect(readdirSync(paths.stagedMediaPath)).toEqual([])

  await commit(tides, 'harbour')
  // The commit tried to reclaim the lighthouse, but the second novel still counts as one
  // reference.
  expect(existsSync(getLocalR2CachePath(key))).toBe(true)
  // A novel in the recycle bin may come back, and then it wants its cover.
  await database.enqueueWrite((connection) => deleteProject(connection, ebb))
  await deleteMediaIfUnreferenced(database, url)
  expect([existsSync(getLocalR2CachePath(key)), deletions()]).toEqual([true, []])

  // Now neither novel counts. The references fall to 0, so the upload is forgotten, the deletion
  // queued and the file removed.
  await database.enqueueWrite((connection) => connection.exec('UPDATE projects SET permanently_deleted = 1'))
  await deleteMediaIfUnreferenced(database, url)
  expect([existsSync(getLocalR2CachePath(key)), deletions()]).toEqual([false, [key]])
  expect(uploads()).not.toContain(key)
})

test('a character that went to the bin with its novel still has its picture when both come back', async () => {
  const [tides, ebb] = novels as [string, string]
  await commit(tides, 'Anna')
  const url = coverOf(tides)!
  // The character gets the same address and goes to the bin in the same call as its novel. The
  // reference count finds such an asset by comparing its deletion time with that of a novel that
  // can still be restored.
  await database.enqueueWrite((connection) => {
    connection
      .prepare(
        `INSERT INTO assets (id, project_id, type, name, cover_image, created_at, updated_at)
         VALUES ('anna', ?, 'character', 'Anna', ?, 0, 0)`,
      )
      .run(ebb, url)
    deleteProject(connection, { id: ebb, deleteAssociatedAssets: true })
  })
  // The first novel lets go while the only other holder is in the bin. Were the binned character
  // not counted, its file would be gone before the restore.
  await commit(tides, 'harbour')
  await database.enqueueWrite((connection) => restoreProject(connection, ebb))
  expect(rows('SELECT cover_image FROM assets WHERE deleted_at IS NULL')).toEqual([url])
  expect([existsSync(getLocalR2CachePath(parseR2PointerKey(url)!)), deletions()]).toEqual([true, []])
})

test('a picture that comes back takes its deletion from the queue', async () => {
  const [tides] = novels as [string]
  await commit(tides, 'storm')
  const key = parseR2PointerKey(coverOf(tides)!)!
  // Nothing shows the storm any more, so its upload row gives way to a deletion.
  await commit(tides, 'calm')
  expect(deletions()).toEqual([key])
  await commit(tides, 'storm')
  // The same bytes give the same key again. The calm picture has lost its upload row by now, so
  // the storm is alone in the queue.
  expect(uploads()).toEqual([key])
  // The list is not empty here, because the calm picture has just been queued for deletion.
  expect(deletions()).not.toContain(key)
})

test('without room in the cloud a cover waits for some, and its author hears of it', async () => {
  const [tides] = novels as [string]
  // Leaves 60 bytes of room, less than the picture and its mark take up.
  setAuthoritativeUsage(GB - 60, GB)
  expect(await commit(tides, 'four')).toEqual({ overQuota: true })
  // Being over quota is only reported: the cover is written and its upload queued all the same.
  expect(uploads()).toEqual([parseR2PointerKey(coverOf(tides)!)])
  await database.enqueueWrite((connection) => patchAppPreferences(connection, { cloudSyncEnabled: false }))
  // The usage is as high as before, but with sync off the quota is not consulted.
  expect(await commit(tides, 'five')).toEqual({ overQuota: false })
})

test('a cover that cannot be written leaves the old one, and the picked picture for another try', async () => {
  const [tides] = novels as [string]
  await commit(tides, 'old')
  const url = coverOf(tides)
  const cached = () =>
    readdirSync(join(paths.mediaCachePath, 'r2')).filter((name) => /^[0-9a-f]{64}\.png$/.test(name))
  // Earlier tests left pictures in the shared cache, so only a comparison of before and after
  // tells anything.
  const before = cached()
  // Throws after the new file has reached the cache, so runCoverCommit has to take that file away
  // again.
  const failing = commit(tides, 'new', () => {
    throw new Error('disk full')
  })
  await expect(failing).rejects.toThrow('Local data write failed.')
  expect(coverOf(tides)).toBe(url)
  // The staged file is discarded only after the pointer is written, a step this commit never
  // reaches.
  expect(readdirSync(paths.stagedMediaPath)).toHaveLength(1)
  expect(cached()).toEqual(before)
})

test('of two covers chosen at the same time the one that loses goes as well', async () => {
  const [tides] = novels as [string]
  await commit(tides, 'old')
  // The two pictures have different keys, so their operations do not wait for each other.
  // Whichever transaction comes second reads the first one's address as its previous cover and
  // reclaims it.
  await Promise.all([commit(tides, 'chosen here'), commit(tides, 'chosen there')])
  expect(uploads()).toEqual([parseR2PointerKey(coverOf(tides)!)])
  // One deletion is for the old cover, the other for the chosen one that was overwritten.
  expect(deletions()).toHaveLength(2)
})

test('both spellings of an address are references to one object', async () => {
  await database.writeTransaction((connection) => {
    updateProjectCover(connection, novels[0]!, 'quillvane-media://r2/images/anna/x.png')
    updateProjectCover(connection, novels[1]!, 'quillvane-media://r2/images%2Fanna%2Fx.png')
  })
  const count = (excluded?: string) =>
    database.read((connection) =>
      countPointerReferences(connection, 'quillvane-media://r2/images%2Fanna%2Fx.png', excluded),
    )
  // Both novels match although each stores another spelling. Leaving out the first takes the count
  // from 2 to 1.
  expect([count(), count(novels[0])]).toEqual([2, 1])
})

test('work on one object never overlaps, whatever becomes of it', async () => {
  const log: string[] = []
  const work = (name: string, key: string, fails = false) =>
    withMediaObjectOperation(database, key, async () => {
      log.push(`${name} begins`)
      await new Promise((resolve) => setTimeout(resolve, 5))
      log.push(`${name} ends`)
      if (fails) throw new Error(name)
      return name
    })
  // The first two share a key and the third has its own. The first fails on purpose, so the
  // results are collected with allSettled, which does not reject.
  const results = await Promise.allSettled([work('a', 'x', true), work('b', 'x'), work('c', 'y')])
  expect(results.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled'])
  // The second waits for the first to settle, and its failure does not break the chain.
  expect(log.indexOf('b begins')).toBeGreaterThan(log.indexOf('a ends'))
  // Another key means another chain, so this one starts within the 5 ms that the first takes.
  expect(log.indexOf('c begins')).toBeLessThan(log.indexOf('a ends'))
})
