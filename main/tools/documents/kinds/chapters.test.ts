/*
 * Runs the document tools on chapters through a scripted conversation, and checks what reaches the
 * text, the tool results, the copies and undo. Before each test a project with three chapters is
 * set up, the first holding two lines, and the ids are kept in `projectId` and `chapterIds` for
 * the helpers. Calls go through `say`, which plays a run up to its closing text, or through
 * `talk.call`, while two tables try `chapterProse.mend` and `changed` directly. Approval is
 * automatic unless a test sets it to manual.
 */
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import type { Answer } from '../../../../backend/models/index.ts'
import { projectAssistantJournal } from '../../../../shared/assistant/turn/index.ts'
import type { DataChange } from '../../../../shared/requests/index.ts'
import { interruptNonTerminalRuns } from '../../../assistant/record/index.ts'
import { setPushTargets } from '../../../ipc/index.ts'
import {
  createChapter,
  createProject,
  deleteChaptersInTransaction,
  deleteProject,
  listChapterRevisions,
  requireChapterDocumentService,
  restoreChapterRecovery,
  restoreProject,
  updateChapter,
} from '../../../novel/index.ts'
import { type Application, connectApplication } from '../../../shell/index.ts'
import { createAsset } from '../../../story/index.ts'
import { toolsSubsystem } from '../../index.ts'
import { ScriptedConversation } from '../../scripted-conversation.ts'
import { changed } from '../change.ts'
import { chapterProse } from './chapters.ts'

const RAIN = 'It rained.\nMei waited.'

let talk: ScriptedConversation
let projectId: string
/**
 * Counted from 0, while the tools count chapters from 1: `chapterIds[0]` is the chapter with
 * `number: 1`.
 */
let chapterIds: string[]

beforeEach(async () => {
  talk = await ScriptedConversation.start(async (database) => {
    projectId = await database.writeTransaction((db) => {
      const { id } = createProject(db, { title: 'Tides' })
      chapterIds = ['Rain', 'Harbour', 'Rain'].map((title) => createChapter(db, { projectId: id, title }).id)
      return id
    })
    return { scopeType: 'project', projectId }
  })
  toolsSubsystem.registerAiAssistantHandlers!(() => talk.database)
  // Two are called the same.
  talk.references = [{ type: 'chapter', projectId, chapterId: chapterIds[0]!, label: 'Rain', orderIndex: 1 }]
  await authorWrites(0, RAIN)
  // With automatic approval a write needs no decision, so a run can settle as `completed`. Tests
  // about waiting set `manual` for the same session.
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
})
afterEach(() => talk.end())

const documents = requireChapterDocumentService
const authorWrites = (index: number, text: string) =>
  documents().applyProseEdit(chapterIds[index]!, { mode: 'append', text, writer: 'author' })
const proseOf = async (index: number) => (await documents().readProse(chapterIds[index]!)).text
const copiesOf = (index: number) => talk.database.read((db) => listChapterRevisions(db, chapterIds[index]!))

const rain = { kind: 'chapter', name: 'Rain', filter: { number: 1 } }
const harbour = { kind: 'chapter', name: 'Harbour' }
const read = (document: object) => ({ name: 'read_document', args: document })
const replace = (document: object, content: string) => ({
  name: 'replace_document',
  args: { ...document, content },
})
const edit = (document: object, oldText: string, newText: string) => ({
  name: 'edit_document',
  args: { ...document, edits: [{ oldText, newText }] },
})

/**
 * Each argument holds the calls of one model answer, played in order, and a closing text without
 * calls ends the run. Calls put into the same argument are made together, before the model has
 * seen a result of any of them.
 */
const say = (...answers: Answer['calls'][]) =>
  talk.send('Go', ...answers.map((calls) => ({ calls })), { text: ['Done.'] })

test('a chapter is found by its title or by words that are not stored yet, and told from one of the same name', async () => {
  await authorWrites(1, 'ÉTÉ, she wrote.')
  await say(
    [
      { name: 'find_documents', args: { kind: 'chapter', query: 'rain' } },
      { name: 'find_documents', args: { query: 'été', in: 'text' } },
      read({ kind: 'chapter', name: 'Rain' }),
    ],
    [read(rain)],
  )
  expect(await talk.settled()).toBe('completed')
  const [titles, words, several, text] = talk.results()
  expect(titles).toMatchObject({
    totalMatches: 2,
    items: [{ read: rain }, { read: { filter: { number: 3 } } }],
  })
  expect(words).toMatchObject({ items: [{ read: harbour, hits: [{ offset: 0 }] }], totalMatches: 1 })
  // The name alone fits chapters 1 and 3, so the read gives an error with both matches instead of
  // picking one. With the number added it succeeds.
  expect(several).toMatchObject({ code: 'AMBIGUOUS_NAME', totalMatches: 2 })
  expect(text).toMatchObject({ content: RAIN, editable: true })
})

// Each pair differs in something the search has to look past: curly or straight quotes, capitals,
// the order of words, punctuation, a line break, or accents stored as separate signs (NFD).
test.each([
  ['It’s late “now”, he said.', 'it\'s late "now"'],
  ['阿九还没走，白塔就亮了。', '阿九 白塔'],
  ['阿九还没走，白塔就亮了。', '还没走,白塔'],
  ['Mei burned the letter.\nNobody saw it.', 'letter burned'],
  ['Mei burned the letter.\nNobody saw it.', 'the letter. Nobody'],
  ['Trên bến tàu.'.normalize('NFD'), 'BẾN TÀU'],
])('in %j stands what somebody looks for as %j', async (text, query) => {
  await authorWrites(1, text)
  // The second query must find nothing in each row, even where the text holds both words, `letter`
  // at the end of one line and `Nobody` at the start of the next.
  const [found, nothing] = await talk.call([
    { name: 'find_documents', args: { query } },
    { name: 'find_documents', args: { query: 'letter nobody', kind: 'chapter' } },
  ])
  expect(found).toMatchObject({ items: [{ read: harbour, hits: [{ excerpt: expect.any(String) }] }] })
  expect(nothing).toMatchObject({ totalMatches: 0 })
})

test('a new chapter takes the quotes of the one beside it, and is called by its number where no title says so', async () => {
  await authorWrites(0, '“It’s late.”')
  // Chapter 2 is still empty, so it can be replaced without a read, but it has no quotes to go by.
  // They come from chapter 1, and the straight signs are stored as curly ones.
  await say([replace({ kind: 'chapter', name: 'Chapter 2' }, '"It\'s me."')])
  expect(await talk.settled()).toBe('completed')
  expect(await proseOf(1)).toBe('“It’s me.”')
  const [write] = (await talk.events())
    .filter(({ eventType }) => eventType === 'tool_call_result')
    .map(({ payload }) => (payload.result as { toolInstanceId: string }).toolInstanceId)
  const change = await talk.ask('aiAssistantGetChapterToolPreview', { ...talk.run, toolInstanceId: write! })
  expect(change).toMatchObject({ before: '', after: '“It’s me.”' })
})

test('somebody gets another name wherever a chapter speaks of them', async () => {
  await authorWrites(1, 'Mei left.\nWren had seen Mei.')
  const edits = [{ oldText: 'Mei', newText: 'Lin', replaceAll: true }]
  await say([read(harbour)], [{ name: 'edit_document', args: { ...harbour, edits } }])
  expect(await talk.settled()).toBe('completed')
  expect(await proseOf(1)).toBe('Lin left.\nWren had seen Lin.')
})

test('a chapter that is called like one of its events, or like who tells it, still changes', async () => {
  await authorWrites(1, 'Mei waited.')
  // Gives an event and a character the chapter's name. Only `kind` tells the three apart, so a
  // write that went by the name alone would meet several of them.
  await talk.database.writeTransaction((db) => {
    for (const type of ['event', 'character'] as const)
      createAsset(db, { projectId, type, name: harbour.name })
  })
  const [, saved] = await talk.call([read(harbour)], [edit(harbour, 'waited', 'left')])
  expect(saved).toMatchObject({ saved: true })
})

test('a chapter is written twice in a run, and each text can be taken back until the author goes on writing', async () => {
  await talk.database.writeTransaction((db) =>
    updateChapter(db, { id: chapterIds[0]!, estimatedWordCount: 1000 }),
  )
  await say([read(rain)], [replace(rain, 'Snow fell.\n\nMei left.\n')], [edit(rain, 'Mei', 'Old Mei')])
  expect(await talk.settled()).toBe('completed')
  expect(talk.results()[1]).toMatchObject({ saved: true, words: 4, targetWords: 1000, belowTarget: true })
  expect(await proseOf(0)).toBe('Snow fell.\nOld Mei left.')
  // Newest first: the second write copied the first one's text as `agent_write`, and the first
  // write copied the author's text as `agent_run`. Copies hold plain text, with two breaks between
  // paragraphs where the prose has one.
  expect(copiesOf(0).map(({ source, plainText }) => [source, plainText])).toEqual([
    ['agent_write', 'Snow fell.\n\nMei left.'],
    ['agent_run', RAIN.replace('\n', '\n\n')],
  ])
  // Results without a `toolInstanceId`, such as that of the read, drop out, so index 0 is the
  // replacement and index 1 the edit.
  const writes = (await talk.events())
    .filter(({ eventType }) => eventType === 'tool_call_result')
    .map(({ payload }) => (payload.result as { toolInstanceId?: string }).toolInstanceId)
    .flatMap((toolInstanceId) => (toolInstanceId ? { ...talk.run, toolInstanceId } : []))
  const undo = (at: number) => talk.ask('aiAssistantUndoToolWrite', writes[at]!)
  expect(await talk.ask('aiAssistantGetChapterToolPreview', writes[1]!)).toMatchObject({
    before: 'Snow fell.\nMei left.',
    after: 'Snow fell.\nOld Mei left.',
    canUndo: true,
  })
  await talk.database.writeTransaction((db) => deleteProject(db, projectId))
  await expect(undo(1)).rejects.toThrow('PROJECT_UNAVAILABLE')
  await talk.database.writeTransaction((db) => restoreProject(db, projectId))
  await undo(1)
  expect(await proseOf(0)).toBe('Snow fell.\nMei left.')
  // The text now differs from what the first write left, and taking that write back would lose the
  // author's `x`. Undo has to refuse and leave the text alone.
  await authorWrites(0, 'x')
  await expect(undo(0)).rejects.toThrow('CONFLICT')
  expect(await proseOf(0)).toBe('Snow fell.\nMei left.\nx')
})

test('where the author types while the card is open, a passage still changes, and nothing is written over', async () => {
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  // The edit needs only its passage `waited`, which the author's new line does not touch. The
  // replacement stands for the whole text that was read, and that is outdated by then, so it gets
  // `CONFLICT` together with the current content.
  await say([read(rain)], [edit(rain, 'waited', 'left'), replace(rain, 'Snow fell.')])
  expect(await talk.settled()).toBe('waiting_user')
  await authorWrites(0, 'She sang.')
  talk.answers = [{ text: ['Done.'] }]
  expect(await talk.decide(true)).toBe('completed')
  const text = `${RAIN.replace('waited', 'left')}\nShe sang.`
  expect(talk.results().slice(1)).toMatchObject([{ saved: true }, { code: 'CONFLICT', content: text }])
  expect(await proseOf(0)).toBe(text)
  expect(copiesOf(0)).toHaveLength(1)
})

test('a change that waits for its author is still there once its chapter is back from the trash', async () => {
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  await say([read(rain)], [edit(rain, 'waited', 'left')])
  expect(await talk.settled()).toBe('waiting_user')
  await talk.database.writeTransaction((db) => {
    deleteChaptersInTransaction(db, [chapterIds[0]!])
    // The id that the restore hands back is kept because `proseOf` looks it up here. The waiting
    // edit was made before the deletion and has to find the chapter all the same.
    chapterIds[0] = restoreChapterRecovery(db, chapterIds[0]!).chapterId
  })
  await talk.decide(true)
  expect(await proseOf(0)).toBe('It rained.\nMei left.')
})

test('words that are still on their way are in the text before an unasked change is judged and written', async () => {
  const typed = ['She sang.', 'Loudly.']
  // Hands over one entry each time it is called and nothing once the list is empty, so the two
  // sentences arrive at different moments of the run. Both must end up behind the edited passage.
  const handOverTyped = async () => {
    const words = typed.shift()
    if (words) await authorWrites(0, words)
  }
  onTestFinished(
    connectApplication({ application: { handOverTyped } as Partial<Application> as Application }),
  )
  await say([read(rain)], [edit(rain, 'waited', 'left')])
  expect(await talk.settled()).toBe('completed')
  expect(talk.results()[1]).toMatchObject({ saved: true })
  expect(await proseOf(0)).toBe('It rained.\nMei left.\nShe sang.\nLoudly.')

  // The empty entry makes one hand-over bring nothing, so the new sentence comes with a later one.
  // Replacing the whole text must then be refused, where the edit of a passage went through.
  typed.push('', 'Mei left, singing.')
  await say([read(rain)], [replace(rain, 'Snow fell.')])
  expect(await talk.settled()).toBe('completed')
  expect(talk.results().at(-1)).toMatchObject({ code: 'CONFLICT' })
  expect(await proseOf(0)).toContain('Mei left, singing.')
})

test('a change that was saved just before the program died says so, and can be taken back', async () => {
  // Plays the program's death: as soon as a change to prose is announced, runs that are still open
  // are marked as interrupted. By then the text is saved, but the run has not finished.
  const die = (_channel: string, news: unknown) => {
    if ((news as DataChange).kinds?.includes('prose'))
      void talk.database.writeTransaction((db) => interruptNonTerminalRuns(db, 'startup_reconciliation'))
  }
  setPushTargets(() => [{ push: die }])
  onTestFinished(() => setPushTargets(() => []))
  await say([read(rain)], [edit(rain, 'waited', 'left')])
  expect(await talk.settled()).toBe('interrupted')
  // Taking the change back is announced as well, and the program dies only once.
  setPushTargets(() => [])
  const { items } = projectAssistantJournal(talk.runId, await talk.events())
  const call = items.findLast((item) => item.kind === 'tool')!
  expect(call).toMatchObject({ toolName: 'edit_document', state: 'completed' })
  expect(JSON.parse(call.resultPreview!)).toMatchObject({ changed: true, artifactRefs: [{ title: 'Rain' }] })

  const which = { ...talk.run, toolInstanceId: call.toolInstanceId! }
  expect(await talk.ask('aiAssistantGetChapterToolPreview', which)).toMatchObject({
    before: RAIN,
    after: 'It rained.\nMei left.',
    canUndo: true,
  })
  await talk.ask('aiAssistantUndoToolWrite', which)
  expect(await proseOf(0)).toBe(RAIN)

  // With the chapter deleted there is no current text to compare with, so the preview reports
  // `gone` and falls back on the words that the call proposed.
  await talk.database.writeTransaction((db) => deleteChaptersInTransaction(db, [chapterIds[0]!]))
  expect(await talk.ask('aiAssistantGetChapterToolPreview', which)).toMatchObject({
    status: 'gone',
    proposed: { after: 'left' },
  })
})

test('changes of one answer are written one after the other, each once', async () => {
  // The new text contains the old, so applying the same edit twice could add `She waited.` again.
  // The repeat reports `saved` but changes nothing, hence two copies for three calls.
  const more = edit(rain, 'waited.', 'waited.\nShe waited.')
  await say([read(rain)], [more, more, edit(rain, 'rained', 'poured')])
  expect(await talk.settled()).toBe('completed')
  expect(talk.results().slice(1)).toMatchObject([{ saved: true }, { saved: true }, { saved: true }])
  expect(await proseOf(0)).toBe('It poured.\nMei waited.\nShe waited.')
  expect(copiesOf(0)).toHaveLength(2)
})

// Rows give what the model wrote, the passage it replaces, the chapter around that and the text to
// expect. Without `passage` the whole chapter is replaced, and without `whole` the chapter is
// empty. Blank lines between all paragraphs count as spacing, not as scenes: `x\n\nB\n\nC` in
// place of `x` becomes `x\nB\nC`.
test.each([
  { case: 'blank lines between all paragraphs', written: '\nA\n\nB\n\n\nC\n', text: 'A\nB\n\nC' },
  { case: 'some blank lines', written: 'A\nB\n\nC', text: 'A\nB\n\nC' },
  { case: 'a long paragraph before a scene', written: 'Aaaaaa\n\nB\nC', text: 'Aaaaaa\n\nB\nC' },
  { case: 'blank lines, as the chapter has them', written: 'A\n\nB', whole: 'x\n\ny', text: 'A\n\nB' },
  {
    case: 'a passage over the end of a scene',
    written: 'A\n\nB',
    passage: 'x\n\ny',
    whole: 'w\nx\n\ny',
    text: 'A\n\nB',
  },
  {
    case: 'a passage that grows',
    written: 'x\n\nB\n\nC',
    passage: 'x',
    whole: 'w\nx',
    text: 'x\nB\nC',
  },
  { case: 'a break behind the last words', written: 'x\nB\n', passage: 'x', whole: 'w\nx\n', text: 'x\nB' },
  {
    case: 'a mark for the only blank line',
    written: '\n* * *\n',
    passage: '\n\n',
    whole: 'x\n\ny',
    text: '\n* * *\n',
  },
  {
    case: 'a blank line between two paragraphs, which is all that changes',
    written: 'x\n\ny',
    passage: 'x\ny',
    whole: 'w\nx\ny',
    text: 'x\n\ny',
  },
  {
    case: 'a chapter that lost its scenes when it was polished',
    written: 'Snow\nMei\nHobb',
    whole: 'Rain\nMei\n\nHobb',
    text: 'Snow\nMei\n\nHobb',
  },
  { case: 'signs of another kind', written: '"It\'s *me*."', whole: '“Who’s there?”', text: '“It’s me.”' },
  {
    case: 'signs that are all that changes',
    written: '“Who’s there?”',
    whole: '"Who\'s there?"',
    text: '“Who’s there?”',
  },
  { case: 'wide spaces before paragraphs', written: '　　甲\n　　乙', text: '甲\n乙' },
  { case: 'breaks that were escaped', written: '\\"A\\"\\nB', text: '"A"\nB' },
  { case: 'the signs of the chapter beside it', written: '"It\'s me."', marks: '“’', text: '“It’s me.”' },
  { case: 'the title above the text', written: '## Chapter 2: FLOOD\n\nIt rose.', text: 'It rose.' },
  { case: 'its number alone', written: '**Chapter 2**\nIt rose.', text: 'It rose.' },
  {
    case: 'a first sentence with a number',
    written: 'Chapter 2 was missing.\nA',
    text: 'Chapter 2 was missing.\nA',
  },
  {
    case: 'a title that its author has written there',
    written: 'Flood\nIt rose.',
    whole: 'Flood\nIt sank.',
    text: 'Flood\nIt rose.',
  },
])('$case', ({ written, whole = '', passage = whole, marks, text }) => {
  const start = whole.indexOf(passage)
  const setting = { locator: { kind: 'chapter', name: 'Flood' }, marks }
  expect(chapterProse.mend!(written, { start, end: start + passage.length }, whole, setting)).toBe(text)
})

// Two leading breaks open a new scene, unless blank lines stand between the added paragraphs as
// well: `\n\nA\n\nB` behind `x` gives `x\nA\nB`. A chapter whose paragraphs are all spaced gets
// the same gap before the new one.
test.each([
  { case: 'a paragraph', added: 'A\nB', text: 'x\nA\nB' },
  { case: 'a scene', added: '\n\nA\nB', text: 'x\n\nA\nB' },
  { case: 'a scene of one paragraph', added: '\n\nA', text: 'x\n\nA' },
  { case: 'a scene, escaped', added: '\\n\\nA\\nB', text: 'x\n\nA\nB' },
  { case: 'a scene where its author has begun one', whole: 'x\n\n', added: '\n\nA\nB', text: 'x\n\nA\nB' },
  { case: 'a paragraph, with a blank line before each', added: '\n\nA\n\nB', text: 'x\nA\nB' },
  { case: 'a paragraph of a spaced chapter', whole: 'x\n\ny\n\nz', added: 'A', text: 'x\n\ny\n\nz\n\nA' },
  { case: 'the first one', whole: '', added: '\n\nA\nB', text: 'A\nB' },
])('what goes on behind a chapter begins $case', ({ whole = 'x', added, text }) => {
  expect(changed(whole, { added }, chapterProse, { locator: { kind: 'chapter', name: 'Ebb' } }).text).toBe(
    text,
  )
})

test.each(['read', 'written'])(
  'a chapter that was %s by its whole name is not mixed up with one that bears a part of it now',
  async (how) => {
    const lighthouse = { kind: 'chapter', name: 'Lighthouse', filter: { number: 3 } }
    await talk.database.writeTransaction((db) =>
      updateChapter(db, { id: chapterIds[2]!, title: lighthouse.name }),
    )
    const whole = { ...harbour, filter: { number: 2 } }
    if (how === 'read') {
      await authorWrites(1, 'The harbour.')
      await authorWrites(2, 'The lighthouse.')
      await talk.call([read(whole), read(lighthouse)])
    } else await talk.call([replace(whole, 'The harbour.'), replace(lighthouse, 'The lighthouse.')])
    // Chapter 2 becomes `Quay` and chapter 3 takes over `Harbour`. A model that goes on saying
    // `Harbour` means chapter 2, while the name now leads to chapter 3.
    await talk.database.writeTransaction((db) => {
      updateChapter(db, { id: chapterIds[1]!, title: 'Quay' })
      updateChapter(db, { id: chapterIds[2]!, title: harbour.name })
    })
    // These are two answers, not two calls of one. The first is told that its document is now
    // called `Quay`, and sending the same again is refused too, as a read is required.
    const [refused, again] = await talk.call([replace(harbour, 'Boats.')], [replace(harbour, 'Boats.')])
    expect(refused).toMatchObject({ code: 'DOCUMENT_RENAMED', current: { name: 'Quay' } })
    expect(again).toMatchObject({ code: 'READ_REQUIRED' })
    expect(await proseOf(2)).toBe('The lighthouse.')
  },
)

test('a break that was escaped twice is one behind a passage that was copied exactly, too', async () => {
  // The new text carries a backslash and an `n` as characters while the old passage has no
  // backslash, so they are taken for line breaks. The blank line they make stays.
  await talk.call([read(rain)], [edit(rain, 'Mei waited.', 'Mei waited.\\n\\nShe sang.')])
  expect(await proseOf(0)).toBe(`${RAIN}\n\nShe sang.`)
})
