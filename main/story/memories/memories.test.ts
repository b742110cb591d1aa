/*
 * Checks the memory store against a database: how text is split into statements, how memories keep
 * or lose their known origin, what the budgets refuse, and which memories reach the context at a
 * given chapter. Each test starts from a new story, whose connection and project stand in
 * variables that all tests share. Raw SQL plays the part of another device, since it gets past the
 * checks and records of the functions under test. The last test goes through the IPC handlers and
 * therefore opens a database of its own.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { CONTEXT_MEMORY_BUDGETS } from '../../../shared/story/index.ts'
import { askAsPage } from '../../ipc/ask-as-page.ts'
import { clearAccountIpcHandlers } from '../../ipc/index.ts'
import { createProject } from '../../novel/index.ts'
import { accountRuntime, type Connection, LocalDatabase } from '../../runtime/index.ts'
import { endOfNumber, StoryOnPaper } from '../story-on-paper.ts'
import { AUTHOR } from './evidence.ts'
import {
  createAgentMemory,
  createUserMemory,
  deleteAgentMemory,
  deleteUserMemory,
  getUserMemorySummary,
  listAgentMemories,
  listUserMemories,
  registerMemoryHandlers,
  selectUserMemories,
  selectVisibleProjectMemories,
  updateAgentMemory,
  updateUserMemory,
} from './index.ts'
import { statementsOf } from './statements.ts'

let story: StoryOnPaper
let connection: Connection
let projectId: string
beforeEach(() => {
  story = new StoryOnPaper()
  ;({ connection, projectId } = story)
})

const remember = (content: string, visibleFromChapterId?: string) =>
  createAgentMemory(connection, { projectId, content, visibleFromChapterId }, AUTHOR, {}, story.env)

test('a statement is a whole plain paragraph', () => {
  // A fence is closed only by the mark that opened it, so the tildes inside the backtick block end
  // nothing and the line after them is still code.
  const text = [
    'Ada is  tall.\nShe hates rain.',
    '"Quoted words."',
    '> cited',
    'Before the code.\n```\nin code\n~~~\nstill in code\n```\nAfter it.',
    '    indented',
    '1. Keep it short.',
  ].join('\n\n')
  // The line break and the double blank become single blanks, and a fence splits a paragraph even
  // without an empty line beside it. A numbered item counts as plain text.
  expect(statementsOf(text)).toEqual([
    'Ada is tall. She hates rain.',
    'Before the code.',
    'After it.',
    '1. Keep it short.',
  ])
})

test('an author writes, changes and deletes memories of a novel and of all novels', () => {
  const chapter = story.chapter()
  // Words that the author typed carry no evidence, so there is nothing that could have changed and
  // the state is available.
  const known = { actor: 'author', state: 'available', evidence: [] }
  const { id } = remember(' Short sentences. ', chapter)
  updateAgentMemory(connection, id, { content: 'Long sentences.' }, AUTHOR, story.env)
  expect(listAgentMemories(connection, projectId)).toMatchObject([
    { id, content: 'Long sentences.', visibleFromChapterId: chapter, source: 'manual', provenance: known },
  ])
  // Provenance is tied to a hash of the content alone, so moving the memory to another chapter
  // does not cost it its origin.
  expect(updateAgentMemory(connection, id, { visibleFromChapterId: null }, AUTHOR)).toMatchObject({
    visibleFromChapterId: null,
    provenance: known,
  })
  // Another device knows the words, but not where they come from.
  connection.prepare('UPDATE agent_memories SET content = ?').run('No sentences.')
  // The raw update left the recorded hash as it was; it no longer fits the content, so the origin
  // reads as unknown.
  expect(listAgentMemories(connection, projectId)).toMatchObject([{ provenance: { actor: 'unknown' } }])
  expect(deleteAgentMemory(connection, id)).toEqual({ ok: true })
  expect(listAgentMemories(connection, projectId)).toEqual([])

  const general = createUserMemory(connection, 'No adverbs. 😀', AUTHOR)
  // Without new content the row is still revised, which puts an update into the outbox, while the
  // provenance stays as recorded.
  updateUserMemory(connection, general.id, undefined, AUTHOR)
  expect(listUserMemories(connection)).toMatchObject([{ content: 'No adverbs. 😀', provenance: known }])
  // Characters are counted as UTF-16 units: twelve up to and including the last blank, and two for
  // the emoji.
  expect(getUserMemorySummary(connection)).toEqual({ count: 1, usedChars: 14 })
  expect(deleteUserMemory(connection, general.id)).toEqual({ ok: true })
  // Deleting an unknown memory succeeds quietly and, as the outbox shows next, leaves no entry
  // there.
  expect(deleteUserMemory(connection, 'nobody')).toEqual({ ok: true })
  expect(story.outbox('user_memories')).toEqual(['create', 'update', 'delete'])
})

// The attempts are functions because this table is built before `beforeEach` has set the
// connection.
test.each<[string, () => unknown]>([
  ['Project ID is required.', () => listAgentMemories(connection, ' ')],
  ['Content is required.', () => remember(' ')],
  ['Agent memory not found: x', () => updateAgentMemory(connection, 'x', {}, AUTHOR)],
  ['Content is required.', () => createUserMemory(connection, ' ', AUTHOR)],
  ['User memory not found: x', () => updateUserMemory(connection, 'x', 'y', AUTHOR)],
  [
    'Content cannot be empty.',
    () => updateUserMemory(connection, createUserMemory(connection, 'y', AUTHOR).id, ' ', AUTHOR),
  ],
])('refuses with %j', (reason, attempt) => {
  expect(attempt).toThrow(reason)
})

test('memories that would not fit into the context are refused, but a full store can be revised', () => {
  const { maxEntryChars, maxContextChars } = CONTEXT_MEMORY_BUDGETS.project
  const whole = 'x'.repeat(maxEntryChars)
  const refused = (reason: string, limit: number) => expect.objectContaining({ details: { reason, limit } })
  expect(() => remember(`${whole}x`)).toThrow(refused('memory_too_long', maxEntryChars))
  // Entries of the greatest length fill the whole budget, so even a single further character is
  // refused.
  const ids = Array.from({ length: maxContextChars / maxEntryChars }, () => remember(whole).id)
  expect(() => remember('x')).toThrow(refused('memories_full', maxContextChars))
  // The shortened entry gives back all but five of its characters, which makes room for the new
  // memory after it.
  expect(updateAgentMemory(connection, ids[0]!, { content: 'short' }, AUTHOR).content).toBe('short')
  expect(remember('x').content).toBe('x')
})

test('where two computers have stored more than fits, a memory can still be corrected, but not grow', () => {
  const { maxEntryChars, maxContextChars } = CONTEXT_MEMORY_BUDGETS.project
  // One character below the limit of an entry, so that a longer version is refused for the sum of
  // all memories and not for its own length.
  const whole = 'x'.repeat(maxEntryChars - 1)
  const [id = ''] = Array.from({ length: maxContextChars / maxEntryChars }, () => remember(whole).id)
  const insert = connection.prepare(
    `INSERT INTO agent_memories (id, project_id, content, created_at, updated_at) VALUES ('other', ?, ?, 0, 0)`,
  )
  // Written past the budget check, this row brings the project above its limit, as a sync from a
  // second computer could.
  insert.run(projectId, whole)
  const change = (content: string) => updateAgentMemory(connection, id, { content }, AUTHOR).content
  expect(() => change(`${whole}y`)).toThrow('记忆预算已满')
  // With a string as its pattern, `replace` changes only the first x. The length stays the same,
  // and that is what lets the correction through.
  const corrected = whole.replace('x', 'y')
  expect(change(corrected)).toBe(corrected)
})

test('the context holds what is true at its chapter, the oldest first, as far as it has room', () => {
  const [first, second] = [story.chapter(), story.chapter()]
  remember('always')
  remember('from the first', first)
  remember('from the second', second)
  const at = (order: number) =>
    selectVisibleProjectMemories(connection, projectId, endOfNumber(order)).selected.map(
      ({ content }) => content,
    )
  // Place 0 lies before the first chapter, so only the memory without a chapter holds there. Each
  // further chapter adds its own.
  expect([at(0), at(1), at(2)]).toEqual([
    ['always'],
    ['always', 'from the first'],
    ['always', 'from the first', 'from the second'],
  ])
  // A memory whose chapter is deleted is no longer visible anywhere, though it is still stored.
  story.deleteChapter(first)
  expect(at(9)).toEqual(['always', 'from the second'])

  // Another device may have stored more than fits.
  const add = connection.prepare(
    'INSERT INTO user_memories (id, content, created_at, updated_at) VALUES (?, ?, ?, 0)',
  )
  const { maxContextChars } = CONTEXT_MEMORY_BUDGETS.user
  // The first leaves room for five characters: the one of six is skipped, and the one of five
  // fills the budget exactly. The index is also the creation time, which fixes the order.
  for (const [index, length] of [maxContextChars - 5, 6, 5].entries())
    add.run(`${index}`, 'x'.repeat(length), index)
  expect(selectUserMemories(connection)).toMatchObject({
    selected: [{ id: '0' }, { id: '2' }],
    omittedCount: 1,
    totalChars: maxContextChars,
    totalStored: 3,
    totalVisible: 3,
  })
})

test('a memory that changed while its author was writing it anew is not written over', async () => {
  accountRuntime.select('anna')
  const database = new LocalDatabase(':memory:')
  registerMemoryHandlers(() => database)
  // The handlers are registered outside this test's own scope, so they are cleared before their
  // database is closed.
  onTestFinished(() => {
    clearAccountIpcHandlers()
    database.close()
  })
  const novel = await database.writeTransaction((db) => createProject(db, { title: 'Tides' }))
  const memories = [
    ['agentMemoryUpdate', await askAsPage('agentMemoryCreate', { projectId: novel.id, content: 'Rain' })],
    ['userMemoryUpdate', await askAsPage('userMemoryCreate', { content: 'Rain' })],
  ] as const
  for (const [channel, { id }] of memories) {
    // Both writes claim to have started from Rain. That is true for Fog; by the time of Snow the
    // stored content is Fog, so the second write is refused.
    const write = (content: string) => askAsPage(channel, { id, content, before: { content: 'Rain' } })
    await expect(write('Fog')).resolves.toMatchObject({ content: 'Fog' })
    await expect(write('Snow')).rejects.toThrow('ALREADY_EXISTS')
  }
})
