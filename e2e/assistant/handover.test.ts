/*
 * Hands pictures and texts to the message field by file chooser, drop and paste, and follows them
 * into the model's request and through a restart. The model answers every request alike, so the
 * tests look at what was asked rather than at the answer. They build on each other: the refused
 * picture and the unsent words of the second test are what the third starts from.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelServer, startModelServer } from '../../backend/models/index.ts'
import { MAX_IMAGE_IMPORT_BYTES } from '../../shared/media/index.ts'
import { openAssistant } from '../conversation.ts'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
let server: ModelServer
beforeAll(async () => {
  server = await startModelServer({ answers: () => ({ text: ['I see.'] }) })
  program = await computer.start()
  await program.ask(async (api, baseUrl) => {
    const provider = { name: 'Scripted', apiKey: 'any', defaultModel: 'scripted', baseUrl }
    await api.createModelProvider({ type: 'custom', ...provider, supportVisual: true })
    await api.createProject({ title: 'Tides', language: 'en-US' })
  }, server.url)
  // Provider and novel were made through the api, so the page is loaded again before it is used.
  await program.page.reload()
  await open()
})
afterAll(async () => {
  await computer.dispose()
  await server?.close()
})

/**
 * Needed after the first load and again after a restart, which brings a new page.
 */
async function open(): Promise<void> {
  await openWritingRoom(program.page)
  await openAssistant(program.page)
}
/**
 * These are functions because program is replaced after the kill; a locator kept from before would
 * belong to the closed page.
 */
const field = () => program.page.getByRole('textbox', { name: 'Message to the assistant' })
const area = () => program.page.locator('[data-assistant-composer-area]')
const log = () => program.page.getByRole('log', { name: 'Conversation' })
const say = (text: string) => area().getByText(text).waitFor()

/** Drops or pastes files that the page makes itself. */
const hand = (how: 'drop' | 'paste', files: { name: string; type: string; content: string }[]) =>
  field().evaluate(
    (element, [kind, given]) => {
      // Files can't be passed into the page, so they are made there from name, type and text. Drop
      // and paste differ only in the event that carries them.
      const transfer = new DataTransfer()
      for (const { name, type, content } of given) transfer.items.add(new File([content], name, { type }))
      // The event has to bubble to reach a listener above the field, and be cancelable so that the
      // page can keep the browser from handling the files itself.
      const options = { bubbles: true, cancelable: true }
      element.dispatchEvent(
        kind === 'paste'
          ? new ClipboardEvent('paste', { ...options, clipboardData: transfer })
          : new DragEvent('drop', { ...options, dataTransfer: transfer }),
      )
    },
    [how, files] as const,
  )

test('a photo and a text go with the message, and are there after a restart', async () => {
  // As phones take it: the picture store itself would refuse it.
  const photo = join(computer.folder, 'beach.jpg')
  // 48 million pixels, so the page has to make it smaller before it is stored.
  await sharp({ create: { width: 8000, height: 6000, channels: 3, background: 'navy' } })
    .jpeg()
    .toFile(photo)
  const notes = join(computer.folder, 'notes.txt')
  writeFileSync(notes, 'The lamp had been dark for three nights.')
  await area().locator('input[type=file]').setInputFiles([photo, notes])
  await area().getByRole('img', { name: 'beach.jpg' }).waitFor()
  await area().getByText('notes.txt').waitFor()
  // Nothing is sent yet: files waiting beside the field have to survive a reload too.
  await program.page.reload()
  await area().getByRole('img', { name: 'beach.jpg' }).waitFor()

  await field().click()
  await program.page.keyboard.type('Which lamp?')
  await program.page.keyboard.press('Enter')
  await log().getByText('I see.').waitFor()
  const asked = JSON.stringify(server.requests.at(-1))
  expect(asked).toContain('data:image/')
  expect(asked).toContain('notes_')
  // The picture leaves with its message, while the text stays within reach as an earlier file of
  // the conversation.
  expect(await area().getByRole('img').count()).toBe(0)
  await area().getByRole('button', { name: '1 earlier file' }).click()
  await area().getByText('notes.txt').waitFor()

  await program.kill()
  program = await computer.start()
  await open()
  const shown = log().getByRole('img', { name: 'beach.jpg' })
  // naturalWidth is 0 until the image has loaded, hence the poll. 2048 instead of 8000 shows that
  // the reduced picture is the one kept.
  await expect.poll(() => shown.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(2048)

  await log().getByRole('button', { name: 'Edit this message' }).press('Enter')
  await log().getByRole('textbox', { name: 'Edited message' }).fill('Which beach?')
  await program.page.keyboard.press('Control+Enter')
  // The request goes out some time after the key press. The edited message must bring its picture
  // along although only the words were changed.
  await expect.poll(() => JSON.stringify(server.requests.at(-1))).toContain('Which beach?')
  expect(JSON.stringify(server.requests.at(-1))).toContain('data:image/')
  await log().getByText('I see.').waitFor()
})

test('what the assistant can not read says so at once', async () => {
  await hand('drop', [
    { name: 'film.mp4', type: 'video/mp4', content: 'x' },
    { name: 'contract.pdf', type: 'application/pdf', content: '%PDF-1.7' },
  ])
  await say('“film.mp4” can’t be read.')
  await say('“contract.pdf” can’t be read.')
  // Unlike film and PDF, this one gets a place among the pictures although it can't be used, and
  // it stays there until it is removed.
  await hand('paste', [{ name: 'dance.gif', type: 'image/gif', content: 'GIF89a' }])
  await say('dance.gif: This file can’t be used.')
  // One byte above the limit, the smallest size that must be refused.
  await hand('drop', [
    { name: 'map.png', type: 'image/png', content: 'x'.repeat(MAX_IMAGE_IMPORT_BYTES + 1) },
  ])
  await say('map.png: The picture is too large.')
  // With this one gone the unusable "dance.gif" is still there, and it alone has to stop the
  // message from being sent.
  await area().getByRole('button', { name: 'Remove picture “map.png”' }).click()
  await field().click()
  await program.page.keyboard.type('So?')
  await program.page.keyboard.press('Enter')
  await say('A picture can’t be used. Remove it, or try again.')
})

test('why something can not be read is said until the author goes on', async () => {
  const contract = { name: 'contract.pdf', type: 'application/pdf', content: '%PDF-1.7' }
  await hand('drop', [contract])
  await say('“contract.pdf” can’t be read.')
  // Removes the picture left over from the test before. That counts as going on, so the word about
  // the contract has to disappear with it.
  await area().getByRole('button', { name: 'Remove picture “dance.gif”' }).click()
  await expect.poll(() => area().getByText('can’t be').count()).toBe(0)
  // The same file again must be refused aloud again, even though its first message has been
  // cleared.
  await hand('drop', [contract])
  await say('“contract.pdf” can’t be read.')
  await field().click()
  // Nothing is typed here: the field still holds "So?", which was held back before and can go now
  // that no bad picture is left.
  await program.page.keyboard.press('Enter')
  await log().getByText('So?').waitFor()
  await expect.poll(() => area().getByText('can’t be').count()).toBe(0)
})
