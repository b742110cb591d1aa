import { afterEach, beforeEach, expect, test } from 'vitest'
import { saveSessionAttachment } from '../assistant/index.ts'
import { connectRecordPorts, type RealValues } from '../assistant/record/index.ts'
import { runPlainTextJob } from '../novel/manuscripts/index.ts'
import { ScriptedConversation } from './scripted-conversation.ts'

const BORROWED = 'The tide took the ferry at dawn.'

/** Keeps whatever holds the borrowed words in memory, as a subject would that lets the assistant read a book. */
function keepInMemory(real: Map<string, RealValues>): () => void {
  const keep = (id: string, values: RealValues) => void real.set(id, { ...real.get(id), ...values })
  return connectRecordPorts({
    realValues: () => real,
    whatMayBeStored(_connection, { kind, id, phase }, value) {
      type Value = typeof value
      if (!JSON.stringify(value ?? null).includes(BORROWED)) return value
      if (!id || phase === 'provisional' || kind === 'proposal') return null
      if (kind === 'args') keep(id, { args: value as string })
      else if (kind === 'result') keep(id, { result: value })
      else if (kind === 'reply') keep(id, { result: JSON.parse(value as string) as unknown })
      else keep(id, { text: value as string })
      return (kind === 'args' ? '{}' : kind === 'reply' ? '[]' : 'withheld') as Value
    },
  })
}

let talk: ScriptedConversation
let disconnect: () => void
beforeEach(async () => {
  talk = await ScriptedConversation.start()
  disconnect = keepInMemory(new Map())
})
afterEach(async () => {
  disconnect()
  await talk.end()
})

const everythingStored = () =>
  talk.database.read((db) => {
    const tables = db.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").pluck().all() as string[]
    return JSON.stringify(tables.map((name) => db.prepare(`SELECT * FROM "${name}"`).all()))
  })

const options = [{ label: 'This' }, { label: 'That' }]
const ask = (question: string) => ({ name: 'ask', args: { questions: [{ question, options }] } })

test('words that may not be stored are in no table, and the model reads them all the same', async () => {
  const { database, sessionId } = talk
  const book = { sessionId, name: 'book.txt', bytes: new TextEncoder().encode(BORROWED) }
  await saveSessionAttachment(database, book, runPlainTextJob)
  await talk.send(
    `Like this: ${BORROWED}`,
    { reasoning: [BORROWED], calls: [{ name: 'search_file_content', args: { query: BORROWED } }] },
    { calls: [ask(`Why "${BORROWED}"?`)] },
    { calls: [ask('Which sentence?')] },
    { text: [BORROWED] },
  )
  expect(await talk.settled()).toBe('waiting_user')
  const { interactionId } = (await talk.cards())[0]!
  const answers = [{ question: 'Which sentence?', answers: [BORROWED] }]
  await talk.ask('aiAssistantAskRespond', { ...talk.run, interactionId, answers })
  expect(await talk.settled()).toBe('completed')

  expect(everythingStored()).not.toContain(BORROWED)
  const { messages } = talk.server.requests.at(-1)!
  const read = messages.filter((message) => JSON.stringify(message).includes(BORROWED))
  // The message, a search with its thought and its hit, the refused question, and the answer to the other one.
  expect(read.map(({ role }) => role)).toEqual(['user', 'assistant', 'tool', 'assistant', 'tool'])
  expect(read[1]).toMatchObject({ reasoning_content: BORROWED })
  expect(JSON.stringify(messages)).toContain('NOT_STORABLE')
})

test('of two answers from two windows the first counts, also where neither is stored', async () => {
  await talk.send('Go', { calls: [ask('Which sentence?'), ask('Which word?')] }, { text: ['I see.'] })
  expect(await talk.settled()).toBe('waiting_user')
  const [first, second] = await talk.cards()
  const answer = (card: typeof first, words: string) =>
    talk.ask('aiAssistantAskRespond', {
      ...talk.run,
      interactionId: card!.interactionId,
      answers: [{ question: 'Which sentence?', answers: [words] }],
    })
  await answer(first, BORROWED)
  await expect(answer(first, `Not this one: ${BORROWED}`)).rejects.toThrow('CONFLICT')
  expect(await answer(first, BORROWED)).toEqual({ outcome: 'already_recorded' })
  await answer(second, 'Ferry.')
  expect(await talk.settled()).toBe('completed')
  const read = talk.toolAnswers().join()
  expect(read).toContain(BORROWED)
  expect(read).not.toContain('Not this one')
})
