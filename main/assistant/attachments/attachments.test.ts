/*
 * Checks how files given to a conversation are named, saved, refused, listed, read and removed,
 * with real files in a temporary folder. Each test gets a new database in memory with one
 * conversation, 's', while the folder stays the same for all of them, so files can outlast the
 * rows they belong to. Texts are made by runPlainTextJob, handed in where the code would otherwise
 * use makePlainText.
 */
import { existsSync, mkdtempSync, readdirSync } from 'node:fs'
import { mkdir, rm, utimes } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { createProject, purgeProject } from '../../novel/index.ts'
import { archiveOf } from '../../novel/manuscripts/archive-of.ts'
import { runPlainTextJob } from '../../novel/manuscripts/index.ts'
import { accountRuntime, configureDataProfile, LocalDatabase } from '../../runtime/index.ts'
import { authorSays } from '../record/author-says.ts'
import { createAiAssistantSession } from '../record/index.ts'
import { deleteSession } from '../turn/end-session.ts'
import '../index.ts'
import { deleteSessionAttachment, listSessionAttachments, saveSessionAttachment } from './attachments.ts'
import { getSessionAttachmentDir, removeStrayAttachments } from './folder.ts'
import { readStoredName, storedNameOf } from './names.ts'
import { buildSessionAttachmentsPromptContext, readableSize } from './prompt-context.ts'
import { openAttachment } from './read-text.ts'

const folder = mkdtempSync(join(tmpdir(), 'attachments-'))
afterAll(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))
configureDataProfile(false, folder)
accountRuntime.select('mei')

let database: LocalDatabase
// Vitest runs the returned function after each test, which closes that test's database.
beforeEach(() => {
  database = new LocalDatabase(':memory:')
  database.read((db) => createAiAssistantSession(db, { scopeType: 'global' }, 's'))
  return () => database.close()
})

const bytesOf = (content: string | Uint8Array) =>
  typeof content === 'string' ? new TextEncoder().encode(content) : content
const save = (name: string, content: string | Uint8Array, sessionId = 's') =>
  saveSessionAttachment(database, { sessionId, name, bytes: bytesOf(content) }, runPlainTextJob)
const list = () => listSessionAttachments(database, 's')

// The last row shows the cut: "_01234567.docx" takes 14 of the 200 bytes, and the 186 left hold 62
// characters of 3 bytes. In the second, the leading dot goes first, so "bashrc" has no ending
// before which the token could stand.
test.each([
  ['C:\\notes\\a:b?.txt', 'a_b__01234567.txt', 'a_b_.txt'],
  ['../../.bashrc', 'bashrc_01234567', 'bashrc'],
  ['notes', 'notes_01234567', 'notes'],
  ['...', '_01234567', ''],
  [`${'字'.repeat(90)}.docx`, `${'字'.repeat(62)}_01234567.docx`, `${'字'.repeat(62)}.docx`],
])('%s is kept as %s', (name, stored, shown) => {
  expect(storedNameOf(name, '01234567')).toBe(stored)
  expect(Buffer.byteLength(stored)).toBeLessThanOrEqual(200)
  expect(readStoredName(stored)).toEqual({ id: '01234567', name: shown })
})

test('files are listed by age, told to the model with the message that brings them, and go with their conversation', async () => {
  const aged = async (name: string, at: number) => {
    const { path } = (await list()).find((file) => file.name === name)!
    await utimes(join(getSessionAttachmentDir('s'), path), at, at)
  }
  const toldOf = async () => buildSessionAttachmentsPromptContext(await list(), 'en-US')
  await save('old.txt', 'Rain.')
  // The clock was set back since the message: whatever came later looks older than it.
  await aged('old.txt', Date.now() / 1000 - 10)
  // A file counts as told once its path stands in the referenceContext of a message, so its time
  // plays no part in isNew.
  const referenceContext = await toldOf()
  await database.writeTransaction((db) => authorSays(db, 'Hi', { referenceContext }))
  expect(await toldOf()).toBe('')
  await save('new.txt', 'Sea.')
  await aged('new.txt', Date.now() / 1000 - 5)
  const files = await list()
  expect(files).toMatchObject([
    { name: 'old.txt', size: 5, isNew: false },
    { name: 'new.txt', isNew: true },
  ])
  expect((await toldOf()).split('\n').slice(2)).toEqual([
    `- ${files[0]!.path} (5 B)`,
    `- ${files[1]!.path} (4 B) (came with this message)`,
  ])

  // This is not a path from the list, so nothing is deleted; only the next call takes a file,
  // which leaves one of two.
  await deleteSessionAttachment(database, 's', '../s/old.txt')
  await deleteSessionAttachment(database, 's', files[0]!.path)
  expect(await list()).toHaveLength(1)
  const place = getSessionAttachmentDir('s')
  await deleteSession(database, 's')
  expect(existsSync(place)).toBe(false)
})

const ENDLESS = { name: 'a.xhtml', content: 'Rain.', unpackedBytes: 2 ** 30 }

// What a file holds decides, not its ending: a.txt is unsupported with one content and empty with
// another. Only too_large is settled before a text is made, from the length of the bytes; the
// small archive gets as far as the maker and comes back as too_long.
test.each([
  ['a PDF', 'a.txt', '%PDF-1.7 x', 'unsupported'],
  ['a film', 'a.mp4', new Uint8Array([0, 0, 0, 24, 102, 116, 121, 112, 200]), 'unsupported'],
  ['a document with a password', 'a.docx', lockedDocument(), 'locked'],
  ['half a document', 'a.docx', 'PK\u0003\u0004 and then nothing at all', 'damaged'],
  ['blanks', 'a.txt', ' \n ', 'empty'],
  ['too large a file', 'a.txt', new Uint8Array(32 * 1024 * 1024 + 1), 'too_large'],
  ['a small file with too much in it', 'a.epub', archiveOf([ENDLESS]), 'too_long'],
])('%s is refused, and nothing of it is kept', async (_what, name, content, reason) => {
  expect(await save(name, content)).toEqual({ status: 'unreadable', reason })
  expect(await list()).toEqual([])
})

/**
 * Declared as a function because the table above calls it while the module is still loading.
 */
function lockedDocument(): Uint8Array {
  const head = Buffer.from('d0cf11e0a1b11ae1', 'hex')
  return Buffer.concat([head, Buffer.alloc(600), Buffer.from('EncryptedPackage', 'utf16le')])
}

test('only a stored conversation of the author has files', async () => {
  // For '../s' the list is empty rather than an error, since the row is looked up before the id is
  // turned into a folder.
  for (const sessionId of ['unknown', '../s']) {
    await expect(save('a.txt', 'Rain.', sessionId)).rejects.toThrow('does not exist')
    expect(await listSessionAttachments(database, sessionId)).toEqual([])
  }
  database.read((db) => {
    createAiAssistantSession(db, { scopeType: 'global' }, 'child', { parentSessionId: 's' })
    db.prepare("UPDATE ai_assistant_sessions SET active_command = 'deconstruct' WHERE id = 's'").run()
  })
  // The child is turned away as no conversation of the author's before the research check is
  // reached; 's' itself gets past that and then meets its active command.
  await expect(save('a.txt', 'Rain.', 'child')).rejects.toThrow('does not exist')
  expect(await save('a.txt', 'Rain.')).toEqual({ status: 'research_required' })
})

test('each start removes the files of conversations that are gone', async () => {
  await save('a.txt', 'Rain.')
  // This works without the recursive option because saving a.txt has made sure of the folder
  // above.
  await mkdir(getSessionAttachmentDir('gone'))
  await removeStrayAttachments(database)
  expect(readdirSync(join(getSessionAttachmentDir('s'), '..'))).toEqual(['s'])
})

test('a text is read from anywhere, also when it has to be made anew, for which the language of the novel counts', async () => {
  const projectId = database.read((db) => createProject(db, { title: 'Tides', language: 'ja-JP' }).id)
  database.read((db) => createAiAssistantSession(db, { scopeType: 'project', projectId }, 'of-novel'))
  // The character 𠮷 is two units in a JavaScript string and four bytes in UTF-8, so offsets and
  // byte places drift further apart with each line.
  const lines = Array.from({ length: 9000 }, (_, index) => `${index + 1}: 𠮷 潮。`)
  const text = lines.join('\n')
  const saved = await save('book.txt', text.replaceAll('\n', '\r\n'), 'of-novel')
  const { path } = saved.status === 'saved' ? saved.items[0]! : { path: '' }
  // Without the folder of texts there is no index, so openAttachment has to make both again from
  // the stored file.
  await rm(join(getSessionAttachmentDir('of-novel'), '.text-3'), { recursive: true })
  const makeText = vi.fn(runPlainTextJob)
  const open = await openAttachment(database, 'of-novel', path, makeText)
  expect(makeText.mock.lastCall).toMatchObject([{ language: 'ja-JP' }])
  expect(open.index).toMatchObject({ characters: text.length, lines: 9000 })
  for (const line of [1, 2, 1399, 1400, 1401, 5000, 9000]) {
    const offset = await open.offsetOfLine(line)
    expect(await open.read(offset, lines[line - 1]!.length)).toBe(lines[line - 1])
  }
  // The last offset asks for more than is left: read stops at the end, as slice does, and gives 3
  // units.
  for (const offset of [0, 16_383, 16_384, 40_000, text.length - 3])
    expect(await open.read(offset, 20_000)).toBe(text.slice(offset, offset + 20_000))
  expect(await open.offsetOfLine(9999)).toBe(text.length)
})

test.each([
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1024 * 1024, '1.0 MB'],
])('%i bytes read as %s', (bytes, shown) => expect(readableSize(bytes)).toBe(shown))

test('a novel that is deleted for good takes along the files of its conversations', async () => {
  const projectId = await database.writeTransaction((db) => {
    const { id } = createProject(db, { title: 'Tides' })
    createAiAssistantSession(db, { scopeType: 'project', projectId: id }, 'novel')
    return id
  })
  await save('old.txt', 'Rain.', 'novel')
  const place = getSessionAttachmentDir('novel')
  // Checked first, so that its absence at the end proves a removal.
  expect(existsSync(place)).toBe(true)
  await database.writeTransaction((db) =>
    db.prepare('UPDATE projects SET deleted_at = 1 WHERE id = ?').run(projectId),
  )
  expect(await purgeProject(database, projectId)).toEqual({ purged: true })
  expect(existsSync(place)).toBe(false)
})
