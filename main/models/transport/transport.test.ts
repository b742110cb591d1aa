/*
 * Checks how requests to a model are fitted, queued, repeated and ended, and how refusals are
 * read. Most of the larger tests start a scripted server on this machine, send through
 * `streamNovelText` or a lower layer, and then compare the answer with the requests that the
 * server has counted. The later tests call the readers of refusals and sizes directly with tables
 * of examples. Servers from `serve` share one list that is emptied after each test, while those
 * made with `createServer` are closed by their own test.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test } from 'vitest'
import { readText } from '../../../backend/http.ts'
import { type Answer, type ModelServer, startModelServer } from '../../../backend/models/index.ts'
import type { ModelRequest } from '../../../backend/models/script.ts'
import { createOutboundFetch } from '../../network/index.ts'
import { estimateTokensFromText } from '../estimate.ts'
import { DEFAULT_CAPABILITIES } from '../providers/capabilities.ts'
import { streamNovelText } from '../stream/stream-text.ts'
import type { ModelMessage, NovelTextStreamInput } from '../stream/types.ts'
import { exchangeThrough, type RequestWatch } from './exchange.ts'
import { unreachedError } from './failure.ts'
import { restoreLine, waitForNetwork } from './line.ts'
import { asBody, withBodyInPieces } from './long-body.ts'
import { sizesIn } from './overflow.ts'
import { isPassing, refusalOf, retryAfterOf, runErrorCodeOf, withoutKey } from './refusal.ts'
import { spelledOut } from './roles.ts'
import { ProviderRequestQueue } from './slots.ts'

const servers: ModelServer[] = []
// `splice(0)` empties the list as it hands the servers over, so the next test does not close them
// a second time.
afterEach(async () => {
  for (const server of servers.splice(0)) await server.close()
})

/**
 * The script sees only the body of the request, since the messages are in it anyway. A server has
 * to be in the list before the test goes on, or nobody closes it when an expectation fails.
 */
async function serve(answers: (body: ModelRequest & Record<string, unknown>) => Answer) {
  const server = await startModelServer({ answers: (_messages, body) => answers(body as never) })
  servers.push(server)
  return server
}

/**
 * Asks for 100,000 tokens of answer and a high reasoning effort, so a server has something to
 * refuse without further setup. Tests that need separate providers or models on one server pass
 * their own `id` and `modelId`.
 */
const credentialFor = (baseUrl: string, id = 'p', modelId = 'm'): NovelTextStreamInput['credential'] => ({
  provider: {
    ...DEFAULT_CAPABILITIES,
    id,
    source: 'local',
    name: 'Mine',
    type: 'custom',
    baseUrl,
    defaultModel: modelId,
    supportsStreaming: true,
    supportsToolCalling: true,
    parameters: { maxTokens: 100_000, reasoningEffort: 'high' },
    contextWindowTokens: null,
    hasApiKey: true,
    createdAt: 0,
    updatedAt: 0,
  },
  apiKey: 'sk-very-secret',
  modelId,
})

const LOOK = {
  name: 'look',
  description: 'Looks.',
  inputSchema: { type: 'object' },
  execute: async () => null,
}
/**
 * Two calls in one answer, two results and then a word of the author: the roles run user,
 * assistant, tool, tool, user. That breaks both the rule of one call at a time and the rule that
 * two sides alternate.
 */
const CONVERSATION: ModelMessage[] = [
  { role: 'user', content: 'Look.' },
  {
    role: 'assistant',
    content: 'One moment.',
    toolCalls: ['a', 'b'].map((id) => ({
      id,
      type: 'function',
      function: { name: 'look', arguments: '{"at":"sky"}' },
    })),
  },
  { role: 'tool', toolCallId: 'a', content: 'blue' },
  { role: 'tool', toolCallId: 'b', content: 'still blue' },
  { role: 'user', content: 'It is noon.' },
]

test('a model that refuses single fields gets a request that fits, and from then on at once', async () => {
  const refusal = (message: string, status = 400): Answer => ({ status, body: { error: { message } } })
  // The checks run from top to bottom and the first that fails answers, so a request with several
  // faults learns of them one by one. Each refusal must lead to a change, or the next check is
  // never reached.
  const server = await serve((body) => {
    if (Number(body.max_tokens) > 8192)
      return refusal('Invalid max_tokens value, the valid range of max_tokens is [1, 8192]')
    if (body.stream_options)
      return { status: 422, body: { detail: [{ loc: ['body', 'stream_options'], msg: 'Extra' }] } }
    if (body.reasoning_effort) return refusal('"m" does not support thinking')
    if (body.messages!.some((message) => (message.tool_calls?.length ?? 0) > 1))
      return refusal('This model only supports single tool-calls at once!')
    const roles = body.messages!.map(({ role }) => role)
    // The author has to stand at 0, 2, 4 and the other side between. In the untouched conversation
    // the tool result at 2 already fails. This refusal comes with status 500, so a fitting may not
    // depend on 400 alone.
    if (roles.some((role, at) => (role === 'user') !== (at % 2 === 0)))
      return refusal('Conversation roles must alternate user/assistant/user/assistant/...', 500)
    return { text: ['Blue.'] }
  })
  const ask = () =>
    streamNovelText({ credential: credentialFor(server.url), messages: CONVERSATION, tools: [LOOK] })
  expect(await ask()).toBe('Blue.')
  // However many tries the first call took, the second may add only one request: what was learned
  // has to outlive the call.
  const asked = server.requests.length
  expect(await ask()).toBe('Blue.')
  expect(server.requests).toHaveLength(asked + 1)
  const { body } = server.requests.at(-1)!
  expect(body).toMatchObject({ max_tokens: 8192, tools: [{ function: { name: 'look' } }] })
  // Three turns are left. Both calls stand as lines in the one assistant text; had that answer
  // been split into single calls first, five turns would come out. The two results become words of
  // the author and join 'It is noon.' with blank lines between.
  expect(body.messages!.map(({ content }) => content)).toEqual([
    'Look.',
    'One moment.\n' + '{"tool_call":{"name":"look","arguments":{"at":"sky"}}}\n'.repeat(2).trim(),
    '{"tool_response":{"tool":"look","content":"blue"}}\n\n' +
      '{"tool_response":{"tool":"look","content":"still blue"}}\n\nIt is noon.',
  ])
})

// The server lets an answer have 32,768 - 7000 = 25,768 tokens at most. The first request asks for
// 100,000 and is refused, the next asks for a quarter of the window, 8192, and passes. The second
// call begins with 8192, which makes three requests in all.
test('an answer is given no more room than its window leaves, where a server counts both together', async () => {
  const window = 32_768
  const server = await serve(({ max_tokens: asked }) => {
    const message = `'max_tokens' is too large: ${Number(asked)}. This model's maximum context length is ${window} tokens and your request has 7000 input tokens.`
    return Number(asked) > window - 7000
      ? { status: 400, body: { error: { message, code: 400 } } }
      : { text: ['Blue.'] }
  })
  const ask = () =>
    streamNovelText({ credential: credentialFor(server.url), messages: [CONVERSATION[0]!], tools: [LOOK] })
  expect([await ask(), await ask()]).toEqual(['Blue.', 'Blue.'])
  expect(server.requests.map(({ body }) => (body as Record<string, unknown>).max_tokens)).toEqual([
    100_000,
    window / 4,
    window / 4,
  ])
})

test('an address is right with its "/v1" and without', async () => {
  const ask = (url: string) =>
    streamNovelText({
      credential: credentialFor(url),
      messages: [CONVERSATION[0]!],
      isRepeatedByCaller: true,
    })
  const { url } = await serve(() => ({ text: ['Blue.'] }))
  expect(await ask(url.replace('/v1', ''))).toBe('Blue.')

  const said = { choices: [{ index: 0, delta: { content: 'Grey.' }, finish_reason: 'stop' }] }
  const asked: string[] = []
  // Knows only the path without "/v1". The first call tries "/v1/chat/completions", gets a 404 and
  // goes on to the bare path; the second goes there directly, hence three paths for two calls.
  const bare = createServer((request, response) => {
    asked.push(request.url!)
    if (request.url === '/chat/completions') response.end(`data: ${JSON.stringify(said)}\n\ndata: [DONE]\n\n`)
    else response.writeHead(404).end('Nothing here')
  })
  await new Promise<void>((ready) => bare.listen(0, '127.0.0.1', ready))
  const address = `http://127.0.0.1:${(bare.address() as AddressInfo).port}`
  expect([await ask(address), await ask(address)]).toEqual(['Grey.', 'Grey.'])
  expect(asked).toEqual(['/v1/chat/completions', '/chat/completions', '/chat/completions'])
  // Here no path that is tried leads to an answer, and the plain text of the 404 has to come
  // through as the message.
  await expect(ask(`${address}/models`)).rejects.toMatchObject({ message: 'Nothing here' })
  // Connections that are kept alive would hold the server open after `close`, so they are ended
  // first.
  bare.closeAllConnections()
  bare.close()
})

test('the code of a refusal is no limit for answers', async () => {
  // The code of this refusal is made of digits, and its message names no number. Were the code
  // taken for a limit, the second request would still carry `max_tokens` and be refused again;
  // only one without the field is answered, so two requests prove that it was dropped.
  const server = await serve(({ max_tokens: asked }) =>
    asked
      ? { status: 400, body: { error: { code: '1214', message: 'max_tokens 参数非法。请检查文档。' } } }
      : { text: ['Blue.'] },
  )
  const request = { credential: credentialFor(server.url), messages: [CONVERSATION[0]!], tools: [LOOK] }
  expect(await streamNovelText(request)).toBe('Blue.')
  expect(server.requests).toHaveLength(2)
})

test('a long request arrives whole, also where the server sends it on, and says its length beforehand', async () => {
  // A 307 asks for the same method and body at the new address, so the body must be there to be
  // sent twice. The final answer repeats the length header before the text; a request sent without
  // that header would show 'undefined' there.
  const server = createServer((request, response) => {
    void readText(request).then((text) => {
      if (request.url === '/old') response.writeHead(307, { location: '/new' }).end()
      else response.end(`${request.headers['content-length']} ${text}`)
    })
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const send = withBodyInPieces(createOutboundFetch({ policy: 'loopback-http', boundOrigin: origin }))
  // A wave takes four bytes in UTF-8 and the character before the second row of them three, so the
  // same cut falls differently in the two long messages. `seed` is undefined and must be left out,
  // as `JSON.stringify` does.
  const request = {
    model: 'm',
    tools: [],
    seed: undefined,
    // In one of them a piece would end within a character.
    messages: ['🌊'.repeat(300_000), `潮${'🌊'.repeat(300_000)}`, 'short'].map((content) => ({ content })),
    stream: true,
  }
  const response = await send(`${origin}/old`, { method: 'POST', body: asBody(request) })
  const text = JSON.stringify(request)
  // Compared by hand and checked for true, so that a failure does not print megabytes of waves.
  // The length is counted in bytes, not in characters.
  expect((await response.text()) === `${Buffer.byteLength(text)} ${text}`).toBe(true)
  server.closeAllConnections()
  server.close()
})

test('five requests go to one provider at a time; whoever waits can leave, and others have their own five', async () => {
  const server = await serve(({ model }) => ({ text: ['a'], pauseMs: model === 'slow' ? 60_000 : 0 }))
  const stop = new AbortController()
  // Calls share `stop` unless they bring a controller of their own. The sixth and the seventh do,
  // so that each can be ended or spared apart from the five slow ones.
  const ask = (id: string, model: string, abortController = stop) =>
    streamNovelText({
      credential: credentialFor(server.url, id, model),
      messages: [CONVERSATION[0]!],
      abortController,
    })
  const slow = Array.from({ length: 5 }, () => ask('busy', 'slow').catch((error: Error) => error.message))
  // The five must have reached the server before the others ask; otherwise it would not be certain
  // who holds the slots and who waits.
  await expect.poll(() => server.requests.length).toBe(5)
  const impatient = new AbortController()
  const sixth = ask('busy', 'quick', impatient)
  const seventh = ask('busy', 'quick', new AbortController())
  expect(await ask('other', 'quick')).toBe('a')
  impatient.abort(new Error('enough'))
  await expect(sixth).rejects.toThrow('enough')
  // Five slow requests and the one of the other provider. The sixth left the queue without being
  // sent, and the seventh still waits.
  expect(server.requests).toHaveLength(6)
  // Ending the slow calls gives their slots back, which lets the seventh in.
  stop.abort(new Error('stopped'))
  expect(await Promise.all(slow)).toEqual(Array(5).fill('stopped'))
  expect(await seventh).toBe('a')
})

test('a call that has said nothing yet is repeated, and one that was cut within a word is not', async () => {
  // Every request takes the next answer from the list, so a repeat shows in what is left. The
  // first call uses up all three: one without words, one cut before its first word, and the title.
  // After 'a' has been said, a cut ends the call with an error that still counts as passing.
  const answers: Answer[] = [{ text: [] }, { text: ['a', 'b'], cutAfter: 0 }, { text: ['Title'] }]
  const server = await serve(() => answers.shift()!)
  const ask = () => streamNovelText({ credential: credentialFor(server.url), messages: [CONVERSATION[0]!] })
  expect(await ask()).toBe('Title')
  answers.push({ text: ['a', 'b'], cutAfter: 1 })
  await expect(ask()).rejects.toMatchObject({ code: 'provider_stream_incomplete', isPassing: true })
})

test('a request to another machine ends with its connection; whoever waits asks again at once', async () => {
  const server = await serve(() => ({ text: ['a', 'b'], pauseMs: 60_000 }))
  const watch: RequestWatch = {}
  const exchange = { queue: new ProviderRequestQueue(1), watch, maxDurationMs: 60_000 }
  const body = JSON.stringify({ stream: true, messages: [{ role: 'user', content: 'Hi' }] })
  // The server runs on this machine, but `isLocal: false` has the exchange treat it as a distant
  // one, whose connection is given up when the line comes back.
  const ask = exchangeThrough({ ...exchange, isLocal: false }, fetch)
  const request = { method: 'POST', headers: { authorization: 'Bearer key' }, body }
  const answer = await ask(`${server.url}/chat/completions`, request)
  // The order matters: the answer has to be open and the waiting begun before `restoreLine`, as
  // both are to feel it. The wait then ends at once, and reading the answer fails with a cause
  // that reads as a lost network.
  const waited = waitForNetwork(60_000, new AbortController().signal)
  restoreLine()
  await waited
  await expect(answer.text()).rejects.toThrow()
  expect(unreachedError(watch.cause)).toMatchObject({ code: 'network_unavailable', isPassing: true })
})

test('an answer beyond all measure is ended', async () => {
  const server = await serve(({ model }) =>
    model === 'long' ? { text: ['12345', '67890'] } : { text: ['a', 'b'], pauseMs: 1000 },
  )
  // Each model breaks one limit alone. 'long' says ten characters where eight bytes are allowed;
  // 'slow' says two, but pauses for 1000 ms where the whole answer may take 500.
  const limits = { maxToolDeclarations: 0, maxToolArgumentBytes: 1, maxResponseBytes: 8 }
  for (const [model, maxResponseDurationMs, code] of [
    ['long', 60_000, 'provider_response_size_limit'],
    ['slow', 500, 'provider_response_time_limit'],
  ] as const) {
    const streamAdmission = { ...limits, maxResponseDurationMs }
    const credential = credentialFor(server.url, 'p', model)
    const answer = streamNovelText({ credential, messages: [CONVERSATION[0]!], streamAdmission })
    await expect(answer).rejects.toMatchObject({ name: 'StreamAdmissionError', code })
  }
})

// The outer brackets of a row hold the arguments of the test, so in the second row the body itself
// is a list with the error inside.
test.each([
  [{ error: { code: 400, message: 'No such model.' } }],
  [[{ error: { code: 400, message: 'No such model.' } }]],
  [{ detail: 'No such model.' }],
])('of %j an author reads the words alone', (body) => {
  const refusal = refusalOf(new Response(null, { status: 400 }), JSON.stringify(body))
  expect(refusal.message).toBe('No such model.')
})

test('refusals are told apart by whatever the server gives away', () => {
  // Each row gives a refusal, its code and whether it passes by itself. A code counts despite
  // capitals and a space at its end, and as a string without any status. A 429 passes only with a
  // named wait, even one of 0 ms, but a used-up quota does not pass despite its wait.
  for (const [refusal, code, passes] of [
    [{ status: 400, code: 'RATE_LIMIT_EXCEEDED ' }, 'service_busy', true],
    [{ status: 401, type: 'invalid_request_error' }, 'authentication_required', false],
    [{ status: 404, type: 'invalid_request_error', code: 'model_not_found' }, 'model_unavailable', false],
    [
      { status: 400, type: 'invalid_request_error', code: 'context_length_exceeded' },
      'context_budget_exceeded',
      false,
    ],
    [{ status: 429 }, 'service_busy', false],
    [{ status: 429, retryAfterMs: 0 }, 'service_busy', true],
    [{ status: 429, code: 'insufficient_quota', retryAfterMs: 9 }, 'provider_quota_exhausted', false],
    [{ status: 401, type: 'CreditsError' }, 'provider_quota_exhausted', false],
    [{ status: 500 }, 'provider_unavailable', false],
    [{ status: 500, type: 'server_error' }, 'provider_unavailable', true],
    [{ status: 502 }, 'provider_unavailable', true],
    [{ status: 529 }, 'provider_unavailable', true],
    [{ status: 503 }, 'service_busy', true],
    [{ code: '503' }, 'service_busy', true],
    [{ status: 418 }, 'unknown_error', false],
  ] as const)
    expect([refusal, runErrorCodeOf(refusal), isPassing(refusal)]).toEqual([refusal, code, passes])
  // The clock is set to 1000 ms, so a date nine seconds after the epoch leaves 8000. Plain numbers
  // are seconds, 120 is held to one minute, and what is neither gives undefined.
  const waits = {
    '5': 5000,
    '0.5': 500,
    '120': 60_000,
    'Thu, 01 Jan 1970 00:00:09 GMT': 8000,
    soon: undefined,
  }
  for (const [value, ms] of Object.entries(waits))
    expect([value, retryAfterOf(new Headers({ 'retry-after': value }), 1000)]).toEqual([value, ms])
  // Without a header the wait is read from the message, in seconds or milliseconds. Hours are not
  // taken for a wait.
  const words = {
    'Please retry in 34.9s.': 34_900,
    'Please try again in 842ms.': 842,
    'Try again in 5h.': undefined,
  }
  for (const [message, ms] of Object.entries(words)) {
    const { retryAfterMs } = refusalOf(new Response(null, { status: 429 }), JSON.stringify({ message }))
    expect([message, retryAfterMs]).toEqual([message, ms])
  }
  // The dot in the key stands for itself: 'aXb' would be replaced too if the key were used as a
  // pattern.
  expect(withoutKey('Bad key a.b: "a.b" for aXb', 'a.b')).toBe('Bad key [key]: "[key]" for aXb')
})

test('a conversation that is too long is known by every way of saying it, and by the sizes that are named', () => {
  // A size that is left out must not be found. Where a request is given as 20,491 tokens with
  // 16,395 in the messages, the latter counts, since the rest is room for the answer. An excess
  // such as 'by 812 tokens' is neither window nor request, and thousands may be set apart by
  // commas.
  const refusals: [said: string, windowTokens?: number, requestTokens?: number][] = [
    ['prompt is too long: 213462 tokens > 200000 maximum', 200_000, 213_462],
    ['Your input exceeds the context window of this model'],
    ['Input is too long for requested model.'],
    [
      'The input token count (1196265) exceeds the maximum number of tokens allowed (1048575).',
      1_048_575,
      1_196_265,
    ],
    [
      "This model's maximum prompt length is 131072 but the request contains 537812 tokens.",
      131_072,
      537_812,
    ],
    ['Please reduce the length of the messages or completion.'],
    [
      "This model's maximum context length is 16,385 tokens. However, you requested 20491 tokens (16395 in the messages, 4096 in the completion).",
      16_385,
      16_395,
    ],
    ['prompt token count of 70000 exceeds the limit of 64000', 64_000, 70_000],
    ['invalid params, context window exceeds limit'],
    ['Invalid request: Your request exceeded model token limit: 262144 (requested: 300000)', 262_144],
    [
      'Prompt contains 40000 tokens and 0 draft tokens, too large for model with 32768 maximum context length',
      32_768,
      40_000,
    ],
    [
      'The number of tokens to keep from the initial prompt is greater than the context length (n_keep: 5000>= n_ctx: 4096).',
    ],
    ['prompt too long; exceeded max context length by 812 tokens'],
    ['model_context_window_exceeded'],
    [
      '{"error":{"code":400,"message":"the request exceeds the available context size, try increasing it","type":"exceed_context_size_error","n_prompt_tokens":9001,"n_ctx":4096}}',
      4096,
      9001,
    ],
  ]
  for (const [said, windowTokens, requestTokens] of refusals) {
    const code = runErrorCodeOf({ status: 400, type: 'invalid_request_error', message: said })
    expect([said, code, sizesIn(said)]).toEqual([
      said,
      'context_budget_exceeded',
      { windowTokens, requestTokens },
    ])
  }
  for (const status of [400, 413])
    expect(runErrorCodeOf({ status, body: '' })).toBe('context_budget_exceeded')
  // Speaks of too many tokens as well, but means the pace of requests; a shorter conversation is
  // not what it asks for.
  const busy = {
    status: 400,
    message: 'ThrottlingException: Too many tokens, please wait before trying again.',
  }
  expect(runErrorCodeOf(busy)).not.toBe('context_budget_exceeded')
})

test('what does not need it stays as it is', () => {
  const plain = [
    { role: 'user', content: 'Hi' },
    { role: 'assistant', content: 'Hello' },
  ]
  expect(spelledOut(plain)).toEqual(plain)
  // Chinese and Japanese characters count one each, and two where a character takes two UTF-16
  // units, as the last one does. The eleven characters of 'hello world' make 3, and spaces alone
  // make nothing.
  const sizes = { 你好: 2, 'hello world': 3, '  ': 0, ラーメン: 4, 𠀀: 2 }
  for (const [text, tokens] of Object.entries(sizes)) expect(estimateTokensFromText(text)).toBe(tokens)
})
