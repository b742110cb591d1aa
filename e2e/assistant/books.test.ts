/*
 * Brings a made-up book of 200 chapters to the assistant through its file input, imports it with
 * an author, and checks that it can be found again and is stored with its text. `bring` stops at
 * the preview, and the test itself fills in the author and imports. The book's button in the
 * message field marks the end of the import, and only then is the book searched for.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Conversation, messageField, openAssistant } from '../conversation.ts'
import { bookOf } from './made-book.ts'

const conversation = new Conversation()
beforeAll(() => conversation.begin())
afterAll(() => conversation.end())

const BOOK = bookOf(
  Array.from({ length: 200 }, (_, at) => ({
    title: `Tide ${at + 1}`,
    text: `On day ${at + 1} the ferry left the northern pier without its lamp.`,
  })),
)

async function bring(): Promise<void> {
  const { page } = conversation
  const files = page.locator('[data-assistant-composer-area] input[type=file]')
  await files.setInputFiles({ name: 'The Ferry.epub', mimeType: 'application/epub+zip', buffer: BOOK })
  // Exact, or Tide 20 would match as well.
  await page.getByText('Tide 2', { exact: true }).waitFor()
}

test('a book is brought beside "/deconstruct", and found again by "@"', async () => {
  const { page } = conversation
  await openAssistant(page)
  await messageField(page).fill('/deconstruct ')
  await bring()
  await page.getByLabel('Author').fill('Ann Lee')
  await page.getByRole('button', { name: 'Import', exact: true }).click()
  await messageField(page).getByRole('button', { name: 'The Ferry' }).waitFor()
  // The title does not contain "ann", so the match has to come from the author, whatever the case.
  await messageField(page).pressSequentially(' @ann')
  await page.getByRole('option', { name: /The Ferry/ }).waitFor()
  await page.keyboard.press('Escape')
  await messageField(page).getByRole('button', { name: 'The Ferry' }).hover()
  await page.getByText('The text is here, and the assistant can read on.').waitFor()
  expect(await conversation.program.ask((api) => api.listReferenceSources())).toMatchObject({
    items: [{ title: 'The Ferry', bookAuthor: 'Ann Lee', chapterCount: 200, hasText: true }],
  })
})
