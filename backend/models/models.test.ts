/*
 * Runs the scripted model server against the OpenAI client library, to show that a client written
 * elsewhere can read its answers and gets errors for requests that break the rules. Each test
 * starts a server with its own list of answers, which successive requests use up in order, and a
 * hook closes it afterwards. The refusals are matched by their message, so a request that fails
 * for another reason does not pass.
 */
import OpenAI from 'openai'
import { afterEach, expect, test } from 'vitest'
import { type ModelServer, startModelServer } from './index.ts'
import type { Answer, ModelScript } from './index.ts'

/**
 * Holds one server, so a test may call clientOf once; a second call would lose the first server
 * without closing it.
 */
let server: ModelServer | undefined
afterEach(() => server?.close())

/**
 * Without retries an error reaches the test at once, and no request is sent twice.
 */
async function clientOf(answers: Answer[], more: Partial<ModelScript> = {}) {
  server = await startModelServer({ answers, ...more })
  return new OpenAI({ apiKey: 'k', baseURL: server.url, maxRetries: 0, logLevel: 'off' })
}

const user = { role: 'user' as const, content: 'Hi' }

test('another client reads text, calls, usage and the finish reason from either interface', async () => {
  const answer: Answer = {
    text: ['Rain ', 'fell.'],
    calls: [{ name: 'look', args: { at: 'the sky' }, id: 'call_1' }],
    usage: { input: 70, output: 7 },
  }
  // Three answers for the three requests below, in their order: a streamed chat, a streamed
  // response and a chat in one piece.
  const client = await clientOf([answer, answer, { text: ['whole'] }])
  const chat = client.chat.completions.stream({
    model: 'm',
    messages: [user],
    stream_options: { include_usage: true },
  })
  const { choices, usage } = await chat.finalChatCompletion()
  // The script names no finish reason; it follows from the call. The arguments, an object in the
  // script, arrive as JSON text.
  expect(choices[0]).toMatchObject({
    finish_reason: 'tool_calls',
    message: {
      content: 'Rain fell.',
      tool_calls: [{ id: 'call_1', function: { name: 'look', arguments: '{"at":"the sky"}' } }],
    },
  })
  // There is a figure here only because the request asked for usage in its stream options.
  expect(usage?.prompt_tokens).toBe(70)
  const response = await client.responses.stream({ model: 'm', input: 'Hi' }).finalResponse()
  expect(response.output).toMatchObject([
    { type: 'message' },
    { type: 'function_call', call_id: 'call_1', arguments: '{"at":"the sky"}' },
  ])
  const whole = await client.chat.completions.create({ model: 'm', messages: [user] })
  expect(whole.choices[0]?.message.content).toBe('whole')
})

test('it refuses what real servers refuse', async () => {
  // No answers are needed, since each request should be refused before one is used.
  const client = await clientOf([])
  const call = (id: string, args = '{}') => ({
    role: 'assistant' as const,
    tool_calls: [{ id, type: 'function' as const, function: { name: 'look', arguments: args } }],
  })
  const result = (id: string) => ({ role: 'tool' as const, tool_call_id: id, content: 'sky' })
  // Each conversation breaks one rule: a call left open at the end, a call followed by something
  // else, a result without a call, an id used again after its result, arguments cut off in the
  // middle, and an assistant's message at the end.
  const refused = [
    [[user, call('a')], /without a result/],
    [[user, call('a'), user], /followed by a result/],
    [[user, result('a')], /no call with the id/],
    [[user, call('a'), result('a'), call('a'), result('a')], /used twice/],
    [[user, call('a', '{"at"'), result('a')], /not an object/],
    [[user, { role: 'assistant' as const, content: 'Hello' }], /last message/],
  ] as const
  for (const [messages, reason] of refused) {
    // The table is readonly through "as const", so the messages are copied into a list that the
    // client's types accept.
    await expect(client.chat.completions.create({ model: 'm', messages: [...messages] })).rejects.toThrow(
      reason,
    )
  }
})

test.each<[string, object, RegExp]>([
  ['that is no object', { anyOf: [{ type: 'object' }] }, /type: "object"/],
  [
    'with a rule that some can not read',
    { type: 'object', properties: { at: { type: 'string', maxLength: 9 } } },
    /'maxLength' is not permitted/,
  ],
])('it refuses a tool %s', async (_, parameters, reason) => {
  const client = await clientOf([])
  const tools = [{ type: 'function' as const, function: { name: 'look', parameters: { ...parameters } } }]
  await expect(client.chat.completions.create({ model: 'm', messages: [user], tools })).rejects.toThrow(
    reason,
  )
})

test('arguments quote the latest result of a tool', async () => {
  // The path starts with the name of the tool and goes on into its result: items, then the first
  // of them, then its id. The result below has a line of prose before its JSON, which must not get
  // in the way, and the quote becomes "d1".
  const quote = { name: 'read', args: { id: { $result: 'find.items.0.id' } } }
  const client = await clientOf([{ calls: [quote] }])
  const call = { id: 'c', type: 'function' as const, function: { name: 'find', arguments: '{}' } }
  const { choices } = await client.chat.completions.create({
    model: 'm',
    messages: [
      user,
      { role: 'assistant', tool_calls: [call] },
      { role: 'tool', tool_call_id: 'c', content: 'Saved.\n{"items":[{"id":"d1"}]}' },
    ],
  })
  expect(choices[0]?.message.tool_calls).toMatchObject([{ function: { arguments: '{"id":"d1"}' } }])
})

test('with Responses, an item must bring along all that it stands on', async () => {
  const client = await clientOf([{ text: ['Rain.'], reasoning: ['Wet.'] }, { text: ['Rain.'] }])
  // With nothing stored on the server, the reasoning item has to carry its content in encrypted
  // form, so that the client can bring it back.
  const sealed = { store: false, include: ['reasoning.encrypted_content' as const] }
  const asked = { role: 'user' as const, content: 'Weather?' }
  const first = await client.responses.create({ model: 'm', input: 'Weather?', ...sealed })
  const [thought, said] = first.output
  // The cast lets through items that the client's types would reject, as some are wrong on
  // purpose.
  const ask = (items: unknown[]) =>
    client.responses.create({ model: 'm', input: [asked, ...items, asked] as never })
  // The same reasoning item without its encrypted content, which leaves just an id that the server
  // cannot look up.
  const { encrypted_content: _, ...opened } = thought as unknown as Record<string, unknown>
  // The cases in turn: reasoning without the message that followed it, reasoning without its
  // content, one item twice, and a message whose id has the wrong prefix.
  await expect(ask([thought])).rejects.toThrow(/required following item/)
  await expect(ask([opened, said])).rejects.toThrow(/not found/)
  await expect(ask([said, said])).rejects.toThrow(/Duplicate item/)
  await expect(ask([{ ...said, id: 'a' }])).rejects.toThrow(/begins with 'msg'/)
  await expect(client.responses.create({ model: 'm', input: 'Hi', max_output_tokens: 1 })).rejects.toThrow(
    />= 16/,
  )
  // The complete pair passes and gets the second answer, so the refusals before it have used up
  // none.
  expect((await ask([thought, said])).output_text).toBe('Rain.')
})
