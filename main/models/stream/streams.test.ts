/*
 * Sends handwritten event streams through a bare HTTP server to streamNovelText and compares the
 * text, thoughts, calls or failure that come out. Small builders make the events, and a row of the
 * table holds a habit of servers, the events sent and the outcome. The server reads the shared
 * `stream` when a request arrives, so a test sets it before it calls, and two such tests can't run
 * at the same time.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, expect, test } from 'vitest'
import { DEFAULT_CAPABILITIES } from '../providers/capabilities.ts'
import type { ModelRunError } from '../transport/failure.ts'
import { streamNovelText } from './stream-text.ts'
import type { NovelTextStreamInput } from './types.ts'

// Answers as real servers stream them. They agree on little.

let stream: string[] = []
/**
 * Whatever is asked, the events go out joined as one body, so the borders between the strings of a
 * row mean nothing to the reader.
 */
const server = createServer((_request, response) => {
  response.writeHead(200, { 'content-type': 'text/event-stream' }).end(stream.join(''))
})
// Port 0 lets the system pick a free one. It is known only once the server listens, and the
// credential below reads it while the module loads, so this must be awaited first.
await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
afterAll(() => server.close())

const credential: NovelTextStreamInput['credential'] = {
  provider: {
    ...DEFAULT_CAPABILITIES,
    id: 'p',
    source: 'local',
    name: 'Mine',
    type: 'custom',
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    defaultModel: 'm',
    supportsStreaming: true,
    supportsToolCalling: true,
    parameters: {},
    contextWindowTokens: null,
    hasApiKey: true,
    createdAt: 0,
    updatedAt: 0,
  },
  apiKey: 'sk-very-secret',
  modelId: 'm',
}

/**
 * A string goes out as it is, because '[DONE]' in JSON quotes would no longer be the end mark. The
 * empty line closes the event.
 */
const event = (value: unknown) => `data: ${typeof value === 'string' ? value : JSON.stringify(value)}\n\n`
const piece = (delta: object, finish_reason: string | null = null) =>
  event({ id: 'x', choices: [{ index: 0, delta, finish_reason }] })
const said = (content: unknown) => piece({ content })
/**
 * JSON.stringify leaves out what is undefined, so a missing number or id is absent rather than
 * null. The name follows the id: [0, undefined, SKY] sends only a number and arguments, and an
 * empty id brings an empty name.
 */
const called = (...calls: [index?: number, id?: string, args?: unknown][]) =>
  piece({
    tool_calls: calls.map(([index, id, args]) => ({
      index,
      id,
      function: { name: id && 'look', arguments: args },
    })),
  })
/**
 * The default is 'stop' even behind calls, as some rows want it: the calls must be found all the
 * same.
 */
const end = (reason = 'stop') => piece({}, reason) + event('[DONE]')
const thinking = (...thoughts: string[]) => [
  { type: 'thinking', thinking: thoughts.map((text) => ({ type: 'text', text })) },
]

/**
 * Written without spaces, as JSON.stringify would do it, so that arguments sent as an object can
 * be compared with the same text.
 */
const SKY = '{"at":"sky"}'
const SEA = '{"at":"sea"}'
const RAIN = { text: 'Rain fell.' }
const BOTH = { calls: [SKY, SEA] }

// Number and id decide together: 0 with 'a' and then 'b' makes two calls, 0 with 'a' twice makes
// one, joined from '{"at"' and the rest. A reason such as 'stop' is enough without '[DONE]', but
// '[DONE]' without a reason is a broken answer. A wait of 120.5 ms is rounded up to 121.
test.each<[string, string[], object]>([
  [
    'thoughts and words in one list',
    [
      said(thinking('Hm')),
      said(thinking(' so', '.')),
      said([{ type: 'text', text: 'Rain' }]),
      said(' fell.'),
      end(),
    ],
    { ...RAIN, thought: 'Hm so.' },
  ],
  ['calls that are all numbered 0', [called([0, 'a', SKY]), called([0, 'b', SEA]), end('tool_calls')], BOTH],
  ['the same in one piece', [called([0, 'a', SKY], [0, 'b', SEA]), end()], BOTH],
  ['calls without numbers', [called([undefined, 'a', SKY]), called([undefined, 'b', SEA]), end()], BOTH],
  [
    'calls that come in turns',
    [
      called([0, 'a', '']),
      called([1, 'b', '']),
      called([0, undefined, SKY]),
      called([1, undefined, SEA]),
      end(),
    ],
    BOTH,
  ],
  [
    'an id in each piece of a call',
    [called([0, 'a', SKY.slice(0, 5)]), called([0, 'a', SKY.slice(5)]), end('tool_calls')],
    { calls: [SKY] },
  ],
  [
    'an empty id in later pieces',
    [called([0, 'a', SKY.slice(0, 5)]), called([0, '', SKY.slice(5)]), end('function_call')],
    { calls: [SKY] },
  ],
  ['arguments that are no text', [called([0, 'a', { at: 'sky' }]), end('tool_calls')], { calls: [SKY] }],
  ['no arguments', [called([0, 'a', null]), end('tool_calls')], { calls: [''] }],
  [
    'comments and other events',
    [': PROCESSING\n\n', 'event: ping\ndata: {"type":"ping"}\n\n', said('Rain fell.'), end()],
    RAIN,
  ],
  [
    'usage without choices',
    [said('Rain fell.'), piece({}, 'stop'), event({ choices: null, usage: { prompt_tokens: 5 } })],
    RAIN,
  ],
  ['a reason of its own for the end', [said('Rain fell.'), end('end_turn')], RAIN],
  ['a model that declines', [piece({ refusal: 'I can’t.' }), end()], { text: 'I can’t.' }],
  ['lines that end like on Windows', [(said('Rain fell.') + end()).replaceAll('\n', '\r\n')], RAIN],
  ['an end that is an error', [said('Ra'), end('error')], { code: 'provider_stream_incomplete' }],
  [
    'an error behind words',
    [said('Ra'), event({ error: { code: 502, message: 'Disconnected' } })],
    { code: 'provider_unavailable' },
  ],
  [
    'a server that has too much to do',
    [event({ error: { code: 'rate_limit_exceeded', retry_after_ms: 120.5, message: 'Later' } })],
    { code: 'service_busy', retryAfterMs: 121 },
  ],
  ['an end without a reason', [said('Rain'), event('[DONE]')], { code: 'provider_stream_incomplete' }],
])('an answer is read with %s', async (_, sent, expected) => {
  stream = sent
  let thought = ''
  let calls: string[] = []
  // One request for each row: the caller claims the repeating, and the loop stops after its
  // default of one, so the result 'x' never goes back to the model.
  const answer = await streamNovelText({
    credential,
    isRepeatedByCaller: true,
    messages: [{ role: 'user', content: 'Hi' }],
    tools: [
      { name: 'look', description: 'Looks.', inputSchema: { type: 'object' }, execute: async () => 'x' },
    ],
    onReasoning: (delta) => void (thought += delta),
    // Empty parts are left out of the result, since toEqual would count '' or [] as a difference.
    // A failure keeps only its code and wait, not the words heard before it.
    onAnswerFinished: (declared) => void (calls = declared.map(({ argsText }) => argsText)),
  }).then(
    (text) => ({ ...(text && { text }), ...(thought && { thought }), ...(calls.length > 0 && { calls }) }),
    ({ code, retryAfterMs }: ModelRunError) => ({ code, ...(retryAfterMs && { retryAfterMs }) }),
  )
  expect(answer).toEqual(expected)
})
