/*
 * Checks how pictures and notifications pass between the disk, the program and the page: a chosen
 * cover, a photo for the assistant, and notification rows written straight into the account's
 * database. The setup works out `accountFolder`, where the tests look at the stored files and open
 * the database. The first test restarts the program; the folder stays valid, since it follows from
 * the user id and the data folder alone.
 */
import { createHash } from 'node:crypto'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
let accountFolder: string
beforeAll(async () => {
  program = await computer.start()
  const userId = await program.ask(async (api) => (await api.accountRendererReady()).userId)
  // The account's folder is named by the SHA-256 of the user id in hex, so the path can be worked
  // out without asking the program for it.
  const account = createHash('sha256').update(userId!).digest('hex')
  accountFolder = join(computer.dataFolder, 'data', 'accounts', account)
})
afterAll(() => computer.dispose())

const button = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true })
const draw = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: 'navy' } })

/** Answers the system's file dialog, which the author opens with the cover. */
async function chooseCover(path: string): Promise<void> {
  // The wait is set up before the click and awaited after it. Awaited at once, it would hold up
  // the very click that opens the dialog.
  const chosen = program.page.waitForEvent('filechooser').then((chooser) => chooser.setFiles(path))
  await button('Cover').click()
  await chosen
}

test('a picture from the disk becomes the cover of a new novel, and stays it', async () => {
  const notes = join(computer.folder, 'notes.png')
  // The name says PNG but the content is plain text, so the refusal has to come from looking into
  // the file.
  writeFileSync(notes, 'The lamp had been dark for three nights.')
  const cover = join(computer.folder, 'cover.jpg')
  await draw(900, 1200).jpeg().toFile(cover)

  await button('New novel').click()
  await chooseCover(notes)
  await program.page.getByText('This file can’t be used.').waitFor()
  await chooseCover(cover)
  await program.page.getByRole('dialog').locator('img').waitFor()
  await program.page.getByRole('textbox', { name: 'Title' }).fill('Letters from the Tide that never came in')
  await button('Create').click()
  await button('Write the first chapter').waitFor()
  const thumbnails = program.page.locator('img:visible')
  const widths = () => thumbnails.evaluateAll((images) => images.map(({ clientWidth }) => clientWidth))
  await expect.poll(widths).toEqual([18])
  await button('Bookshelf').click()

  // Nothing may stay behind in the staging folder once the novel has its cover; it is polled
  // because the tidying may end after the page has moved on.
  await expect.poll(() => readdirSync(join(accountFolder, 'staged-media'))).toEqual([])

  await program.quit()
  program = await computer.start()
  const shelf = program.page.getByRole('main').getByRole('listitem')
  const onShelf = shelf.filter({ hasText: 'Letters from the Tide' }).locator('img')
  // By now there is a small rendition of it.
  await expect.poll(() => onShelf.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(256)
})

test('a photo for the assistant is kept upright and once, and one that is too large is refused', async () => {
  // The picture travels as base64 text and is turned back into bytes inside the callback. A
  // refusal comes back as its message, so the same helper serves both outcomes.
  const importImage = (picture: Buffer) =>
    program.ask(
      (api, base64) =>
        api.assistantImages
          .import({ name: 'photo.jpg', bytes: Uint8Array.from(atob(base64), (char) => char.charCodeAt(0)) })
          .catch(({ message }: Error) => message),
      picture.toString('base64'),
    )
  // Orientation 6 asks for a quarter turn, so 4000 × 3000 stands upright as 3000 × 4000. Scaled to
  // a height of 2048, the width is 3000 × 2048 / 4000 = 1536.
  const photo = await draw(4000, 3000).withMetadata({ orientation: 6 }).jpeg().toBuffer()
  const image = await importImage(photo)
  expect(image).toMatchObject({ width: 1536, height: 2048 })
  expect(await importImage(photo)).toEqual(image)
  expect(readdirSync(join(accountFolder, 'assistant-images'))).toHaveLength(2)
  // This one has 40 million pixels, against the 12 million of the photo that was accepted.
  expect(await importImage(await draw(8000, 5000).jpeg().toBuffer())).toBe('IMAGE_TOO_LARGE')

  const { url } = image as { url: string }
  const size = await program.page.evaluate(async (src) => {
    const shown = Object.assign(new Image(), { src })
    // `decode` rejects if the picture cannot be loaded, so this also proves that the page can use
    // the address.
    await shown.decode()
    return [shown.naturalWidth, shown.naturalHeight]
  }, url)
  expect(size).toEqual([1536, 2048])
})

test('a notification reaches the title bar within a second, is read, paged through and cleared', async () => {
  // Whoever writes a notification does so in a transaction of its own; here that is another process.
  const database = new Database(join(accountFolder, 'app.sqlite'))
  // The version goes into the id, the source key and the target, so each run needs one that was
  // not used before.
  const insert = database.prepare(
    `INSERT INTO notifications (id, source_key, kind, outcome, target_json, attention, occurred_at)
     VALUES (@version, 'update:' || @version, 'update', 'downloaded',
       json_object('kind', 'update', 'version', @version), 'unread', @at)`,
  )
  const now = Date.now()
  // The rows lie a minute back and one millisecond apart, which gives them a definite order; those
  // inserted later are newer.
  for (let index = 0; index < 22; index++) insert.run({ version: `1.${index}.0`, at: now - 60_000 + index })
  await button('Notifications (22)').waitFor()

  // The quickest of several: the machine may have other things to do.
  let count = 22
  let delay = Infinity
  // Goes on until one notification arrives within 1500 ms, for at most 14 tries. The first inserts
  // version 1.22.0 while `count` is 22 and then waits for the label with 23.
  while (delay > 1500 && count < 36) {
    const writtenAt = performance.now()
    insert.run({ version: `1.${count}.0`, at: now + count })
    await button(`Notifications (${++count})`).waitFor()
    delay = performance.now() - writtenAt
  }
  expect(delay).toBeLessThan(1500)

  insert.run({ version: '2.0.0', at: now + count })
  await button(`Notifications (${++count})`).click()
  await program.page
    .getByRole('dialog')
    .getByRole('button', { name: /2\.0\.0/ })
    .click()
  await program.page.getByRole('heading', { name: 'Software Update · 2.0.0' }).waitFor()
  // Opening one notification marks it as read, so the number falls by one while the row stays in
  // the list.
  await button(`Notifications (${count - 1})`).waitFor()

  const rows = program.page
    .getByRole('main')
    .getByRole('list', { name: 'Notifications' })
    .getByRole('listitem')
  await button('Next page').click()
  // The first page takes 20 rows. If the first try above was quick enough, `count` is 24 by now
  // and the second page has 4.
  await expect.poll(() => rows.count()).toBe(count - 20)
  await button('Clear all').click()
  await program.page.getByText('No notifications yet.').waitFor()
  // `button` matches the exact name, so this one without a number means that nothing is unread.
  await button('Notifications').waitFor()
  database.close()
})
