/*
 * Hands files of several formats to a conversation and checks what the model can find in them,
 * what stays on disk, and what a crash leaves. The scripted model searches for one word per file
 * and then closes with a sentence, so its last request carries the search results that the test
 * reads. Each test makes its own conversation, and both replace the shared program when they kill
 * it, so helpers use whichever one is current.
 */
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelServer, startModelServer } from '../../backend/models/index.ts'
import { archiveOf, docxOf } from '../../main/novel/manuscripts/archive-of.ts'
import { Computer, type Program } from '../program.ts'

// "银婆：潮水带走了灯。她没有说话，只是把抽屉关上。" as a Chinese editor of 2005 has saved it.
const OLD_TEXT = Buffer.from('0vjGxaO6s7HLrrT419/By7XGoaPL/cO709DLtbuwo6zWu8rHsNGz6czrudjJz6Gj', 'base64')
const DOCUMENT = docxOf('<w:p><w:r><w:t>The ferry left at noon.</w:t></w:r></w:p>')
const page = '<html><body><h1>One</h1><p>The lamp went out.</p></body></html>'
/**
 * An EPUB wants its mimetype entry first and uncompressed, which is method 0. The container leads
 * to b.opf, whose spine leads to the one page.
 */
const BOOK = archiveOf([
  { name: 'mimetype', content: 'application/epub+zip', method: 0 },
  { name: 'META-INF/container.xml', content: '<container><rootfile full-path="b.opf"/></container>' },
  {
    name: 'b.opf',
    content:
      '<package><manifest><item id="p" href="p.xhtml" media-type="application/xhtml+xml"/></manifest><spine><itemref idref="p"/></spine></package>',
  },
  { name: 'p.xhtml', content: page },
])

let computer: Computer
let program: Program
let server: ModelServer

beforeAll(async () => {
  computer = new Computer({ isSignedIn: true })
  server = await startModelServer({
    // Once a tool result is among the messages the model has had its turn of searching. Without
    // this test it would ask for the same three searches again and again.
    answers: (messages) =>
      messages.some(({ role }) => role === 'tool')
        ? { text: ['I have read them.'] }
        : {
            calls: ['潮水', 'ferry', 'lamp'].map((query) => ({
              name: 'search_file_content',
              args: { query },
            })),
          },
  })
  program = await computer.start()
})

afterAll(async () => {
  // Either may be unset if the setup failed, and the other still has to be closed.
  await computer?.dispose()
  await server?.close()
})

const inConversation = () => program.ask((api) => api.createAiAssistantSession({ scopeType: 'global' }))

const save = (sessionId: string, name: string, bytes: Uint8Array) =>
  program.ask(
    (api, file) => {
      // The callback runs in the page, so the bytes travel as base64 text. atob gives one
      // character per byte, with codes from 0 to 255, which makes the way back exact.
      const bytes = Uint8Array.from(atob(file.base64), (character) => character.charCodeAt(0))
      return api.attachments.save({ sessionId: file.sessionId, name: file.name, bytes })
    },
    { sessionId, name, base64: Buffer.from(bytes).toString('base64') },
  )
const list = (sessionId: string) =>
  program.ask((api, id) => api.attachments.list({ sessionId: id }), sessionId)

/** The files of all conversations. */
function folder(): string {
  const accounts = join(computer.dataFolder, 'data', 'accounts')
  // The account's folder name isn't known here, so it is recognised by having an attachments
  // folder.
  const [account] = readdirSync(accounts).filter((name) => existsSync(join(accounts, name, 'attachments')))
  return join(accounts, account ?? '', 'attachments')
}

test('the model finds a sentence in each file, sees the photo, and both go with the conversation', async () => {
  const { id: sessionId } = await inConversation()
  // Files are saved in the order of the three search words, so the answers can be compared by
  // position below.
  for (const [name, bytes] of Object.entries({
    '旧稿.txt': OLD_TEXT,
    'plan.docx': DOCUMENT,
    'book.epub': BOOK,
  }))
    expect(await save(sessionId, name, bytes)).toMatchObject({ status: 'saved' })
  // A refusal is an ordinary result with a reason, not a thrown error.
  expect(await save(sessionId, 'scan.pdf', Buffer.from('%PDF-1.7'))).toEqual({
    status: 'unreadable',
    reason: 'unsupported',
  })
  const run = await program.ask(
    async (api, { url, id }) => {
      // The page draws its own picture, as a PNG by default. The model is later expected to
      // receive a JPEG.
      const canvas = new OffscreenCanvas(40, 30)
      canvas.getContext('2d')!.fillRect(0, 0, 20, 20)
      const photo = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
      const image = await api.assistantImages.import({ name: 'photo.png', bytes: photo })
      const provider = await api.createModelProvider({
        name: 'Scripted',
        type: 'custom',
        baseUrl: url,
        apiKey: 'any',
        defaultModel: 'scripted',
        supportVisual: true,
      })
      const { runId } = await api.createAiAssistantRun({
        sessionId: id,
        userMessageId: crypto.randomUUID(),
        content: 'Compare these.',
        imageIds: [image.id],
        model: { providerId: provider.id, modelId: 'scripted' },
      })
      return { sessionId: id, runId }
    },
    { url: server.url, id: sessionId },
  )
  // Creating a run doesn't wait for its end, so the status is polled; it is undefined as long as
  // the run isn't listed.
  const status = () =>
    program.ask(
      async (api, id) => (await api.listAiAssistantRunSummaries()).find(({ runId }) => runId === id)?.status,
      run.runId,
    )
  await expect.poll(status).toBe('completed')
  // The last request repeats the whole conversation, with the three tool results in it.
  const { messages } = server.requests.at(-1)!
  const answers = messages.filter(({ role }) => role === 'tool').map(({ content }) => content)
  expect(
    answers.map((answer) => (JSON.parse(answer as string) as { matches: unknown }).matches),
  ).toMatchObject([
    [{ content: '银婆：潮水带走了灯。她没有说话，只是把抽屉关上。' }],
    [{ content: 'The ferry left at noon.' }],
    [{ content: 'The lamp went out.', title: 'One' }],
  ])
  // Only a message that carries a picture has its content as a list of parts; the others are plain
  // strings.
  const [asked] = messages.filter(({ content }) => Array.isArray(content))
  expect(JSON.stringify(asked)).toContain('data:image/jpeg;base64,')

  // Killed instead of quit, so that what is read back must have been on disk already.
  await program.kill()
  program = await computer.start()
  const chat = await program.ask((api, id) => api.hydrateAiAssistantChat({ threadId: id }), sessionId)
  expect(chat.messages[0]?.parts).toMatchObject([{ type: 'text' }, { assistantImage: { name: 'photo.png' } }])
  // The folder is named after the session, and deleting the session has to take it along.
  expect(readdirSync(folder())).toEqual([sessionId])
  await program.ask((api, id) => api.deleteAiAssistantSession({ sessionId: id }), sessionId)
  expect(readdirSync(folder())).toEqual([])
})

test('killed while it is saved, a file is there whole or not at all', async () => {
  const { id: sessionId } = await inConversation()
  const size = 8 * 1024 * 1024
  // Different waits let the kill fall at different moments of the save, from early on to possibly
  // after its end.
  for (const waitMs of [20, 80, 200, 500]) {
    program
      .ask(
        (api, file) => {
          // 8,388,608 is no multiple of 5: repeat() cuts the fraction and gives 8,388,605
          // characters, and padEnd adds the last 3. All are ASCII, so the byte count is the same.
          const bytes = new TextEncoder().encode('tide '.repeat(file.size / 5).padEnd(file.size))
          return api.attachments.save({ sessionId: file.sessionId, name: 'long.txt', bytes })
        },
        { sessionId, size },
      )
      .catch(() => {})
    await pause(waitMs)
    await program.kill()
    program = await computer.start()
    // An empty list passes, as the save may not have got far enough. Whatever is listed, also from
    // earlier rounds, must have its full size.
    for (const file of await list(sessionId)) expect(file).toMatchObject({ name: 'long.txt', size })
  }
})
