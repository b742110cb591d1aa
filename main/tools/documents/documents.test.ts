import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import type { DocumentKind } from '../../../shared/assistant/index.ts'
import { digestOf } from '../../assistant/calls/index.ts'
import {
  connectNovelPorts,
  createChapter,
  createProject,
  getProject,
  getProjectInstructions,
  requireChapterDocumentService,
  upsertProjectInstructions,
} from '../../novel/index.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'
import { registerDocuments } from './families.ts'
import type { DocumentFamily } from './family.ts'
import { sameInAll } from './formats.ts'
import { matchesLocator } from './locators.ts'

const RULES = 'No dreams.\nNo prologue.\nRain is never a metaphor.'

/** Documents that have titles of their own, as chapters have. */
let notes: { path: string; name: string; text: string }[]
const noteFamily: DocumentFamily = {
  kind: 'note' as DocumentKind,
  format: { type: 'markdown', texts: sameInAll({ hint: 'Short.', example: 'Short.' }), maxChars: 1000 },
  find: (_connection, _scope, wanted) =>
    notes
      .map(({ path, name }) => ({ path, locator: { kind: 'note', name, filter: { id: path } } }))
      .filter(({ locator }) => matchesLocator(locator, wanted)),
  read(_scope, path) {
    const { text } = notes.find((note) => note.path === path)!
    return { text, revision: digestOf(text) }
  },
}
registerDocuments(async () => [noteFamily])

let talk: ScriptedConversation
let projectId: string

beforeEach(async () => {
  notes = []
  talk = await ScriptedConversation.start(async (database) => {
    projectId = await database.writeTransaction((db) => {
      const { id } = createProject(db, { title: 'Tides', description: 'Mei leaves.' })
      upsertProjectInstructions(db, { projectId: id, content: RULES })
      return id
    })
    return { scopeType: 'project', projectId }
  })
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
})
afterEach(() => talk.end())

const rules = () => talk.database.read((db) => getProjectInstructions(db, projectId)!.content)
const authorWrites = (content: string) =>
  talk.database.writeTransaction((db) => upsertProjectInstructions(db, { projectId, content }))
const receipts = () =>
  talk.database.read((db) => db.prepare('SELECT count(*) FROM tool_write_receipts').pluck().get())

const kind = 'project-rules'
const read = (more: object = {}) => ({ name: 'read_document', args: { kind, ...more } })
const find = (args: object) => ({ name: 'find_documents', args })
const replace = (content: string) => ({ name: 'replace_document', args: { kind, content } })
const edit = (oldText: string, newText: string) => ({
  name: 'edit_document',
  args: { kind, edits: [{ oldText, newText }] },
})

test('a document is found by its title or its words, and only what was read can be changed', async () => {
  const [titles, words, unread] = await talk.call(
    [find({ query: 'overview' }), find({ query: 'RAIN', in: 'text' })],
    [edit('No dreams.', 'No sheep.')],
  )
  expect(titles).toMatchObject({
    items: [{ read: { kind: 'project-synopsis', name: 'Novel overview' } }],
    totalMatches: 1,
    nextOffset: null,
  })
  expect(words).toMatchObject({ items: [{ read: { kind }, hits: [{ offset: 24, excerpt: RULES }] }] })
  expect(JSON.stringify(words)).not.toContain(projectId)
  expect(unread).toMatchObject({ code: 'READ_REQUIRED' })
  expect(rules()).toBe(RULES)
})

/** As it comes from another computer. */
const makeChapterWithoutText = () =>
  talk.database.writeTransaction((db) => {
    const { id } = createChapter(db, { projectId })
    db.prepare('UPDATE chapters SET yjs_state = NULL, content = NULL, plain_text = NULL WHERE id = ?').run(id)
  })

test('words are also found in a chapter whose text was still in the cloud', async () => {
  await makeChapterWithoutText()
  const pullChapterTexts = async ([id]: readonly string[]) => {
    disconnect()
    await requireChapterDocumentService().applyProseEdit(id!, { mode: 'append', text: 'The lighthouse.' })
    return true
  }
  const disconnect = connectNovelPorts({ pullChapterTexts })
  onTestFinished(disconnect)
  const [found] = await talk.call([find({ query: 'lighthouse', in: 'text' })])
  expect(found).toMatchObject({ items: [{ read: { kind: 'chapter' } }] })
})

test('while the text of a chapter can’t be had, words are still found in documents of other kinds', async () => {
  await makeChapterWithoutText()
  onTestFinished(connectNovelPorts({ pullChapterTexts: async () => false }))
  const rain = { query: 'rain', in: 'text' }
  const [everywhere, inRules] = await talk.call([find(rain), find({ ...rain, kind })])
  expect(everywhere).toMatchObject({ code: 'TEXTS_AWAITED' })
  expect(inRules).toMatchObject({ items: [{ read: { kind } }] })
})

test('a text is replaced only when all of it was shown, and what it was stays with the call', async () => {
  const [, partly, , saved] = await talk.call(
    [read({ limit: 20 })],
    [replace('')],
    [read({ offset: 20 })],
    [replace('No epilogue.')],
  )
  expect(partly).toMatchObject({ code: 'READ_REQUIRED', nextOffset: 20 })
  expect(saved).toMatchObject({ saved: true, locator: { kind, name: 'Writing rules' } })
  expect(rules()).toBe('No epilogue.')
  const ended = (await talk.events()).findLast(({ eventType }) => eventType === 'tool_call_result')
  expect(ended?.payload.result).toMatchObject({
    details: { before: RULES },
    artifactRefs: [{ kind, id: projectId }],
  })
  // What the model has written itself it knows.
  expect((await talk.call([replace('No map.')]))[0]).toMatchObject({ saved: true })
})

test('an author is not asked about a change that changes nothing', async () => {
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  const [, same, all] = await talk.call([read()], [edit('No dreams.', 'No dreams.')], [replace(RULES)])
  expect([same, all]).toMatchObject([{ code: 'NOTHING_CHANGED' }, { code: 'NOTHING_CHANGED' }])
})

test('what was read for a message that is taken back has to be read again', async () => {
  await talk.call([read()])
  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  talk.replaceMessageId = messages[0]!.id
  await talk.send('Go on', { calls: [replace('Mine.')] }, { text: ['Done.'] })
  await talk.settled()
  expect(talk.toolAnswers()).toEqual([expect.stringContaining('READ_REQUIRED')])
  expect(rules()).toBe(RULES)
})

test('what was read before a summary has to be read again', async () => {
  await talk.call([read()])
  for (const question of ['And then?', 'And now?']) {
    await talk.send(question, { text: ['The tide goes out, and nobody says a word. '.repeat(20)] })
    await talk.settled()
  }
  talk.answers = [{ text: ['## Goal\nA novel.'] }]
  const { sessionId } = talk
  expect(await talk.ask('aiAssistantSessionCompact', { sessionId })).toMatchObject({ compacted: true })
  await talk.send('Go on', { calls: [replace('Mine.')] }, { text: ['Done.'] })
  await talk.settled()
  expect(talk.toolAnswers()).toEqual([expect.stringContaining('READ_REQUIRED')])
})

test('of a text that the author has changed, passages still change, and the whole only after another look', async () => {
  await talk.call([read()])
  await authorWrites(`${RULES}\nNo maps.`)
  const before = receipts()
  const [refused, gone] = await talk.call([replace('Mine.')], [edit('No sheep.', '')])
  expect(refused).toMatchObject({ code: 'CONFLICT', content: `${RULES}\nNo maps.`, nextOffset: null })
  expect(gone).toMatchObject({ code: 'ANCHOR_NOT_FOUND' })
  expect(receipts()).toBe(before)
  await authorWrites(`${RULES}\nNo lists.`)
  const [rebased, lost] = await talk.call([edit('No dreams.', 'No sheep.')], [replace('Mine.')])
  expect(rebased).toMatchObject({ saved: true, rebased: true })
  expect(lost).toMatchObject({ code: 'READ_REQUIRED' })
  expect(rules()).toBe(`${RULES}\nNo lists.`.replace('dreams', 'sheep'))
})

test('edits of one answer apply one after the other, each once; nothing replaces what they have written', async () => {
  const more = edit('metaphor.', 'metaphor.\nNo maps.')
  const [, , , repeated, late] = await talk.call(
    [read()],
    [edit('No dreams.\n', ''), more, more, replace('Mine.')],
  )
  expect(repeated).toMatchObject({ saved: true })
  expect(late).toMatchObject({ code: 'CONFLICT', content: rules() })
  expect(rules()).toBe('No prologue.\nRain is never a metaphor.\nNo maps.')
})

test('the overview is written the same way, and details tell about its format', async () => {
  const overview = { kind: 'project-synopsis', name: '小说总纲' }
  const [first, guide] = await talk.call(
    [{ name: 'read_document', args: { ...overview, detail: true } }],
    [{ name: 'read_document', args: { $result: 'read_document.guide' } }],
    [{ name: 'edit_document', args: { ...overview, edits: [{ oldText: 'leaves', newText: 'stays' }] } }],
    [
      {
        name: 'edit_document',
        args: { kind: 'format', name: kind, section: 'guide', edits: [{ oldText: 'a', newText: '' }] },
      },
    ],
  )
  expect(first).toMatchObject({ content: 'Mei leaves.', editable: true, format: 'markdown' })
  expect(guide).toMatchObject({ editable: false, content: expect.stringContaining('not chapter by chapter') })
  expect(talk.toolAnswers().at(-1)).toContain('READ_ONLY')
  expect(talk.database.read((db) => getProject(db, projectId)!.description)).toBe('Mei stays.')
})

test('a name that another document bears now means that one only after the model has heard of it', async () => {
  notes = [
    { path: 'app://notes/1', name: 'Harbour', text: 'One.' },
    { path: 'app://notes/2', name: 'Bridge', text: 'Two.' },
  ]
  const harbour = [{ name: 'read_document', args: { kind: 'note', name: 'Harbour' } }]
  expect((await talk.call(harbour))[0]).toMatchObject({ content: 'One.' })
  notes[0]!.name = 'Old harbour'
  notes[1]!.name = 'Harbour'
  const [renamed, other] = await talk.call(harbour, harbour)
  expect(renamed).toMatchObject({ code: 'DOCUMENT_RENAMED', current: { name: 'Old harbour' } })
  expect(other).toMatchObject({ content: 'Two.' })
  notes[0]!.name = 'Harbour'
  const one = { kind: 'note', name: 'Harbour', filter: { id: 'app://notes/1' } }
  const [several, chosen] = await talk.call(harbour, [{ name: 'read_document', args: one }])
  expect(several).toMatchObject({
    code: 'AMBIGUOUS_NAME',
    candidates: [{ filter: { id: 'app://notes/1' } }, {}],
  })
  expect(chosen).toMatchObject({ content: 'One.' })
})
