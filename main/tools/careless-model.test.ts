import { afterEach, beforeEach, expect, test } from 'vitest'
import { ScriptedConversation } from './scripted-conversation.ts'

let talk: ScriptedConversation
beforeEach(async () => {
  talk = await ScriptedConversation.start()
})
afterEach(() => talk.end())

test.each(['12', -1])('an answer for which the server counts %j tokens is an answer', async (input) => {
  await talk.send('Hi', { text: ['Hello.'], usage: { input: input as number, output: 3 } })
  expect(await talk.settled()).toBe('completed')
})

test.each([
  ['no arguments', 'null', undefined],
  ['a bare text', '"chapters"', false],
  ['what is nested too deep', `{"query":${'['.repeat(5000)}${']'.repeat(5000)}}`, false],
])('a call with %s ends no conversation', async (_what, args, ok) => {
  await talk.send('Hi', { calls: [{ name: 'list_projects', args }] }, { text: ['Then not.'] })
  expect(await talk.settled()).toBe('completed')
  expect(talk.results()[0]?.ok).toBe(ok)
})

test('a conversation in which an earlier version has stored such a call goes on', async () => {
  await talk.call([{ name: 'list_projects', args: {} }])
  await talk.database.writeTransaction((db) =>
    db.exec(`UPDATE ai_assistant_message_parts SET payload_json = json_set(payload_json, '$.args', 'null')
             WHERE kind = 'tool'`),
  )
  await talk.send('And now?', { text: ['Now, too.'] })
  expect(await talk.settled()).toBe('completed')
})

test('after a break a model has its thoughts again, and all the room for its answer', async () => {
  await talk.ask('modelProviderUpdate', { id: talk.model.providerId, maxTokens: 4000 })
  const reasoning = Array.from({ length: 460 }, (_, index) => `Thought number ${index + 1000} of many. `)
  await talk.send('Go', { reasoning, text: ['x'], cutAfter: 450 }, { text: ['Done.'] })
  expect(await talk.settled()).toBe('completed')
  const { messages, body } = talk.server.requests.at(-1)!
  expect(JSON.stringify(messages)).toContain('Thought number 1010')
  expect(body).toMatchObject({ max_tokens: 4000 })
})

test('what a model thought before its last try failed stays with what it said then', async () => {
  const failure = { code: 'insufficient_quota', message: 'No credit.' }
  const broken = { reasoning: ['Mei first. '], text: ['Rain '], failure }
  await talk.send('Go', { calls: [{ name: 'list_projects', args: {} }] }, broken)
  expect(await talk.settled()).toBe('error')
  expect(talk.server.requests).toHaveLength(2)
  await talk.send('And now?', { text: ['Done.'] })
  expect(await talk.settled()).toBe('completed')
  const said = talk.server.requests.at(-1)!.messages.findLast(({ role }) => role === 'assistant')
  expect(said).toMatchObject({
    reasoning_content: 'Mei first. ',
    content: expect.stringContaining('Rain') as string,
  })
})
