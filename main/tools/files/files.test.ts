/*
 * Checks the tools that list, search and read the files of a session, by way of a scripted
 * conversation. Each test starts a fresh conversation, saves its files as attachments, lets the
 * scripted model call the tools and compares the answers. Paths that save or a search gives back
 * are fed into later calls, so the tests also hold the tools to agreeing on them.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { saveSessionAttachment } from '../../assistant/index.ts'
import { docxOf } from '../../novel/manuscripts/archive-of.ts'
import { runPlainTextJob } from '../../novel/manuscripts/index.ts'
import { localDataPaths } from '../../runtime/index.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'

let talk: ScriptedConversation
beforeEach(async () => {
  talk = await ScriptedConversation.start()
})
afterEach(() => talk.end())

async function save(name: string, content: string | Uint8Array): Promise<string> {
  const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content
  const saved = await saveSessionAttachment(
    talk.database,
    { sessionId: talk.sessionId, name, bytes },
    runPlainTextJob,
  )
  return saved.status === 'saved' ? saved.items[0]!.path : ''
}

/** What the model is told when it calls these tools in one answer. */
const call = (...calls: [name: string, args: object][]): Promise<Record<string, unknown>[]> =>
  talk.call(calls.map(([name, args]) => ({ name, args })))

const heading = (text: string) =>
  `<w:p><w:pPr><w:pStyle w:val="Heading1"/></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`
const paragraph = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
/**
 * Three sections, two of them with the same title, so that asking for Tide by name is ambiguous
 * while Ebb and the numbers are not.
 */
const book = docxOf(
  heading('Tide') +
    paragraph('The ferry.') +
    heading('Ebb') +
    paragraph('The lamp.') +
    heading('Tide') +
    paragraph('x'),
)

test('a hit leads to the place where the model can read on', async () => {
  // The hit lies some 2,000 characters into the first line, and its capital letter shows that a
  // search ignores case unless told otherwise.
  const notes = await save('notes.md', `${'x'.repeat(2000)} the Lamp burns\nline 2\nline 3`)
  const document = await save('book.docx', book)
  const [found] = await call(['search_file_content', { query: 'lamp' }])
  expect(found).toMatchObject({
    status: 'available',
    truncated: false,
    extractionNotice: expect.stringContaining('DOCX') as string,
    matches: [
      { path: notes, line: 1, content: expect.stringContaining('Lamp burns') as string },
      { path: document, title: 'Ebb', chapterIndex: 2, content: 'The lamp.' },
    ],
  })
  // Each match carries the arguments for read_file. The text's lead back to the start of the line,
  // so a limit of 10 gives ten x and not the hit itself.
  const reads = (found!.matches as { read: object }[]).map(({ read }) => read)
  const [text, section] = await call(['read_file', { ...reads[0], limit: 10 }], ['read_file', reads[1]!])
  expect(text).toMatchObject({ content: 'x'.repeat(10), nextOffset: 10 })
  expect(section).toMatchObject({ chapter: 2, title: 'Ebb', content: 'The lamp.', nextOffset: null })
})

test('a document is read by its sections, and a text by lines', async () => {
  const path = await save('book.docx', book)
  await save('notes.txt', 'one\ntwo\nthree\nfour')
  const answers = await call(
    ['read_file', { path }],
    ['read_file', { path, chapter: 'Ebb' }],
    ['read_file', { path, chapter: '2' }],
    ['read_file', { path, chapter: 'Tide' }],
    ['read_file', { path, chapter: 9 }],
    ['read_file', { path: 'notes.txt', startLine: 2, lineCount: 2 }],
    ['read_file', { path: '..\\other.txt' }],
    ['read_file', { path: 'other.txt' }],
  )
  expect(answers).toMatchObject([
    { totalSections: 3, sections: [{ title: 'Tide', read: { path, chapter: 1 } }, {}, {}] },
    { content: 'The lamp.' },
    { content: 'The lamp.' },
    { status: 'chapter_ambiguous', numbers: [1, 3] },
    { status: 'chapter_not_found' },
    { content: 'two\nthree\n', nextOffset: 14 },
    { status: 'error', message: expect.stringContaining('escapes') as string },
    { status: 'not_found' },
  ])
  // A text file has no chapters. This call goes through send, so that the wording the model gets
  // back can be checked.
  const mixed = { calls: [{ name: 'read_file', args: { path: 'notes.txt', chapter: 1 } }] }
  await talk.send('Look.', mixed, { text: ['Done.'] })
  await talk.settled()
  expect(talk.toolAnswers().at(-1)).toContain('Omit offset and chapter.')
})

test('a file that cannot be read any more is left out of a search, which says so', async () => {
  await save('notes.txt', 'The lamp.')
  // Written straight into the session's folder, past saveSessionAttachment, because its content is
  // no DOCX. A search over everything skips it and names it; a search of this file alone has
  // nothing else to answer with and fails.
  await writeFile(join(localDataPaths().attachmentsPath, talk.sessionId, 'old.docx'), 'No document.')
  const search = (more: object) => ['search_file_content', { query: 'lamp', ...more }] as [string, object]
  const [all, one] = await call(search({}), search({ path: 'old.docx' }))
  expect(all).toMatchObject({ totalMatches: 1, skippedFiles: ['old.docx'] })
  expect(one).toMatchObject({ status: 'error' })
})

test('a search says when there is more, and what is wrong with its pattern', async () => {
  // Sixty lines with one hit each, so the search stops at 50 and says that it was cut.
  await save('a.txt', 'tide.\n'.repeat(60))
  const answers = await call(
    ['search_file_content', { query: 'e.' }],
    ['search_file_content', { query: 't[i', isRegex: true }],
    ['search_file_content', { query: 'T.DE', isRegex: true, caseInsensitive: false }],
    ['list_dir', {}],
  )
  // The second pattern has an unclosed bracket. The third would match every line if case didn't
  // count, and finds nothing because it does.
  expect(answers).toMatchObject([
    { totalMatches: 50, truncated: true },
    { status: 'error', message: 'Invalid search pattern. Check the regular expression and retry.' },
    { totalMatches: 0, truncated: false },
    { totalFiles: 1, files: [{ type: 'text', isNew: true }] },
  ])
})

test('a message that is sent anew brings its files again', async () => {
  const path = await save('notes.txt', 'The lamp.')
  await call(['list_dir', {}])
  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  // The next call takes the place of the first message instead of following it. The file came with
  // that message, so the last request has to announce it again, with its 9 bytes.
  talk.replaceMessageId = messages[0]!.id
  await call(['list_dir', {}])
  expect(JSON.stringify(talk.server.requests.at(-1)!.messages)).toContain(
    `${path} (9 B) (came with this message)`,
  )
})
