/*
 * Tries the connection test against a real local HTTP server whose answers each test scripts. The
 * tests share that server, one in-memory database and the variable that holds the current answer,
 * so a test has to set its answer before it asks. Requests pile up in the server over the whole
 * run, which is why they are looked at from the end or counted from a mark. Together they cover
 * both questions of the connection test, the reasons given for a failure, and the failures that
 * never reach the server.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Answer, type ModelServer, startModelServer } from '../../../backend/models/index.ts'
import type { CreateModelProviderInput } from '../../../shared/models/requests.ts'
import { LocalDatabase } from '../../runtime/index.ts'
import { streamNovelText } from '../stream/stream-text.ts'
import { buildModelProviderConnectionProbe, testModelProviderConnection } from './connection-test.ts'
import { sealKeysWith } from './keys.ts'
import { createModelProvider, getDefaultCredential, requireUsableCredential } from './repository.ts'

/**
 * Distinctive enough to be searched for in a serialized result.
 */
const KEY = 'sk-very-secret'
const database = new LocalDatabase(':memory:')
let server: ModelServer
/**
 * A function sees the request body, so one test can answer the plain question and the one with
 * tools differently.
 */
let answer: Answer | ((body: Record<string, unknown>) => Answer)
beforeAll(async () => {
  // Storing a key is refused until a sealing is given; this one only turns text into bytes and
  // back.
  sealKeysWith({ encrypt: (text) => Buffer.from(text), decrypt: (bytes) => Buffer.from(bytes).toString() })
  server = await startModelServer({
    // Looked up at each request, so assigning a new answer takes effect without restarting the
    // server.
    answers: (_messages, body) => (typeof answer === 'function' ? answer(body as never) : answer),
  })
})
afterAll(async () => {
  await server.close()
  database.close()
})

/**
 * A function and not a constant, because the server's address is known only after beforeAll has
 * run.
 */
const draft = (more: Partial<CreateModelProviderInput> = {}) => ({
  name: 'Mine',
  type: 'custom' as const,
  baseUrl: `${server.url}/`,
  apiKey: KEY,
  defaultModel: 'm',
  ...more,
})
const tryOut = (more?: Partial<CreateModelProviderInput>) =>
  testModelProviderConnection(database, { draft: draft(more) })

test('a stored provider and one that is being entered are both tried out', async () => {
  answer = { text: ['pong'] }
  expect(await tryOut()).toMatchObject({ ok: true, statusCode: 200 })
  const { id } = await database.writeTransaction((db) => createModelProvider(db, draft()))
  expect(await testModelProviderConnection(database, { id })).toMatchObject({ ok: true })
  // The last two requests belong to the stored provider: the plain question goes out first, and
  // the one with tools only after it succeeded.
  const [plain, withTool] = server.requests.slice(-2).map(({ body }) => body)
  // Exact equality, so an added member such as a temperature would fail here.
  expect(plain).toEqual({
    model: 'm',
    messages: [{ role: 'user', content: 'ping' }],
    max_tokens: 1,
    stream: false,
  })
  expect(withTool).toMatchObject({ stream: true, tools: [{ function: { name: 'ping' } }] })
  // Both trailing slashes have to go, or the path would be joined with empty segments.
  const responses = { apiMode: 'responses', baseUrl: 'https://x.com/v1//', model: 'm' }
  expect(buildModelProviderConnectionProbe(responses)).toMatchObject({
    url: 'https://x.com/v1/responses',
    body: { max_output_tokens: 16, store: false },
  })
})

test('that a model refuses so short an answer takes no limit from its real ones', async () => {
  // Refuses just the one-token limit of the plain question and answers any other.
  answer = ({ max_tokens: asked }) =>
    asked === 1
      ? { status: 400, body: { error: { message: 'Please try again with higher max_tokens.' } } }
      : { text: ['pong'] }
  const entered = draft({ defaultModel: 'thorough', maxTokens: 5000 })
  expect(await tryOut(entered)).toMatchObject({ ok: true })
  const { id } = await database.writeTransaction((db) => createModelProvider(db, entered))
  // Narrows the key from possibly null to a string, which the stream call requires.
  const credential = requireUsableCredential(database.read((db) => getDefaultCredential(db, id)))
  await streamNovelText({ credential, messages: [{ role: 'user', content: 'Hi' }] })
  // The last request is the real one. A limit learned from the refused trial would show here in
  // place of 5000.
  expect(server.requests.at(-1)?.body).toMatchObject({ max_tokens: 5000 })
})

// The first two failures are put down to the tools. Missing credit would stop a plain question as
// well, so it keeps its own reason.
test.each<[string, Answer, string]>([
  [
    'takes no tools',
    { status: 404, body: { error: { message: 'No endpoints found that support tool use' } } },
    'tools_refused',
  ],
  [
    'fails over the grammar of its tools',
    { text: [], failure: { message: 'Failed to initialize samplers: failed to parse grammar' } },
    'tools_refused',
  ],
  ['has no credit left', { status: 402, body: '' }, 'provider_quota_exhausted'],
])('a model that answers a plain question and %s does not pass', async (_, refusal, reason) => {
  // The plain question succeeds, so the failure can only come from the second one.
  answer = ({ tools }) => (tools ? refusal : { text: ['pong'] })
  expect(await tryOut()).toMatchObject({ ok: false, reason })
})

test('a failure says what is wrong, and never holds the key', async () => {
  // The status alone does not decide: the web page arrives with 200 and that status is reported,
  // yet the test of the connection fails.
  const refusals: [Answer, string][] = [
    [
      { status: 401, body: { error: { message: 'Bad $key', type: 'invalid_request_error' } } },
      'authentication_required',
    ],
    [{ status: 400, body: { error: { message: 'API key not valid.' } } }, 'authentication_required'],
    [{ status: 404, body: { error: { code: 'model_not_found' } } }, 'model_unavailable'],
    [{ status: 429, body: { error: { code: 'insufficient_quota' } } }, 'provider_quota_exhausted'],
    [{ status: 500, body: 'Bad Gateway $key' }, 'provider_unavailable'],
    [
      { status: 200, headers: { 'content-type': 'text/html; charset=utf-8' }, body: '<h1>Welcome</h1>' },
      'model_unavailable',
    ],
  ]
  for (const [refusal, reason] of refusals) {
    answer = refusal
    const result = await tryOut()
    expect(result).toMatchObject({ ok: false, statusCode: refusal.status, reason })
    // Searches the whole result and not just its message, so no other member can carry the key
    // either.
    expect(JSON.stringify(result)).not.toContain(KEY)
  }
  // A blank key counts as none, while a line break inside a key survives trimming and makes it
  // unfit. The last address passes the checks and fails only on connecting.
  const unsent: [Partial<CreateModelProviderInput>, string][] = [
    [{ apiKey: ' ' }, 'API_KEY_REQUIRED'],
    [{ apiKey: 'sk-••••cret' }, 'KEY_UNFIT'],
    [{ apiKey: `${KEY}\nsk-other` }, 'KEY_UNFIT'],
    [{ baseUrl: 'http://192.168.1.2/v1' }, 'ADDRESS_REFUSED'],
    [{ baseUrl: '' }, 'INCOMPLETE'],
    [{ baseUrl: 'http://127.0.0.1:9/v1' }, 'network_unavailable'],
  ]
  const asked = server.requests.length
  for (const [input, reason] of unsent) {
    const result = await tryOut(input)
    expect(result).toMatchObject({ ok: false, reason })
    // No status, since no server has answered.
    expect(result.statusCode).toBeUndefined()
  }
  // The shared server has seen none of these attempts.
  expect(server.requests).toHaveLength(asked)
})
