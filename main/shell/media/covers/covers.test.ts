/*
 * Runs the life of a cover against real files in one signed-in account folder: a picture is
 * staged, committed or prepared for the object store, shown through `answerMediaRequest`, and
 * deleted or swept. The tests run in order and share that folder, one drawn picture, the selected
 * account and the active media session. A test that changes the account or the session therefore
 * puts it back, and files left by one test are still there for the next.
 */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { crc32 } from 'node:zlib'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { thumbnailUrl } from '../../../../shared/media/index.ts'
import { selectAccountDataPaths } from '../../../runtime/index.ts'
import { MAX_IMAGE_BYTES } from '../limits.ts'
import { assertPathInside } from '../media-paths.ts'
import { answerMediaRequest } from '../media-scheme.ts'
import { draw, signInOnDisk } from '../test-pictures.ts'
import { commitStagedProjectCover, prepareImportedCoverToR2, removeOwnedMedia } from './covers.ts'
import { setActiveAccountMediaSessionManager } from './media-session.ts'
import { getLocalR2CachePath, parseR2PointerKey } from './object-cache.ts'
import { discardStagedImage, stageUploadedImage, sweepStaleStagedMedia } from './staged-images.ts'
import { enqueueThumbnailGeneration, scheduleThumbnailForOriginal } from './thumbnails.ts'

const { folder, paths, dispose } = signInOnDisk('anna')
afterAll(dispose)

/**
 * Filled only when the tests start, so the `test.each` tables, which are built earlier, can't use
 * it. The default argument of `pick` can, because it is read at each call.
 */
let picture: Buffer
beforeAll(async () => {
  picture = await draw(600, 900).png().toBuffer()
})

/**
 * Writes the bytes under `name` and stages them as if the author had chosen that file. The
 * extension in `name` matters, since staging checks it before it looks at the content.
 */
function pick(name: string, bytes: Uint8Array = picture) {
  const path = join(folder, name)
  writeFileSync(path, bytes)
  return stageUploadedImage('project-cover', async () => path)
}
const ask = (url: string) => answerMediaRequest(new URL(url))
/**
 * An answer without a body becomes an empty string, which is what the table of addresses expects
 * beside a bare 404.
 */
const textOf = ({ body }: { body?: Uint8Array }) => Buffer.from(body ?? []).toString()

test('a picked picture can be seen, becomes a cover, and leaves nothing behind', async () => {
  const staged = (await pick('Cover.PNG'))!
  expect(staged).toMatchObject({
    token: expect.stringMatching(/^[0-9a-f]{32}$/),
    mimeType: 'image/png',
    rendererUrl: `quillvane-media://staged/${staged.token}.png`,
  })
  expect((await ask(staged.rendererUrl)).body).toEqual(picture)

  // Committing copies the staged file and leaves it in place, so one token works twice. Each copy
  // gets a fresh UUID as its name, hence two addresses.
  const [url, again] = [
    await commitStagedProjectCover('novel', staged.token),
    await commitStagedProjectCover('novel', staged.token),
  ]
  expect(again).not.toBe(url)
  await discardStagedImage(staged.token)
  expect((await ask(staged.rendererUrl)).status).toBe(404)
  await expect(commitStagedProjectCover('novel', staged.token)).rejects.toThrow('Staged image not found.')

  const file = join(paths.projectsPath, 'novel/assets/covers', url.split('/').at(-1)!)
  // The commit queued this thumbnail without waiting for it. Asking again joins the pending job,
  // or makes the thumbnail anew if it is done. Without the wait the next request could be answered
  // with the full PNG.
  await scheduleThumbnailForOriginal(file)
  const small = await ask(thumbnailUrl(url))
  // The shorter side becomes 256 and the other follows: 600 by 900 scaled by 256/600 gives 256 by
  // 384.
  expect(await sharp(small.body).metadata()).toMatchObject({ format: 'webp', width: 256, height: 384 })

  // A project address is only deletable under `covers`, so the same file name under `images` must
  // leave the cover alone.
  await removeOwnedMedia(url.replace('covers', 'images'))
  expect(existsSync(file)).toBe(true)
  await removeOwnedMedia(url)
  expect(readdirSync(dirname(file)).filter((name) => file.endsWith(name.slice(0, 36)))).toEqual([])
})

/** A PNG that says it has this many pixels a side, and holds none. */
function claiming(side: number): Buffer {
  // A copy, because the other tests still need the shared picture as it was drawn.
  const claim = Buffer.from(picture)
  claim.writeUInt32BE(side, 16)
  claim.writeUInt32BE(side, 20)
  // The checksum of the PNG header covers its type and data, bytes 12 to 28, and follows them at
  // 29. Left stale, it could get the file refused as damaged and not for its size.
  claim.writeUInt32BE(crc32(claim.subarray(12, 29)), 29)
  return claim
}

// Opening a pipe that nobody writes to blocks, so staging has to refuse it from `stat`, before it
// reads. The timeout turns a hang into a failure.
test('a pipe that is called a picture is not waited for', { timeout: 10_000 }, async () => {
  const path = join(folder, 'endless.png')
  execFileSync('mkfifo', [path])
  await expect(stageUploadedImage('project-cover', async () => path)).rejects.toThrow(
    'Unsupported image format.',
  )
})

test('no page has to draw a picture of more pixels than it can hold', async () => {
  // 30,000 a side makes 900 million pixels and is refused; 12,000 makes 144 million and passes.
  // The pixel limit has to stay between the two.
  await expect(pick('vast.png', claiming(30_000))).rejects.toThrow('Unsupported image format.')
  expect(await pick('phone.png', claiming(12_000))).not.toBeNull()
})

// Each row stops at a different check: the extension, then the content, then the size. The size is
// compared before any byte is read, so a file of zeros one byte over the limit is called too
// large, not unsupported.
test.each([
  ['notes.txt', Buffer.from('x'), 'Unsupported image format.'],
  ['notes.png', Buffer.from('not a picture'), 'Unsupported image format.'],
  ['huge.jpg', Buffer.alloc(MAX_IMAGE_BYTES + 1), 'Image file is too large. Maximum size is 15 MB.'],
])('%s is no cover', async (name, bytes, reason) => {
  await expect(pick(name, bytes)).rejects.toThrow(reason)
})

test('a cover that was begun for one account is not kept with the next', async () => {
  const { token } = (await pick('late.png'))!
  // Not awaited on purpose. The call takes the account's paths before its first wait, so the
  // switch on the next line comes while the copy is still under way.
  const committed = commitStagedProjectCover('left', token)
  const next = selectAccountDataPaths('ben')
  await committed
  // The selection outlives this test, and the later ones expect anna's folders.
  selectAccountDataPaths('anna')
  expect([paths, next].map(({ projectsPath }) => existsSync(join(projectsPath, 'left')))).toEqual([
    true,
    false,
  ])
})

test('a cancelled choice stages nothing', async () => {
  const before = readdirSync(paths.stagedMediaPath)
  expect(await stageUploadedImage('project-cover', async () => undefined)).toBeNull()
  expect(readdirSync(paths.stagedMediaPath)).toEqual(before)
})

test('what was picked but not used goes after a day, and so does half a copy', async () => {
  const [old, fresh] = [(await pick('old.png'))!, (await pick('fresh.png'))!]
  const age = (token: string, hours: number) => {
    const at = Date.now() / 1000 - hours * 3600
    // `utimesSync` takes seconds, while `Date.now()` counts milliseconds.
    utimesSync(join(paths.stagedMediaPath, `${token}.png`), at, at)
  }
  age(old.token, 25)
  age(fresh.token, 23)
  const copy = getLocalR2CachePath('images/anna/kept.png')
  mkdirSync(dirname(copy), { recursive: true })
  const dayBefore = Date.now() / 1000 - 25 * 3600
  for (const path of [copy, `${copy}.tmp-1`, `${copy}.1.tmp`]) {
    writeFileSync(path, picture)
    utimesSync(path, dayBefore, dayBefore)
  }
  // The three are the old staged picture and the two temporary names, one ending in `.tmp` and one
  // with `.tmp-` in it. The finished copy is just as old but stays, since age counts in that
  // folder only for half-written files.
  expect(await sweepStaleStagedMedia()).toBe(3)
  expect(existsSync(copy)).toBe(true)
  // The test of fetched objects counts the whole files in this cache folder, and this one would be
  // counted too.
  rmSync(copy)
  expect((await ask(fresh.rendererUrl)).status).toBe(200)
})

test('an object is named by its bytes, so two covers with the same ones share a file', async () => {
  const [one, other] = await Promise.all(
    ['one.png', 'other.png'].map(async (name) => prepareImportedCoverToR2((await pick(name))!.token, 'anna')),
  )
  const contentHash = createHash('sha256').update(picture).digest('hex')
  const storageKey = `images/anna/${contentHash}.png`
  expect(one!.upload).toMatchObject({ storageKey, contentHash, ext: 'png', sizeBytes: picture.length })
  expect([other!.url, other!.upload.cachePath]).toEqual([one!.url, one!.upload.cachePath])
  // Preparing only computes names and sizes; the file appears when `writeCache` runs.
  expect(existsSync(one!.upload.cachePath)).toBe(false)

  await one!.writeCache()
  expect(readFileSync(one!.upload.cachePath)).toEqual(picture)
  expect(parseR2PointerKey(one!.url)).toBe(storageKey)
  expect((await ask(one!.url)).status).toBe(200)
  await removeOwnedMedia(one!.url)
  // With the copy gone the object would have to be fetched, and no media session is active here,
  // so the answer is 404.
  expect(await ask(one!.url)).toMatchObject({ status: 404 })
})

// The key is checked after decoding, so an encoded `..` is caught. A broken percent sequence makes
// decoding throw, which also ends as null.
test.each([
  ['quillvane-media://project/p/covers/x.png', null],
  ['quillvane-media://r2/images%2F..%2Fx.png', null],
  ['quillvane-media://r2/%E0%A4%A', null],
  ['quillvane-media://r2/', null],
  ['quillvane-media://r2/images/anna/x.png', 'images/anna/x.png'],
  ['not an address', null],
])('%s names the object %s', (url, key) => {
  expect(parseR2PointerKey(url)).toBe(key)
})

// Malformed or forbidden addresses get 400, well-formed ones with nothing behind them 404.
// `constructor` is there because every plain object inherits that name, so a careless lookup by
// host would find something.
test.each([
  ['quillvane-media://elsewhere/x', 400, 'Invalid host'],
  ['quillvane-media://constructor/x', 400, 'Invalid host'],
  [`quillvane-media://assistant/${'A'.repeat(64)}.webp`, 400, 'Invalid path'],
  [`quillvane-media://assistant/x/${'a'.repeat(64)}.webp`, 400, 'Invalid path'],
  [`quillvane-media://assistant/${'a'.repeat(64)}.webp`, 400, 'Invalid media request'],
  ['quillvane-media://project/novel/images/x.png', 400, 'Invalid path'],
  ['quillvane-media://asset/anna/covers/x.png', 400, 'Invalid path'],
  ['quillvane-media://project/novel/covers/x.png', 404, ''],
  ['quillvane-media://project/novel/covers/..%2F..%2Fx.png', 400, 'Invalid media request'],
  // Windows would open the console instead of a file.
  ['quillvane-media://project/novel/covers/CON.png', 400, 'Invalid media request'],
  ['quillvane-media://asset/lpt1/images/x.png', 400, 'Invalid media request'],
  ['quillvane-media://r2/%2Fetc', 400, 'Invalid path'],
  ['quillvane-media://r2/images%2Fanna%2Fgone.png', 404, 'Cover unavailable'],
  ['quillvane-media://r2/a..b', 400, 'Invalid path'],
  ['quillvane-media://staged/', 400, 'Invalid path'],
  [`quillvane-media://staged/${'a'.repeat(32)}`, 404, ''],
  // On Windows a backslash would open a folder beside the staged pictures.
  [`quillvane-media://staged/${'a'.repeat(32)}.\\..\\..\\app.sqlite`, 400, 'Invalid media request'],
  [`quillvane-media://staged/${'a'.repeat(32)}.png\\..\\x.png`, 400, 'Invalid media request'],
])('%s is answered %i %s', async (url, status, text) => {
  const answer = await ask(url)
  expect([answer.status, textOf(answer)]).toEqual([status, text])
})

test('a path beside the data folder is not inside it', () => {
  expect(assertPathInside('/data', '/data')).toBe('/data')
  // Both begin with the text `/data`, so comparing prefixes is not enough: the first is a sibling
  // folder, the second resolves to `/x`.
  for (const outside of ['/data-old/x', '/data/../x']) {
    expect(() => assertPathInside('/data', outside)).toThrow('escapes')
  }
})

test('a missing object is fetched once for everybody, and half of one is never kept', async () => {
  let size = picture.length
  let requests = 0
  const server = createServer((_request, response) => {
    requests += 1
    // Without a length, so that only counting can stop it.
    response.write(picture)
    // Zeros fill the answer up to `size` bytes: none for the first object, and enough to pass the
    // image limit by one byte for the second.
    response.end(Buffer.alloc(size - picture.length))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  setActiveAccountMediaSessionManager({
    getCurrentClient: () => ({ requestDownloadUrl: async () => address }) as never,
  })
  const url = 'quillvane-media://r2/images%2Fanna%2Ffetched.png'
  // Both requests miss the cache, and the second joins the fetch that the first began. The request
  // after them is served from disk, so the count stays at one.
  const answers = await Promise.all([ask(url), ask(url)])
  expect(answers.map(({ status }) => status)).toEqual([200, 200])
  expect(requests).toBe(1)
  await ask(url)
  expect(requests).toBe(1)

  size = MAX_IMAGE_BYTES + 1
  expect((await ask('quillvane-media://r2/images%2Fanna%2Fhuge.png')).status).toBe(404)
  const cached = dirname(getLocalR2CachePath('images/anna/huge.png'))
  // Leaves out thumbnails and temporary files, whose names go on after `.png`. What remains is the
  // fetched picture; the oversized one never got its final name.
  expect(readdirSync(cached).filter((name) => !name.includes('.png.'))).toHaveLength(1)
  expect(readdirSync(cached).filter((name) => name.includes('tmp'))).toEqual([])
  setActiveAccountMediaSessionManager(undefined)
  server.close()
})

test('thumbnails are made one after the other, and one that fails holds up no other', async () => {
  mkdirSync(join(folder, 'thumbs'))
  const log: string[] = []
  const job = (name: string, resize: () => Promise<Uint8Array>) =>
    enqueueThumbnailGeneration({ fullPath: name, thumbnailPath: join(folder, 'thumbs', name), resize })
  const draws = (name: string) => async () => {
    log.push(`${name} begins`)
    await new Promise((resolve) => setTimeout(resolve, 10))
    log.push(`${name} ends`)
    return Buffer.from(name)
  }
  const first = job('a', draws('a'))
  // Jobs are known by their thumbnail path, so this one gets the first promise back and its own
  // `resize` never runs.
  const same = job('a', draws('again'))
  const broken = job('b', () => Promise.reject(new Error('damaged')))
  // The damaged job can't reject this, because the queue catches its error, logs it and goes on to
  // the next.
  await Promise.all([first, same, broken, job('c', draws('c'))])
  expect(same).toBe(first)
  expect(log).toEqual(['a begins', 'a ends', 'c begins', 'c ends'])
  expect(readdirSync(join(folder, 'thumbs')).sort()).toEqual(['a', 'c'])
})
