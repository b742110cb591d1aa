/*
 * Has the assistant read a six-chapter book, signs its author out in the middle, and checks what
 * the next account finds and what the first one comes back to. The scripted reader plays the
 * model: the test polls its counter to know how far the reading has come, and sets it back before
 * going on. Counts from the api and the account folders on disk are checked after each change of
 * account. The steps build on each other, so their order matters.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Answer, ChatMessage } from '../../backend/models/index.ts'
import { Conversation, log, messageField, openAssistant } from '../conversation.ts'
import { bookOf } from './made-book.ts'

const CHAPTERS = 6
/**
 * Chapter 1 is called Tide 1 and counts 12 lamps on day 1; chapter 6 counts 17 on day 6.
 */
const BOOK = bookOf(
  Array.from({ length: CHAPTERS }, (_, at) => ({
    title: `Tide ${at + 1}`,
    text: `On day ${at + 1} Odile counted ${at + 12} lamps along the northern pier of Quillhaven. `.repeat(5),
  })),
)
const save = (analysis: object) => ({
  name: 'write_deconstruction_report',
  args: { action: 'save_draft', title: 'The Ferry: why one reads on', analysis },
})

/** Reads a chapter at a time, and saves after each; what it thinks of the book stands only in the first draft. */
const reader = {
  next: 1,
  /** Time to sign out in. */
  slowAt: 3,
  // The counter picks the answer. Chapter 1 is only read; 2 saves the positioning and is read; 3
  // to 6 save how far the reading got and are read; 7 saves and publishes; 8 ends in words.
  answer(messages: readonly ChatMessage[]): Answer {
    const last = messages.at(-1)!
    // The failed read has already been counted: after asking for 3 the counter stands at 4, and
    // going back to 3 makes the next message ask for chapter 3 again.
    if (last.role === 'tool' && JSON.stringify(last.content).includes('unavailable')) {
      this.next -= 1
      return { text: ['I need the file again.'] }
    }
    const chapter = this.next++
    const limitations = `Read up to ${chapter - 1}.`
    // Later drafts leave the positioning out, so the report ends up with it only if a save keeps
    // the fields that it doesn't name.
    const notes = chapter > 1 ? [save(chapter > 2 ? { limitations } : { positioning: 'It withholds.' })] : []
    if (chapter > CHAPTERS + 1) return { text: ['All done.'] }
    if (chapter > CHAPTERS)
      return { calls: [...notes, { name: 'write_deconstruction_report', args: { action: 'publish' } }] }
    const read = { name: 'read_research_source', args: { name: 'The Ferry', filter: { number: chapter } } }
    return { calls: [...notes, read], pauseMs: chapter === this.slowAt ? 10_000 : 0 }
  },
}

const talk = new Conversation()
beforeAll(async () => {
  talk.speak = (messages) => reader.answer(messages)
  await talk.begin()
})
afterAll(() => talk.end())

async function bring(): Promise<void> {
  const { page } = talk
  const file = { name: 'The Ferry.epub', mimeType: 'application/epub+zip', buffer: BOOK }
  await page.locator('[data-assistant-composer-area] input[type=file]').setInputFiles(file)
  await page.getByText('Tide 2', { exact: true }).waitFor()
  await page.getByRole('button', { name: 'Import', exact: true }).click()
  await messageField(page).getByRole('button', { name: 'The Ferry' }).waitFor()
}

const stored = () =>
  talk.program.ask(async (api) => ({
    conversations: (await api.listAiAssistantSessionGroups()).length,
    runs: (await api.listAiAssistantRunSummaries()).map(({ status }) => status),
    books: (await api.listReferenceSources()).items.map(({ title, hasText }) => ({ title, hasText })),
    reports: (await api.listResearchCatalog({ kind: 'report' })).items.length,
  }))

/** The accounts on this computer that have the book's title in any of their files. */
function accountsWithBook(): string[] {
  const accounts = join(talk.computer.dataFolder, 'data', 'accounts')
  return readdirSync(accounts).filter((account) =>
    (readdirSync(join(accounts, account), { recursive: true }) as string[]).some((path) => {
      const file = join(accounts, account, path)
      // The program is running, so a file may vanish between the listing and this look at it;
      // statSync then gives undefined instead of throwing. Folders are passed over.
      return statSync(file, { throwIfNoEntry: false })?.isFile() && readFileSync(file).includes('The Ferry')
    }),
  )
}

test('whoever signs out while a book is read goes on with it later, and the next author sees nothing of it', async () => {
  await openAssistant(talk.page)
  await messageField(talk.page).pressSequentially('/deconstruct ')
  await bring()
  await talk.page.keyboard.press('Enter')
  // At 4 the request for chapter 3 has come in, and its answer is held back for ten seconds, so
  // the sign-out falls into the middle of a run.
  await expect.poll(() => reader.next).toBe(4)
  const own = accountsWithBook()
  expect(own).toHaveLength(1)

  // The call doesn't wait for the sign-out; the button on the next line tells when it is done.
  await talk.program.ask((api) => void api.authLogOut())
  await talk.page.getByRole('button', { name: 'Continue with Google' }).waitFor()
  await talk.program.signIn('mei')
  // Long enough for what was under way to arrive.
  await talk.page.waitForTimeout(1500)
  expect(reader.next).toBe(4)
  expect(await stored()).toEqual({ conversations: 0, runs: [], books: [], reports: 0 })
  expect(accountsWithBook()).toEqual(own)

  await talk.program.signIn('lin')
  expect(await stored()).toEqual({
    conversations: 1,
    runs: ['interrupted'],
    books: [{ title: 'The Ferry', hasText: false }],
    reports: 0,
  })
  // What it had just asked for was not read.
  Object.assign(reader, { next: 3, slowAt: 0 })
  await openAssistant(talk.page)
  await talk.page.getByRole('button', { name: 'Continue', exact: true }).click()
  await log(talk.page).getByText('I need the file again.').waitFor()
  await bring()
  await talk.page.keyboard.press('Enter')
  await log(talk.page).getByText('All done.').waitFor()
  // toMatchObject holds arrays to their length, so bringing the file a second time must not have
  // added a second book.
  expect(await stored()).toMatchObject({ books: [{ title: 'The Ferry' }], reports: 1 })
  const { items } = await talk.program.ask((api) => api.listResearchCatalog({ kind: 'report' }))
  const { reference } = items[0] as unknown as { reference: { reportId: string } }
  const report = await talk.program.ask((api, id) => api.getDeconstructionReport({ id }), reference.reportId)
  expect(report?.snapshot).toMatchObject({
    scope: { fullyReadChapters: CHAPTERS },
    positioning: 'It withholds.',
  })
})
