/*
 * Runs the store of assistant pictures against real files: importing and shrinking, refusing unfit
 * input, repairing damage, stopping when the account leaves, and collecting what is no longer
 * used. Pictures are drawn on the spot and go through the real encoder, so an id is the digest of
 * whatever bytes come out. The tests share one folder and leave their pictures in it, so they look
 * for particular names or compare listings instead of expecting an empty folder. File times are
 * set by hand to stand for age.
 */
import { readFileSync, readdirSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { parseAssistantImages } from '../../../shared/media/index.ts'
import { accountRuntime, LocalDatabase } from '../../runtime/index.ts'
import { assistantImages, AssistantImageRepository, collectAssistantImages } from './assistant-images.ts'
import { hasPngAnimation, normalizeAssistantImage } from './normalize-image.ts'
import { draw, signInOnDisk } from './test-pictures.ts'

const { paths, dispose } = signInOnDisk('anna')
const root = paths.assistantImagesPath
const HOUR = 60 * 60 * 1000
afterAll(dispose)

/**
 * Made anew for each test, because a repository is tied to the account generation it was created
 * in.
 */
let repository: AssistantImageRepository
beforeEach(() => {
  repository = assistantImages()
})

// Orientation 6 means a quarter turn, so 4000 by 3000 becomes 3000 by 4000. Fitting the longer
// side into 2048 then gives 3000 * 2048 / 4000 = 1536 for the width. In the name, the slash and
// the line break each become an underscore.
test('a photo taken sideways is kept upright and no larger than a model wants it', async () => {
  const photo = await draw(4000, 3000).jpeg().withMetadata({ orientation: 6 }).toBuffer()
  const image = await repository.import('Harbour/tower\n.jpg', photo)
  expect(image).toMatchObject({ name: 'Harbour_tower_.jpg', width: 1536, height: 2048 })
  const stored = sharp(await repository.read(image.id))
  expect(await stored.metadata()).toMatchObject({ format: 'webp', width: 1536, height: 2048 })
  expect(await repository.describe(image.id)).toEqual(image)
})

// The small picture is not enlarged; the wide one is halved roughly, 1000 * 2048 / 4000 = 512.
test.each([
  ['a small one', () => draw(100, 60).png(), [100, 60]],
  ['a wide one', () => draw(4000, 1000).jpeg(), [2048, 512]],
])('%s keeps its shape', async (_name, picture, [width, height]) => {
  expect(await normalizeAssistantImage(await picture().toBuffer())).toMatchObject({ width, height })
})

/** Two frames, one light and one dark. */
const animated = () => {
  // The buffer holds 16 rows of 8 pixels with 3 bytes each. The first 8 rows are filled with 200
  // and the rest stay 0; pageHeight then splits them into two frames.
  const frames = Buffer.alloc(8 * 16 * 3).fill(200, 0, 8 * 8 * 3)
  return sharp(frames, { raw: { width: 8, height: 16, channels: 3, pageHeight: 8 } })
    .webp()
    .toBuffer()
}

// The reason only has to occur somewhere in the message. An empty file shares its reason with one
// that is too large, and the second row is a single byte over 10 MB.
test.each([
  ['nothing', 'IMAGE_TOO_LARGE', async () => Buffer.alloc(0)],
  ['a file above 10 MB', 'IMAGE_TOO_LARGE', async () => Buffer.alloc(10 * 1024 * 1024 + 1)],
  ['40 megapixels', 'IMAGE_TOO_LARGE', () => draw(8000, 5000).png().toBuffer()],
  ['a text', 'IMAGE_FORMAT_UNSUPPORTED', async () => Buffer.from('once upon a time')],
  ['a GIF', 'IMAGE_FORMAT_UNSUPPORTED', () => draw(10, 10).gif().toBuffer()],
  ['an animated WebP', 'IMAGE_FORMAT_UNSUPPORTED', animated],
  ['a picture cut short', 'png', async () => (await draw(90, 90).png().toBuffer()).subarray(0, 120)],
])('%s is refused with %s', async (_name, reason, picture) => {
  await expect(normalizeAssistantImage(await picture())).rejects.toThrow(reason)
})

test('a PNG moves only when it says so before its image data', () => {
  // An empty chunk of 12 bytes: a zero length, the type, and a zero where the checksum belongs.
  const chunk = (type: string) => Buffer.concat([Buffer.alloc(4), Buffer.from(type), Buffer.alloc(4)])
  const png = (...types: string[]) =>
    Buffer.concat([Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]), ...types.map(chunk)])
  expect(hasPngAnimation(png('IHDR', 'acTL', 'IDAT'))).toBe(true)
  expect(hasPngAnimation(png('IHDR', 'IDAT', 'acTL'))).toBe(false)
  // Fifteen bytes are the signature of 8, the length of 4 and three letters of the type, so
  // reading must stop cleanly in the middle of a chunk header.
  expect(hasPngAnimation(png('IHDR').subarray(0, 15))).toBe(false)
})

test('a picture used twice is stored once, and a damaged file is made whole', async () => {
  const picture = await draw(50, 40).png().toBuffer()
  const first = await repository.import('First', picture)
  const file = repository.path(first.id)
  const whole = readFileSync(file)
  const before = readdirSync(root)
  // An ancient time, so that the later check can tell whether the second import renewed it.
  utimesSync(file, 0, 0)

  const second = await repository.import('', picture)
  expect(second).toEqual({ ...first, name: 'Image' })
  // The second import answers with its own name, but the description on disk is whole and
  // therefore keeps the first one.
  expect(await repository.describe(first.id)).toEqual(first)
  expect(readdirSync(root)).toEqual(before)
  expect(statSync(file).mtimeMs).toBeGreaterThan(Date.now() - HOUR)

  const damaged = Buffer.from(whole)
  // Flipping one bit leaves the length as it was, so only the digest can reveal the damage.
  damaged[damaged.length >> 1]! ^= 1
  writeFileSync(file, damaged)
  await expect(repository.describe(first.id)).rejects.toThrow('IMAGE_REFERENCE_INVALID')
  await repository.import('Third', picture)
  expect(readFileSync(file)).toEqual(whole)

  // Blank text would make JSON.parse fail with a different message, so the expected one shows that
  // the size is checked before the content is read.
  writeFileSync(repository.path(first.id, 'json'), ' '.repeat(4097))
  await expect(repository.describe(first.id)).rejects.toThrow('IMAGE_REFERENCE_INVALID')
})

test('a picture that is gone can not be sent', async () => {
  await expect(repository.describe('a'.repeat(64))).rejects.toThrow('IMAGE_REFERENCE_INVALID')
})

test('the next account gets nothing that an import began for the one before', async () => {
  let isCurrent = true
  const leaving = new AssistantImageRepository(join(root, 'leaving'), () => {
    if (!isCurrent) throw new Error('UNAUTHENTICATED')
  })
  // The import runs up to its first wait before control returns here. The account therefore leaves
  // while the picture is being normalized, and the check after that step throws before anything is
  // written.
  const importing = leaving.import('Late', await draw(400, 400).png().toBuffer())
  isCurrent = false
  await expect(importing).rejects.toThrow('UNAUTHENTICATED')
  expect(readdirSync(root)).not.toContain('leaving')
})

test('a day after its last use a picture goes, unless a message shows it or waits to be sent with it', async () => {
  // Different widths make different bytes and so four separate ids; equal pictures would share one
  // file.
  const [shown, unsent, old, fresh] = await Promise.all(
    [10, 15, 20, 30].map(async (width) => repository.import('x', await draw(width, 9).png().toBuffer())),
  )
  const database = new LocalDatabase(':memory:')
  await database.enqueueWrite((connection) => {
    connection.exec(`
      INSERT INTO ai_assistant_sessions (id, scope_type, title, created_at, updated_at) VALUES ('s', 'global', 't', 0, 0);
      INSERT INTO ai_assistant_messages (id, session_id, sequence, role, status, created_at, updated_at)
        VALUES ('m', 's', 0, 'user', 'done', 0, 0);`)
    const part = connection.prepare(
      `INSERT INTO ai_assistant_message_parts (id, session_id, message_id, ordinal, kind, payload_json, created_at, updated_at)
       VALUES (?, 's', 'm', ?, ?, ?, 0, 0)`,
    )
    // The broken reference is skipped without losing the valid one next to it.
    part.run('a', 0, 'text', JSON.stringify({ text: 'Look', images: [{ id: 'broken' }, shown] }))
    // Only parts of kind text count as showing a picture, so this mention does not keep the old
    // one.
    part.run('b', 1, 'tool', JSON.stringify({ images: [old] }))
    const field = connection.prepare('INSERT INTO unsaved_texts (key, kept_at, json) VALUES (?, 0, ?)')
    field.run('field', JSON.stringify([unsent]))
    // A row whose json is null must be passed over when ids are searched for.
    field.run('sent', null)
  })
  // Its name is not an image id, so the collection has to leave it alone.
  writeFileSync(join(root, 'notes.json'), '')
  // Both files are aged, since the collection judges each by its own time. utimesSync takes
  // seconds, hence the division.
  const age = (id: string, hours: number) => {
    for (const extension of ['webp', 'json'] as const) {
      const at = (Date.now() - hours * HOUR) / 1000
      utimesSync(repository.path(id, extension), at, at)
    }
  }
  // The first two are well past a day and survive only because something refers to them. The other
  // two have no reference that counts and lie an hour either side of the limit.
  age(shown!.id, 48)
  age(unsent!.id, 48)
  age(old!.id, 25)
  age(fresh!.id, 23)

  await accountRuntime.run(() => collectAssistantImages(database, paths))
  const left = readdirSync(root)
  expect(left).toEqual(
    expect.arrayContaining([`${shown!.id}.webp`, `${unsent!.id}.webp`, `${fresh!.id}.json`, 'notes.json']),
  )
  expect(left.filter((name) => name.startsWith(old!.id))).toEqual([])
  database.close()
})

test('references are read one by one, and their address is never taken from what was stored', () => {
  const image = {
    id: 'a'.repeat(64),
    name: '',
    url: 'https://elsewhere.example/',
    mimeType: 'image/webp',
    width: 2048,
    height: 1,
    byteLength: 9,
  }
  const url = `quillvane-media://assistant/${image.id}.webp`
  // A width of 2049 is one too many and null is no reference, so both are dropped. The third
  // survives without its extra field, and its address is rebuilt from the id.
  expect(parseAssistantImages([{ ...image, width: 2049 }, null, { ...image, extra: 1 }])).toEqual([
    { ...image, url },
  ])
  expect(parseAssistantImages({ 0: image })).toEqual([])
})
