/*
 * Runs purges against an in-memory database and real files in a temporary folder, and checks which
 * rows, files and sync records are left. Each test gets a fresh database, while the folder and the
 * chosen account are shared by all of them. Crashes and restores at awkward moments are staged by
 * replacing single novel ports; those ports are disconnected again before the next test, so that
 * no staged failure leaks into it.
 */
import { existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { mediaUrl, objectUrl } from '../../../shared/media/index.ts'
import {
  accountRuntime,
  configureDataProfile,
  LocalDatabase,
  selectAccountDataPaths,
} from '../../runtime/index.ts'
import { type MediaObjectKey, patchAppPreferences } from '../../shell/index.ts'
import { bindVaultOwner, enqueueMediaUpload } from '../../sync/outbox/index.ts'
import { createChapter } from '../chapters/index.ts'
import { disposeChapterDocumentServices, setChapterTombstoneHandler } from '../documents/index.ts'
import { connectNovelPorts } from '../ports.ts'
import { createProject, deleteProject, restoreProject, updateProjectCover } from '../projects/index.ts'
import { emptyRecycleBin } from './handlers.ts'
import { finishPurges, purgeProject } from './purge-project.ts'

/**
 * The profile and the account are set before the paths are asked for, since the tests build their
 * file names from these paths.
 */
const folder = mkdtempSync(join(tmpdir(), 'purge-'))
configureDataProfile(false, folder)
accountRuntime.select('anna')
const paths = selectAccountDataPaths('anna')
afterAll(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))

let database: LocalDatabase
beforeEach(() => {
  database = new LocalDatabase(':memory:')
  // The vault has an owner and sync is on, because the first test expects a deletion to be queued
  // for the cloud.
  database.read((connection) => {
    bindVaultOwner(connection, 'anna')
    patchAppPreferences(connection, { cloudSyncEnabled: true })
  })
})
/**
 * Does nothing until a test sets a handler, so that the clean-up can call it after every test.
 */
let stopListening = () => {}
afterEach(() => {
  stopListening()
  disposeChapterDocumentServices()
  database.close()
})

/**
 * With raw() each row is an array of its columns, which is why the expectations compare nested
 * arrays.
 */
const sql = (text: string, ...values: unknown[]) =>
  database.read((connection) =>
    connection
      .prepare(text)
      .raw()
      .all(...values),
  )
const write = (text: string) => database.read((connection) => connection.exec(text))
const create = (title: string) => database.read((connection) => createProject(connection, { title }).id)
const recycle = (id: string) => database.read((connection) => deleteProject(connection, id))
const titles = () => sql('SELECT title FROM projects ORDER BY title').flat()

test('a purged novel leaves only what others use, and the word to the cloud', async () => {
  const id = create('Tides')
  // The asset goes to the first of the novels that use it.
  const [home] = [create('Ebb'), create('Flow')].sort() as [string]
  const chapterId = database.read((connection) => {
    // This address stands for the cover file created further down, in the novel's own folder.
    const cover = mediaUrl('project', `${id}/covers/cover.png`)
    updateProjectCover(connection, id, cover)
    return createChapter(connection, { projectId: id }).id
  })
  // Nobody has sent it yet.
  const picture: MediaObjectKey = `images/anna/${'a'.repeat(64)}.png`
  const about = { ext: 'png', contentHash: 'a'.repeat(64), sizeBytes: 1, contentType: 'image/png' }
  database.read((db) => enqueueMediaUpload(db, { storageKey: picture, cachePath: '', ...about }))
  // The asset 'wreck' is linked to all three novels and must outlive this one; 'rope' is linked to
  // none and must go with it. The event details of 'wreck' point to a chapter that is about to be
  // deleted.
  write(`
    INSERT INTO assets (id, project_id, type, name, cover_image, created_at, updated_at) VALUES
      ('wreck', '${id}', 'event', '', '${mediaUrl('asset', 'wreck/images/a.png')}', 0, 0), ('rope', '${id}', 'item', '', '${objectUrl(picture)}', 0, 0);
    INSERT INTO asset_event_details (asset_id, source_chapter_id, created_at, updated_at) VALUES ('wreck', '${chapterId}', 0, 0);
    INSERT INTO project_assets (project_id, asset_id, created_at, updated_at)
      SELECT id, 'wreck', 0, 0 FROM projects;
  `)
  // One file for each fate: the cover and the recovery spool lie in the novel's folder, the shared
  // picture in that of its asset. They are empty, as only their existence counts.
  const files = {
    cover: join(paths.projectsPath, id, 'assets', 'covers', 'cover.png'),
    shared: join(paths.assetsPath, 'wreck', 'images', 'a.png'),
    spool: join(paths.projectsPath, id, 'recovery', 'yjs', 'corrupt', 'a.update'),
  }
  for (const file of Object.values(files)) {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, '')
  }
  // Still on the shelf, so the purge has to refuse before it notes or deletes anything.
  await expect(purgeProject(database, id)).rejects.toThrow('Refusing to purge a live project')
  recycle(id)
  const closed: string[] = []
  stopListening = setChapterTombstoneHandler((tombstone) => closed.push(tombstone.chapterId))

  // The spaces around the id have to be taken off; looked up with them, the novel would not be
  // found and the answer would be false.
  expect(await purgeProject(database, ` ${id} `)).toEqual({ purged: true })
  expect(titles()).toEqual(['Ebb', 'Flow'])
  // The asset has moved to the novel with the lower id, and its link to the deleted chapter is
  // empty.
  expect(
    sql('SELECT id, project_id, source_chapter_id FROM assets JOIN asset_event_details ON id = asset_id'),
  ).toEqual([['wreck', home, null]])
  expect(sql('SELECT count(*) FROM assets')).toEqual([[1]])
  expect(closed).toEqual([chapterId])
  expect(Object.entries(files).map(([name, file]) => [name, existsSync(file)])).toEqual([
    ['cover', false],
    ['shared', true],
    ['spool', false],
  ])
  // Waiting changes of the novel and its chapter are dropped; a single deletion takes their place
  // in the other outbox.
  expect(
    sql('SELECT DISTINCT entity_table FROM sync_operations WHERE entity_id IN (?, ?)', id, chapterId),
  ).toEqual([])
  expect(sql('SELECT dedupe_key, display_title FROM cloud_deletion_outbox')).toEqual([[id, 'Tides']])
  // The picture of 'rope' was never sent, and nothing shows it now, so its upload is forgotten.
  expect(sql('SELECT storage_key FROM media_upload_queue')).toEqual([])
  // The row is gone by now, which is an answer of false and not an error.
  expect(await purgeProject(database, id)).toEqual({ purged: false })
})

test('a novel that came back while its conversations were being ended stays', async () => {
  const id = create('Tides')
  recycle(id)
  // The restore happens inside the port, after the purge has noted the novel and before it
  // deletes. It clears deleted_at and raises the version, so neither matches the note any more.
  const disconnect = connectNovelPorts({
    listProjectSessionRoots: () => ['session'],
    revokeAndDrainSessionTree: async () => database.read((connection) => restoreProject(connection, id)),
  })
  expect(await purgeProject(database, id).finally(disconnect)).toEqual({ purged: false })
  expect(titles()).toEqual(['Tides'])
})

test('emptying the bin says what could not be deleted', async () => {
  const ids = ['Ebb', 'Flow', 'Tides'].map(create)
  for (const id of ids) recycle(id)
  // Only 'Flow' throws, inside the transaction that would delete it. Wherever it stands in the
  // list, the other two must go.
  const disconnect = connectNovelPorts({
    deleteRevokedProjectSessions: (_connection, id) => {
      if (id === ids[1]) throw new Error('Project gained an unrevoked session; retry purge.')
    },
  })
  expect(await emptyRecycleBin(database).finally(disconnect)).toEqual({ purged: 2, failed: 1 })
  expect(titles()).toEqual(['Flow'])
})

// The first break comes before the deleting transaction, so the row is still there; the second
// comes after it, when only files remain to be removed. At the next start the first purge is run
// again, while the second goes on from its noted pictures.
test.each([
  ['while its conversations end', 'revokeAndDrainSessionTree', ['Tides']],
  ['before its files are gone', 'forgetAttachments', []],
] as const)('a novel whose deletion broke off %s is gone after the next start', async (_when, port, left) => {
  const id = create('Tides')
  const cover = join(paths.projectsPath, id, 'assets', 'covers', 'cover.png')
  database.read((connection) =>
    updateProjectCover(connection, id, mediaUrl('project', `${id}/covers/cover.png`)),
  )
  mkdirSync(dirname(cover), { recursive: true })
  writeFileSync(cover, '')
  recycle(id)
  // One session root is listed because without any the first port would never be called.
  const disconnect = connectNovelPorts({
    listProjectSessionRoots: () => ['session'],
    [port]: () => Promise.reject(new Error('The program was killed.')),
  })
  // The ports are disconnected as soon as the purge fails, so finishPurges below meets no staged
  // failure.
  await expect(purgeProject(database, id).finally(disconnect)).rejects.toThrow('killed')
  // The cover is still on disk in both cases, as files are removed last.
  expect([titles(), existsSync(cover)]).toEqual([left, true])
  await finishPurges(database)
  expect([titles(), existsSync(cover)]).toEqual([[], false])
})

test('a novel that its author has brought back meanwhile has its conversations at once, and is not deleted at the next start', async () => {
  const id = create('Tides')
  recycle(id)
  const revived: string[] = []
  // The living session gets into the note, which is committed before the deletion throws. So the
  // restore can learn from the note which conversations to revive.
  const disconnect = connectNovelPorts({
    listLivingSessionRoots: () => ['session'],
    reviveSessionTrees: (_connection, sessions) => void revived.push(...sessions),
    deleteRevokedProjectSessions: () => {
      throw new Error('The program was killed.')
    },
  })
  // Disconnected only at the end, because the restore below still has to reach reviveSessionTrees.
  onTestFinished(disconnect)
  await expect(purgeProject(database, id)).rejects.toThrow()
  // Finds the stored notes by the novel's id in their JSON. The path '$[#]' appends an element, so
  // a damaged entry now follows the good one, and the good one must still be read.
  const notes = `(SELECT value_json FROM user_settings WHERE value_json LIKE '%${id}%')`
  write(
    `UPDATE user_settings SET value_json = json_insert(value_json, '$[#]', 'damaged') WHERE value_json = ${notes}`,
  )
  database.read((connection) => restoreProject(connection, id))
  expect(revived).toEqual(['session'])
  // Run once with the novel on the shelf and once after it is back in the bin: the note of the
  // first deletion must not count for the second.
  await finishPurges(database)
  recycle(id)
  await finishPurges(database)
  expect(titles()).toEqual(['Tides'])
})
