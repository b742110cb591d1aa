/*
 * What the model is told about a novel is checked here by searching the text of the requests sent
 * to it. `beginNovel` creates a novel with empty chapters and starts a conversation bound to it;
 * it has to come first, since it fills the ids that `write` and the SQL statements use. Tests then
 * bring chapters, language or window size into a certain state, send a message, and look in
 * `asked` for what each request contained. A scripted answer may also be a function, which runs
 * when its request arrives.
 */
import { afterEach, expect, test } from 'vitest'
import { callOf } from '../../backend/models/index.ts'
import { insertCompactionCheckpoint } from '../assistant/record/index.ts'
import { createChapter, createProject, requireChapterDocumentService } from '../novel/index.ts'
import { createAgentMemory, createAsset } from '../story/index.ts'
import { ScriptedConversation } from './scripted-conversation.ts'

let talk: ScriptedConversation
let projectId: string
/**
 * In the order of the titles and counted from 0, while the model hears chapter numbers counted
 * from 1: index 0 is chapter 1.
 */
let chapterIds: string[]
afterEach(() => talk.end())

const DONE = { text: ['Done.'] }
/**
 * One string for each request of the conversation so far, across several messages of the author;
 * the first one is at index 0.
 */
const asked = () => talk.server.requests.map(({ messages }) => JSON.stringify(messages))
const write = (index: number, text: string) =>
  requireChapterDocumentService().applyProseEdit(chapterIds[index]!, {
    mode: 'append',
    text,
    writer: 'author',
  })

async function beginNovel(...titles: string[]) {
  // The setup gets the database as an argument because `talk` is assigned only after the start is
  // through.
  talk = await ScriptedConversation.start(async (database) => {
    await database.writeTransaction((db) => {
      projectId = createProject(db, { title: 'Tides', language: 'en-US' }).id
      chapterIds = titles.map((title) => createChapter(db, { projectId, title }).id)
    })
    return { scopeType: 'project', projectId }
  })
}

test('what holds from a chapter on is before the model until the next one is written', async () => {
  await beginNovel('Ebb', 'Flood')
  await write(0, 'The tide went out.')
  await requireChapterDocumentService().storeLiveBody(chapterIds[0]!)
  // `index` picks the chapter from which the wish holds; whether the model hears it depends on how
  // far the novel has been written.
  const wishFrom = (index: number, content: string) =>
    talk.database.writeTransaction((db) =>
      createAgentMemory(db, { projectId, content, visibleFromChapterId: chapterIds[index]! }, null),
    )
  await wishFrom(0, 'Present tense from here on.')
  await wishFrom(1, 'Nobody names the ferry any more.')
  // Without this the replacement of the chapter would stop at a card instead of running through to
  // the third request.
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
  const flood = { kind: 'chapter', name: 'Flood' }
  const written = callOf('replace_document', { ...flood, content: 'The tide comes in.' })
  await talk.send('Write chapter 2', callOf('read_document', flood), written, DONE)
  expect(await talk.settled()).toBe('completed')
  const wishes = (messages: string) => [messages.includes('Present tense'), messages.includes('the ferry')]
  // One row for each request: at the start, after reading chapter 2, and after writing it. The
  // first wish holds from chapter 1, which has text already; the second joins as soon as chapter 2
  // has some.
  expect(asked().map(wishes)).toEqual([
    [true, false],
    [true, false],
    [true, true],
  ])
  // In its place, or nothing behind it comes from the provider's cache.
  const [first, second] = talk.server.requests.map(({ messages }) => messages)
  expect(second!.slice(0, first!.length)).toEqual(first)
})

test('a chapter counts as written from its first sentence on', async () => {
  await beginNovel('Ebb')
  await write(0, 'The tide went out.')
  await talk.send('Go on', DONE)
  await talk.settled()
  // "The tide went out." makes the four words.
  expect(asked()[0]).toMatch(/Latest written chapter: 1, .*Ebb.*, 4 words/)
})

test('of a Japanese novel the model hears that its length is counted in characters', async () => {
  await beginNovel('Ebb')
  await talk.send('Go on', DONE)
  await talk.settled()
  // The language changes between two messages of one conversation, so the note has to follow the
  // novel as it is now, not as it was when the conversation began.
  await talk.database.writeTransaction((db) => db.exec("UPDATE projects SET language = 'ja-JP'"))
  await talk.send('Go on', DONE)
  await talk.settled()
  expect(asked().map((messages) => messages.includes('counted in characters'))).toEqual([false, true])
})

test('the next chapter is the first one without text, and the model can read its scene at once', async () => {
  await beginNovel('Ebb', 'Flood', 'Storm', 'Calm')
  for (const index of [0, 2]) await write(index, 'The tide went out.')
  // Takes the handle out of the request itself, as a model would have to. The few free characters
  // around the title leave room for quotes that JSON has escaped.
  const look = (messages: readonly object[]) => {
    const chapter = /Next chapter, outline only: 2, .{0,4}Flood.{0,4}, ref (\w+)/.exec(
      JSON.stringify(messages),
    )?.[1]
    return { calls: [{ name: 'read_scene_state', args: { chapter } }] }
  }
  await talk.send('Write the next chapter', look, DONE)
  await talk.settled()
  // Here 2 is a count, Flood and Calm; the "2" in the pattern above is the number of the next
  // chapter.
  expect(asked()[0]).toContain('Chapters not written yet: 2')
  // Chapters 1 and 3 have text and neither is recorded, but for the scene of chapter 2 just the
  // one before it matters, so the list has a single entry.
  expect(talk.results()[0]).toMatchObject({
    target: { number: 2, title: 'Flood' },
    recordBehind: [{ chapter: 1, why: 'not recorded' }],
  })
})

test('a planned chapter comes next before one that has only a title', async () => {
  await beginNovel('Ebb', 'Flood', 'Storm')
  await write(0, 'The tide went out.')
  // Gives chapter 3 an outline. Chapter 2 is earlier and empty too, but has nothing except its
  // title, so it is passed over.
  await talk.database.writeTransaction((db) =>
    db.prepare("UPDATE chapters SET outline_summary = 'It sinks.' WHERE id = ?").run(chapterIds[2]),
  )
  await talk.send('Write the next chapter', DONE)
  await talk.settled()
  expect(asked()[0]).toMatch(/Next chapter, outline only: 3, .{0,4}Storm/)
})

test('of a written chapter whose text is still in the cloud the model hears no length', async () => {
  await beginNovel('Ebb')
  // The three text columns are emptied and `continuity_content_hash` is the one that is set: the
  // chapter still counts as written, though there is nothing to count words in.
  await talk.database.writeTransaction((db) =>
    db.exec(
      "UPDATE chapters SET yjs_state = NULL, content = NULL, text_hash = NULL, continuity_content_hash = 'settled'",
    ),
  )
  await talk.send('Go on', DONE)
  await talk.settled()
  expect(asked()[0]).toContain('Latest written chapter: 1, ')
  expect(asked()[0]).not.toContain('0 words')
})

test('where not all chapters have room, a model with a small window sees those that it has just read', async () => {
  await beginNovel('Ebb', 'Flood', 'Storm')
  // The lines come to about 9,000 characters, so an answer of more than 8,000 still holds nearly
  // the whole chapter.
  const lines = Array.from({ length: 400 }, (_, line) => `第${line}行，潮水退去，码头上没有人说一句话。`)
  for (const index of chapterIds.keys()) await write(index, lines.join('\n'))
  await talk.ask('modelProviderUpdate', { id: talk.model.providerId, contextWindowTokens: 28_000 })
  const read = (name: string) => callOf('read_document', { kind: 'chapter', name })
  await talk.send('Compare', read('Ebb'), read('Flood'), read('Storm'), DONE)
  await talk.settled()
  // The window can't hold three chapters. The one read first gives way, and the two latest stay.
  expect(talk.toolAnswers().map((answer) => answer.length > 8000)).toEqual([false, true, true])
})

test('of what a model with a small window has just read it loses no more than has to go', async () => {
  await beginNovel('Ebb')
  // 150 lines of 16 characters and their breaks, 2,549 in all. The answer below has to be cut, yet
  // must keep more than 1,500 characters instead of being dropped whole.
  await write(0, Array.from({ length: 150 }, () => '潮水退去，码头上没有人说一句话。').join('\n'))
  await talk.ask('modelProviderUpdate', { id: talk.model.providerId, contextWindowTokens: 7_500 })
  await talk.send('Read', callOf('read_document', { kind: 'chapter', name: 'Ebb' }), DONE)
  await talk.settled()
  const [answer] = talk.toolAnswers()
  expect(answer).toContain('"omitted":true')
  expect(answer!.length).toBeGreaterThan(1500)
})

test('the model knows all main characters by name', async () => {
  await beginNovel('Ebb')
  const names = ['Adaline', 'Boris', 'Cyrus', 'Dinah', 'Edwin', 'Flora']
  await talk.database.writeTransaction((db) => {
    for (const name of names) createAsset(db, { projectId, type: 'character', name, importance: 5 })
  })
  await talk.send('Hi', DONE)
  await talk.settled()
  // Collects the names that are missing, so a failure says which ones the model was not told.
  expect(names.filter((name) => !asked()[0]!.includes(name))).toEqual([])
})

test('a model that fell silent hears so when it is asked again, and only then', async () => {
  talk = await ScriptedConversation.start()
  // The blank text makes the model be asked again. That second request carries the remark, and the
  // third, which follows a proper call, no longer does.
  await talk.send('One', { text: [''] }, callOf('list_projects', {}), DONE)
  await talk.settled()
  expect(asked().map((messages) => messages.includes('ended without any text'))).toEqual([false, true, false])
})

test('whoever reads again what a summary has taken from view goes in no circle', async () => {
  await beginNovel('Ebb')
  const read = callOf('read_document', { kind: 'chapter', name: 'Ebb' })
  // Runs when the sixth request arrives, before it is answered, and returns the same call once
  // more.
  const sumUp = () => {
    talk.database.read((db) => {
      const { sessionId } = talk
      const parts = 'SELECT id, ordinal FROM ai_assistant_message_parts ORDER BY ordinal'
      // The checkpoint keeps the first part and covers the rest up to the last ordinal, so the
      // five earlier readings are out of the model's view.
      const [first, ...rest] = db.prepare(parts).all() as { id: string; ordinal: number }[]
      const summary = { summary: 'Read.', sourceHash: '', retainedPartIds: [first!.id], executionFacts: [] }
      insertCompactionCheckpoint(db, { sessionId, coversThroughOrdinal: rest.at(-1)!.ordinal, ...summary })
    })
    return read
  }
  await talk.send('Review', read, read, read, read, read, sumUp, DONE)
  expect(await talk.settled()).toBe('completed')
  const { turns } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  const outcomes = turns[0]!.items.flatMap((item) => (item.kind === 'tool' ? item.resultPreview : []))
  // Four equal readings pass and the fifth is blocked as a repetition. The sixth is the same call,
  // but after the summary the model has reason to read again, so it goes through.
  expect(outcomes.map((result) => result!.includes('tool_progress_blocked'))).toEqual([
    false,
    false,
    false,
    false,
    true,
    false,
  ])
})
