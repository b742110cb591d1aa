/*
 * Has a scripted model take apart a book of 200 made-up chapters over several messages, with a
 * crash in between, and checks the report, the reading after its window has closed, and the
 * deletion. `reader` plays the model: it asks for four chapters at a time and keeps its place in
 * `next`, which the tests watch to time a kill and set back afterwards. The server refuses
 * requests larger than `WINDOW`. The order of the tests matters: the last one needs the book and
 * the single report that the first has left.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  type Answer,
  type ChatMessage,
  type ModelServer,
  startModelServer,
} from '../../backend/models/index.ts'
import { log, messageField, openAssistant, untilAnswered } from '../conversation.ts'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'
import { bookOf } from './made-book.ts'

const CHAPTERS = 200
/** What the model reads at once, in tokens of four characters. */
const WINDOW = 32_000

/**
 * Chapter 3 gets `CARGO[3 % 7]`, two goats, and 3 × 7 = 21 people. The cargo repeats every seven
 * chapters, but the day keeps the sentences apart.
 */
const CARGO = ['salt', 'lamp oil', 'letters', 'two goats', 'roof tiles', 'a piano', 'seed corn']
/** No two chapters have a sentence in common. */
const sentenceOf = (chapter: number) =>
  `On day ${chapter} the ferry carried ${CARGO[chapter % 7]} to the northern pier, and of ${chapter * 7} people nobody asked why.`
/**
 * Nine filler sentences with the chapter's own one inserted as the fifth, about 665 characters in
 * all. Two hundred of these come to some 33,000 tokens, more than `WINDOW` holds, so the whole
 * book cannot sit in one request.
 */
const textOf = (chapter: number) =>
  Array.from(
    { length: 9 },
    (_, at) => `Wave ${chapter}-${at} broke over the rail before Odile could tie the rope.`,
  )
    .toSpliced(4, 0, sentenceOf(chapter))
    .join(' ')
const BOOK = bookOf(
  Array.from({ length: CHAPTERS }, (_, at) => ({ title: `Tide ${at + 1}`, text: textOf(at + 1) })),
)

const QUOTED = 3
const quotation = (sentence: string) => `**It withholds.**\n\n> ${sentence}\n>\n> — Chapter ${QUOTED}`

/** Reads as the skill says: some chapters, a note, the next ones. It knows of the book only what it is told now. */
const reader = {
  next: 1,
  until: 70,
  refusals: [] as string[],
  pauseMs: 0,
  publication: [] as Answer[],
  // The order of the checks matters: a request for a summary and a missing file are dealt with
  // before the place in the book moves on.
  answer(messages: readonly ChatMessage[]): Answer {
    const last = messages.at(-1)!
    const told = typeof last.content === 'string' ? last.content : ''
    if (told.includes('[End of the record]'))
      return { text: [`## Goal\nA report.\n## State\nRead on at ${this.next}.`] }
    if (last.role === 'tool' && told.includes('"unavailable"')) {
      // The four chapters just asked for were not read, so the count goes back by one batch.
      this.next -= 4
      return { text: ['I need the file again.'] }
    }
    if (last.role === 'tool' && /does not match|COPIED|CONFLICT/.test(told)) this.refusals.push(told)
    if (this.next > CHAPTERS) return this.publication.shift() ?? { text: ['All done.'] }
    // In steps of four from 1, the first value of `next` above 70 is 73, so the first stop reports
    // chapter 72. The second comes at 141 and reports 140.
    if (this.next > this.until) {
      this.until += 70
      return { text: [`I have read up to chapter ${this.next - 1}. Say "go on".`] }
    }
    const first = this.next
    this.next += 4
    // After a tool result, a draft is saved ahead of the next reads: with `first` at 5 it says
    // "Read up to 4." A batch that follows a user's message saves none.
    return {
      calls: [
        ...(first > 1 && last.role === 'tool' ? [report({ limitations: `Read up to ${first - 1}.` })] : []),
        ...Array.from({ length: 4 }, (_, at) => ({
          name: 'read_research_source',
          args: { name: 'The Ferry', filter: { number: first + at } },
        })),
      ],
      pauseMs: this.pauseMs,
    }
  },
}
/**
 * With an analysis the call saves a draft; without one it publishes.
 */
const report = (analysis?: object) => ({
  name: 'write_deconstruction_report',
  args: analysis
    ? { action: 'save_draft', title: 'The Ferry: why one reads on', analysis }
    : { action: 'publish' },
})

let computer: Computer
let program: Program
let server: ModelServer

beforeAll(async () => {
  computer = new Computer({ isSignedIn: true })
  server = await startModelServer({
    answers(messages, body) {
      // One estimate serves both the limit and the reported usage. A refusal returns before
      // `reader.answer` is called, so the place in the book does not move.
      const input = Math.round(JSON.stringify(body).length / 4)
      const message = `This model's maximum context length is ${WINDOW} tokens, but ${input} were sent.`
      if (input > WINDOW) return { status: 400, body: { error: { message, code: null } } }
      return { ...reader.answer(messages), usage: { input, output: 100 } }
    },
  })
  program = await computer.startWithWindows()
  await program.ask(
    (api, baseUrl) =>
      api.createModelProvider({
        type: 'custom',
        name: 'Scripted',
        apiKey: 'any',
        defaultModel: 'm',
        contextWindowTokens: 32_000,
        baseUrl,
      }),
    server.url,
  )
  await program.page.reload()
})
afterAll(async () => {
  await computer?.dispose()
  await server?.close()
})

async function dropBook(page: Page, author?: string): Promise<void> {
  const file = { name: 'The Ferry.epub', mimeType: 'application/epub+zip', buffer: BOOK }
  await page.locator('[data-assistant-composer-area] input[type=file]').setInputFiles(file)
  // Exact, because Tide 20 and others contain the same words.
  await page.getByText('Tide 2', { exact: true }).waitFor()
  if (author) await page.getByLabel('Author').fill(author)
  await page.getByRole('button', { name: 'Import', exact: true }).click()
  await messageField(page).getByRole('button', { name: 'The Ferry' }).waitFor()
}

async function say(page: Page, text: string): Promise<void> {
  await untilAnswered(page)
  // Typing adds to what the field holds, so a book already attached there stays in the message;
  // `fill` would replace it.
  await messageField(page).pressSequentially(text)
  await page.keyboard.press('Enter')
}

const hears = (page: Page, text: string | RegExp) =>
  log(page).getByText(text).last().waitFor({ timeout: 120_000 })
const listReports = () =>
  program.ask(async (api) => (await api.listResearchCatalog({ kind: 'report' })).items)

test('a book is read over several messages, through a crash, and becomes one report', async () => {
  await openAssistant(program.page)
  await messageField(program.page).pressSequentially('/deconstruct ')
  await dropBook(program.page, 'Ann Lee')
  await program.page.keyboard.press('Enter')
  await hears(program.page, 'I have read up to chapter 72.')

  // Slows the answers down so that the kill lands while the book is being read.
  reader.pauseMs = 20
  // Pasted out of the book, which no file may have.
  await untilAnswered(program.page)
  await messageField(program.page).fill(`go on, it was ${textOf(9)} ${textOf(11)}`)
  await program.page.keyboard.press('Enter')
  await expect.poll(() => reader.next).toBeGreaterThan(100)
  await program.kill()
  reader.pauseMs = 0
  program = await computer.startWithWindows()
  // What it had just asked for may not have been read.
  reader.next -= 8
  await openAssistant(program.page)
  await program.page.getByRole('button', { name: 'Continue', exact: true }).click()
  await hears(program.page, 'I need the file again.')
  await dropBook(program.page)
  await say(program.page, ' Here it is.')
  await hears(program.page, /I have read up to chapter 14\d/)

  const wrong = sentenceOf(QUOTED).replace('nobody', 'nobodx')
  // The first quotation differs from the book by one letter and must cause the only refusal; the
  // third answer corrects it. Although publishing is asked for twice, one report must remain.
  reader.publication = [
    { calls: [report({ positioning: quotation(wrong) })] },
    { calls: [report()] },
    { calls: [report({ positioning: quotation(sentenceOf(QUOTED)), cast: [{ name: 'Odile' }] })] },
    { calls: [report()] },
  ]
  await say(program.page, 'go on')
  await hears(program.page, 'All done.')
  expect(reader.refusals).toMatchObject([expect.stringContaining('analysis.positioning: source quotation 1')])
  const reports = await listReports()
  expect(reports).toHaveLength(1)
  const { reference } = reports[0]! as { reference: { reportId: string } }
  const made = await program.ask((api, id) => api.getDeconstructionReport({ id }), reference.reportId)
  // All 200 chapters have to count as fully read despite the crash and the file brought again.
  // Units count from zero, so chapter 3 is unit 2.
  expect(made?.snapshot).toMatchObject({
    scope: { knownChapters: CHAPTERS, fullyReadChapters: CHAPTERS },
    cast: [{ name: 'Odile' }],
    statistics: { quotes: [{ unit: QUOTED - 1 }] },
  })
})

test('whoever closes the window that brought a book leaves it to the assistant', async () => {
  // `until` is the last chapter, so the reader does not stop for a "go on" that the closed window
  // could no longer send.
  Object.assign(reader, { next: 1, until: CHAPTERS, pauseMs: 100 })
  const page = await program.openWindow()
  await openAssistant(page)
  await page.getByRole('button', { name: 'New conversation' }).first().click()
  await messageField(page).pressSequentially('/deconstruct ')
  await dropBook(page)
  await page.keyboard.press('Enter')
  await expect.poll(() => reader.next).toBeGreaterThan(1)
  await page.close()
  // One batch may already be under way when the window closes. `next` moves in fours, so getting
  // past `left + 4` takes at least two more.
  const left = reader.next
  await expect.poll(() => reader.next).toBeGreaterThan(left + 4)
})

test('a book that is deleted while it is read is gone after a crash, its report and every novel are there, and no file has its sentences', async () => {
  await program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    await api.createChapter({ projectId })
    const [book] = (await api.listReferenceSources()).items
    // Not awaited: the kill has to come while the deletion is pending, which the loop below
    // watches for.
    api.deleteReferenceSource({ sourceId: book!.id, deleteReports: false }).catch(() => {})
    for (let isBegun = false; !isBegun;) {
      const { items } = await api.listReferenceSources()
      isBegun = items.every(({ deletionPending }) => deletionPending)
    }
  })
  await program.kill()
  program = await computer.startWithWindows()
  expect((await program.ask((api) => api.listReferenceSources())).items).toEqual([])
  expect(await listReports()).toHaveLength(1)
  await openWritingRoom(program.page)
  await program.page.getByRole('textbox', { name: 'Chapter prose' }).waitFor()

  const found = new Set<string>()
  for (const path of readdirSync(computer.dataFolder, { recursive: true }) as string[]) {
    const file = join(computer.dataFolder, path)
    // The program is running, so a file may vanish between the listing and this check.
    if (!statSync(file, { throwIfNoEntry: false })?.isFile()) continue
    const bytes = readFileSync(file)
    // Looks for every second chapter, which includes the quoted 3 and the pasted 9 and 11.
    for (let chapter = 1; chapter <= CHAPTERS; chapter += 2)
      for (const encoding of ['utf8', 'utf16le'] as const)
        if (bytes.includes(sentenceOf(chapter).slice(0, -1), 0, encoding)) found.add(`${chapter} in ${path}`)
  }
  // The report was kept and quotes chapter 3, so that one sentence may be found.
  expect([...found].filter((place) => !place.startsWith(`${QUOTED} in `))).toEqual([])
  // Finding the quotation also shows that the search works; otherwise an empty result would prove
  // nothing.
  expect(found.size).toBeGreaterThan(0)
})
