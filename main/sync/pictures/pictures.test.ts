/*
 * Tests the picture cycle with two computers on one test cloud: desk chooses and removes covers,
 * and train shows what another computer gets to see. All tests share the cloud and one picture,
 * while the computers and the novel are made anew for each. Rows and pictures are synced by
 * separate calls, and many tests depend on their order, since a cover travels with the rows and a
 * deletion waits until the rows have been sent.
 */
import { createHash } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { Code, ConnectError } from '@connectrpc/connect'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { objectUrl } from '../../../shared/media/index.ts'
import { createProject, updateProjectCover, withMediaObjectOperation } from '../../novel/index.ts'
import { systemEnv } from '../../runtime/index.ts'
import { type MediaObjectKey, patchAppPreferences } from '../../shell/index.ts'
import {
  bindVaultOwner,
  enqueueMediaObjectDeletion,
  enqueueMediaUpload,
  recordEntityUpdate,
} from '../outbox/index.ts'
import { SyncedComputer } from '../synced-computer.ts'
import { runPictureCycle } from './cycle.ts'

const folder = mkdtempSync(join(tmpdir(), 'pictures-'))
/**
 * Takes just the file name, so the account's folder in the key need not exist on disk.
 */
const cachePathOf = (key: string) => join(folder, basename(key))
const picture = Buffer.from('a lighthouse')
const contentHash = createHash('sha256').update(picture).digest('hex')

let cloud: TestCloud
let key: MediaObjectKey
let desk: SyncedComputer
let train: SyncedComputer
let projectId: string
beforeAll(async () => {
  cloud = await TestCloud.start()
  // The name is the hash of the bytes, from which checkPictures later reads contentHash back.
  key = `images/${cloud.userId}/${contentHash}.png`
})
afterAll(async () => {
  await cloud.stop()
  rmSync(folder, { recursive: true })
})

/** A novel that both computers have. */
beforeEach(async () => {
  const { cloud: switches } = cloud.backend
  // The cloud outlives a test, so whatever an earlier one changed is put back: the picture, the
  // outage and the storage limit.
  switches.beginDataset(cloud.userId)
  switches.losePicture(cloud.userId, key)
  switches.isOut = () => false
  switches.storageLimitBytes = 1e9
  desk = new SyncedComputer(cloud)
  train = new SyncedComputer(cloud)
  projectId = await desk.do((db) => {
    bindVaultOwner(db, cloud.userId)
    patchAppPreferences(db, { cloudSyncEnabled: true })
    return createProject(db, { title: 'Tides', language: 'en-US' }).id
  })
  // Desk goes first, or train would find no novel to fetch.
  await desk.syncRows()
  await train.syncRows()
})

const syncPictures = () => runPictureCycle(desk.session, { db: desk.db, cachePathOf })
const novelIn = (computer: SyncedComputer) =>
  computer.all("SELECT title, coalesce(cover_url, '') AS cover FROM projects")[0]
/**
 * Asked through train, so the answer comes from the cloud and not from what desk has noted.
 */
const inCloud = async () => (await train.session.pictures.inspect([key])).get(key)

async function chooseCover(): Promise<void> {
  writeFileSync(cachePathOf(key), picture)
  await desk.do((db) => {
    updateProjectCover(db, projectId, objectUrl(key))
    const upload = { storageKey: key, contentHash, ext: 'png', contentType: 'image/png' }
    // The folder has moved since.
    enqueueMediaUpload(db, { ...upload, cachePath: '/elsewhere/a.png', sizeBytes: picture.length })
  })
}

const removeCover = () =>
  desk.do((db) => {
    // Both happen in one call of do. The deletion is merely queued here; the cycle decides later
    // whether the picture may go.
    enqueueMediaObjectDeletion(db, { storageKey: key })
    updateProjectCover(db, projectId, null)
  })

test('a cover that is chosen while the cloud is out of reach is on the other computer afterwards', async () => {
  await chooseCover()
  cloud.backend.cloud.isOut = (method) => method.startsWith('images/')
  // A broken line counts as no attempt, so even seven failures do not use up the upload.
  for (let attempt = 0; attempt < 7; attempt++) await expect(syncPictures()).rejects.toThrow('unavailable')
  cloud.backend.cloud.isOut = () => false
  // Nobody hears of a picture that cannot be had.
  await desk.do((db) => {
    db.exec("UPDATE projects SET title = 'The tide'")
    recordEntityUpdate(db, 'projects', projectId)
  })
  await desk.syncRows()
  await train.syncRows()
  // Train lacks the new title as well: the whole row is held back while its cover is not in the
  // cloud.
  expect(novelIn(train)).toEqual({ title: 'Tides', cover: '' })

  await syncPictures()
  await desk.syncRows()
  await train.syncRows()
  expect(novelIn(train)).toEqual({ title: 'The tide', cover: objectUrl(key) })
  // Fetches from the address itself, which proves that the bytes arrived and not just the row.
  const answer = await fetch(await train.session.pictures.findDownload(key))
  expect(Buffer.from(await answer.arrayBuffer())).toEqual(picture)
})

test('a picture that the cloud has lost goes there again, and one that nothing shows is taken away', async () => {
  await chooseCover()
  await syncPictures()
  cloud.backend.cloud.losePicture(cloud.userId, key)
  expect(await inCloud()).toBe('missing')
  // Forgets that today's check was made; otherwise the next cycle would not look for lost
  // pictures.
  await desk.do((db) => db.exec('DELETE FROM sync_replica_scan_state'))
  await syncPictures()
  expect(await inCloud()).toBe('available')

  await removeCover()
  // The removal is still an unsent operation on projects, so areRowsInLine holds the deletion
  // back.
  await syncPictures()
  // The other computer still shows it.
  expect(await inCloud()).toBe('available')
  await desk.syncRows()
  await syncPictures()
  expect(await inCloud()).toBe('missing')
})

test('where there is no room the picture waits for its author, and everything else goes on', async () => {
  await chooseCover()
  cloud.backend.cloud.storageLimitBytes = 0
  // Unlike a broken line, a lack of room counts against the picture, and after these attempts it
  // is given up as failed.
  for (let attempt = 0; attempt < 5; attempt++) await expect(syncPictures()).rejects.toThrow('storage-limit')
  const uploads = 'SELECT status, failure_code AS failure FROM media_upload_queue'
  expect(desk.all(uploads)).toEqual([{ status: 'failed', failure: 'storage-limit' }])
  cloud.backend.cloud.storageLimitBytes = 1e9
  // Once the upload is given up, it no longer holds the row back: train hears of the cover before
  // the picture is there.
  await desk.syncRows()
  await train.syncRows()
  expect(novelIn(train)).toMatchObject({ cover: objectUrl(key) })
  // There is room again, which is no help to a picture that failed for another reason.
  desk.all(`INSERT INTO media_upload_queue SELECT 'images/other', cache_path, ext, content_hash, size_bytes, content_type,
    'failed', attempts, created_at, updated_at, 'invalid' FROM media_upload_queue RETURNING 1`)
  // The cycle sees room for the upload and revives it by itself; the row marked invalid must stay
  // failed.
  await syncPictures()
  expect(await inCloud()).toBe('available')
  expect(desk.all(uploads)).toEqual([
    { status: 'done', failure: null },
    { status: 'failed', failure: 'invalid' },
  ])
})

test.each(['is empty', 'breaks off on its way each time'])(
  'a picture that %s holds up no other one',
  async (trouble) => {
    const isEmpty = trouble === 'is empty'
    const other: MediaObjectKey = `images/${cloud.userId}/${'0'.repeat(64)}.png`
    writeFileSync(cachePathOf(other), isEmpty ? '' : 'a buoy')
    const about = { contentHash: '0'.repeat(64), ext: 'png', contentType: 'image/png', sizeBytes: 6 }
    // Queued at time 0, the troubled picture comes before the good one, so the good one shows that
    // the loop went on.
    const earlier = { ...systemEnv, now: () => 0 }
    await desk.do((db) => enqueueMediaUpload(db, { storageKey: other, cachePath: '', ...about }, earlier))
    await chooseCover()
    let sent = 0
    // Breaks only the first transfer of bytes. The postfix increment makes the test true at 0 and
    // false from 1 on, so the second picture gets through.
    cloud.backend.cloud.isOut = (method) => !isEmpty && method.startsWith('images/at/') && sent++ === 0
    await expect(syncPictures()).rejects.toThrow()
    expect(await inCloud()).toBe('available')
    // The troubled picture has one attempt counted and stays pending, while the other is done at
    // its first try.
    expect(desk.all('SELECT status, attempts FROM media_upload_queue ORDER BY created_at')).toEqual([
      { status: 'pending', attempts: 1 },
      { status: 'done', attempts: 0 },
    ])
  },
)

test('a cover that its author has taken away while sync was off goes from the cloud once it is on', async () => {
  await chooseCover()
  await syncPictures()
  await desk.syncRows()
  await desk.do((db) => patchAppPreferences(db, { cloudSyncEnabled: false }))
  await removeCover()
  await desk.do((db) => patchAppPreferences(db, { cloudSyncEnabled: true }))
  // The removal made while sync was off has not been sent yet, so this cycle must leave the
  // picture alone.
  await syncPictures()
  expect(await inCloud()).toBe('available')
  await desk.syncRows()
  await syncPictures()
  expect(await inCloud()).toBe('missing')
})

test('a deletion that the cloud refuses keeps no other one back, and is tried again later', async () => {
  await chooseCover()
  await syncPictures()
  const earlier = { ...systemEnv, now: () => 0 }
  // Due since time 0, it is meant to be tried before the cover's deletion and so to meet the
  // refusal.
  await desk.do((db) => enqueueMediaObjectDeletion(db, { storageKey: 'images/somebody-else/a.png' }, earlier))
  await removeCover()
  await desk.syncRows()
  const refusal = new ConnectError('not yours', Code.PermissionDenied)
  // Refuses one call; the next one reaches the real cloud.
  vi.spyOn(desk.session.pictures, 'remove').mockRejectedValueOnce(refusal)
  await expect(syncPictures()).rejects.toThrow('not yours')
  expect(await inCloud()).toBe('missing')
  // Only the refused deletion is left, with one attempt and a time for the next; the cover's own
  // was completed.
  expect(desk.all('SELECT attempts, next_attempt_at > 0 AS waits FROM cloud_deletion_outbox')).toEqual([
    { attempts: 1, waits: 1 },
  ])
})

test('nobody gets the pictures of another account, nor any without a proof', async () => {
  await chooseCover()
  await syncPictures()
  // The same file name under another account: a valid proof of one's own does not open it.
  const other = key.replace(cloud.userId, 'somebody-else')
  await expect(train.session.pictures.findDownload(other)).rejects.toThrow('403')
  // Sent without an authorization header, for a key that does exist.
  const answer = await fetch(`${cloud.backend.addresses.LARKSPINDLE_API_URL}/images/download-url`, {
    method: 'POST',
    body: JSON.stringify({ key }),
  })
  expect(answer.status).toBe(401)
})

test('a picture that is chosen again while the cloud still deletes it is there in the end', async () => {
  await chooseCover()
  await syncPictures()
  await removeCover()
  await desk.syncRows()
  let chosen: Promise<void> | undefined
  // The hook is asked when the call reaches the cloud, so the new choice starts while
  // deletePicture is still at work. It cannot be awaited in the hook, which answers at once, and
  // is therefore kept in chosen.
  cloud.backend.cloud.isOut = (method) => {
    if (method === 'DeleteMediaObject') chosen = withMediaObjectOperation(desk.db, key, chooseCover)
    return false
  }
  await syncPictures()
  await chosen
  await syncPictures()
  expect(await inCloud()).toBe('available')
  // With the rows sent, deletions may run again; a leftover one must not take the new picture
  // away.
  await desk.syncRows()
  await syncPictures()
  expect(await inCloud()).toBe('available')
})

test('a picture that is chosen again while the cloud takes its time to delete it goes there afterwards', async () => {
  await chooseCover()
  await syncPictures()
  await removeCover()
  await desk.syncRows()
  // Keeps the picture in the state deleting until end is called.
  const end = cloud.backend.cloud.deletePicturesSlowly()
  await syncPictures()
  await chooseCover()
  // Does not throw: the upload steps aside while the cloud deletes, and stays in the queue.
  await syncPictures()
  expect(await inCloud()).toBe('deleting')
  end()
  // The state is no longer deleting, so the waiting upload goes through and closes the old
  // deletion with it.
  await syncPictures()
  expect(await inCloud()).toBe('available')
  await desk.syncRows()
  await syncPictures()
  expect(await inCloud()).toBe('available')
})

test.each(['images/upload-url', 'images/confirm', 'InspectMediaReplica', 'DeleteMediaObject'])(
  'whoever signs out during "%s" finds everything as it was',
  async (call) => {
    await chooseCover()
    // A deletion comes about only for a picture that is already in the cloud and whose removal has
    // been sent.
    if (call === 'DeleteMediaObject') {
      await syncPictures()
      await removeCover()
      await desk.syncRows()
    }
    // It was tried before, and now once more.
    cloud.backend.cloud.isOut = (method) => ['images/upload-url', 'DeleteMediaObject'].includes(method)
    await expect(syncPictures()).rejects.toThrow()
    // The failed cycle had already made the daily check, and without this the next one would not
    // call InspectMediaReplica.
    if (call === 'InspectMediaReplica') desk.all('DELETE FROM sync_replica_scan_state RETURNING 1')
    const stored = () =>
      ['media_upload_queue', 'cloud_deletion_outbox', 'sync_run_state', 'sync_replica_scan_state'].map(
        (table) => desk.all(`SELECT * FROM ${table}`),
      )
    // Whole rows are compared, so a raised count of attempts or a changed time would show as well.
    const before = stored()
    // Ends the session in the middle of the call but lets the call itself succeed, so it is the
    // check before the next write that has to stop the cycle.
    cloud.backend.cloud.isOut = (method) => {
      if (method === call) desk.session.revoke()
      return false
    }
    await expect(syncPictures()).rejects.toThrow('has ended')
    expect(stored()).toEqual(before)
  },
)
