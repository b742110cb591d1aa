/*
 * Runs streamNovelText against a scripted model server and checks what its listeners hear, what it
 * returns and how it fails. A call to ask starts such a server with its list of answers, stores a
 * provider that points at it in an empty account database, and hands back the server, the log of
 * heard events and the pending answer. The servers gather in one shared list that is emptied after
 * each test. The last test sends nothing and looks at withCacheMarks alone.
 */
import { afterEach, expect, test } from 'vitest'
import { type Answer, type ModelServer, startModelServer } from '../../../backend/models/index.ts'
import { createEmptyAccountDatabase } from '../../runtime/index.ts'
import { sealKeysWith } from '../providers/keys.ts'
import {
  createModelProvider,
  getModelProviderCredential,
  requireUsableCredential,
} from '../providers/repository.ts'
import { withCacheMarks } from './cache-marks.ts'
import { streamNovelText } from './stream-text.ts'
import type { NovelTextStreamInput } from './types.ts'

const KEY = 'sk-very-secret'
const servers: ModelServer[] = []
// Taking them out with splice keeps a server from being closed again after the next test. The test
// of failures closes one itself, so that one is closed twice.
afterEach(async () => {
  for (const server of servers.splice(0)) await server.close()
})

// Runs as the module loads, before a test stores its key. Reversing twice gives the text back.
// Buffer's reverse works in place, so decrypt turns a copy and leaves the bytes it was given as
// they were.
sealKeysWith({
  encrypt: (text) => Buffer.from(text).reverse(),
  decrypt: (bytes) => Buffer.from(bytes).reverse().toString(),
})

function credentialFor(baseUrl: string) {
  const db = createEmptyAccountDatabase()
  const { id } = createModelProvider(db, {
    name: 'Mine',
    type: 'custom',
    baseUrl,
    apiKey: KEY,
    defaultModel: 'm',
  })
  return requireUsableCredential(getModelProviderCredential(db, { providerId: id, modelId: 'm' }))
}

/**
 * The answer comes back inside an object, so awaiting ask waits only for the server, and each test
 * must await the answer or catch its failure itself. What is in `more` goes last: a listener given
 * there replaces the one that writes to the log.
 */
async function ask(answers: Answer[], more: Partial<NovelTextStreamInput> = {}) {
  const server = await startModelServer({ answers })
  servers.push(server)
  const heard: string[] = []
  const answer = streamNovelText({
    credential: credentialFor(server.url),
    messages: [{ role: 'user', content: 'Hi' }],
    onReasoning: (delta) => void heard.push(`thinks ${delta}`),
    onTextSnapshot: ({ text, phase }) => void heard.push(`${phase} ${text}`),
    onToolCall: (event) => void heard.push(`${event.phase} ${event.toolName}`),
    onUsage: ({ promptTokens }) => void heard.push(`usage ${promptTokens}`),
    // Without calls the joined part is empty, and the line is 'finished ' with its space.
    onAnswerFinished: (calls) => void heard.push(`finished ${calls.map((call) => call.argsText).join()}`),
    ...more,
  })
  return { server, heard, answer }
}

test('an answer is heard in the order in which it was said, and ends though the server stays open', async () => {
  const { heard, answer } = await ask([
    { reasoning: ['Hm.'], text: ['Rain ', 'fell.'], usage: { input: 70, output: 7 }, staysOpen: true },
  ])
  expect(await answer).toBe('Rain fell.')
  // Snapshots hold the whole segment so far, not the new piece: 'Rain ' and then 'Rain fell.',
  // which the final one repeats.
  expect(heard).toEqual([
    'thinks Hm.',
    'provisional Rain ',
    'provisional Rain fell.',
    'final Rain fell.',
    'usage 70',
    'finished ',
  ])
})

// A cost counts only as a number of zero or more, so '0.02' and -1 are dropped. The 50 is found
// under either name, nested in the details or beside them, and null is no count.
test.each([
  [{ cost: 0.02, prompt_tokens_details: { cache_write_tokens: 50 } }, [0.02, 50]],
  [{ cost: '0.02', cache_creation_input_tokens: 50 }, [undefined, 50]],
  [{ cost: -1, cache_write_tokens: null }, [undefined, undefined]],
])('what an answer cost is heard, whatever its server calls it: %j', async (named, bill) => {
  const bills: unknown[] = []
  const { answer } = await ask([{ text: ['Hm.'], usage: { input: 70, output: 7, named } }], {
    onUsage: ({ providerCost, cacheWriteTokens }) => void bills.push([providerCost, cacheWriteTokens]),
  })
  await answer
  expect(bills).toEqual([bill])
})

test('an answer is heard also from a server that calls whatever it sends a web page', async () => {
  const { answer } = await ask([{ text: ['Rain ', 'fell.'], headers: { 'content-type': 'text/html' } }])
  expect(await answer).toBe('Rain fell.')
})

test('a failure is named by what was seen of the request, and never holds the key', async () => {
  const quoting = { error: { message: 'Incorrect API key provided: $key', code: 'invalid_api_key' } }
  // Only the named fields are compared. The end 'length' stands here twice: after a word it is the
  // output limit, but with no text and 9000 tokens read it means a full context, which streamOnce
  // checks first.
  const failures: [Answer, object][] = [
    [{ status: 401, body: quoting }, { code: 'authentication_required' }],
    [
      { status: 503, headers: { 'retry-after': '2' } },
      { code: 'service_busy', retryAfterMs: 2000 },
    ],
    [
      { status: 200, headers: { 'content-type': 'text/html' }, body: '<h1>Welcome</h1>' },
      { code: 'model_unavailable' },
    ],
    [{ text: ['a', 'b'], cutAfter: 1 }, { code: 'provider_stream_incomplete' }],
    [{ text: ['a', 'b'], cutAfter: 1, endsQuietly: true }, { code: 'provider_stream_incomplete' }],
    [
      { text: ['a'], failure: { type: 'insufficient_quota', message: 'Top up first.' } },
      { code: 'provider_quota_exhausted', message: 'Top up first.', isQuote: true },
    ],
    [
      { text: ['a'], failure: { message: `Moving house, ${KEY}.` } },
      { code: 'provider_stream_incomplete', message: 'Moving house, [key].', isQuote: true, isPassing: true },
    ],
    [{ text: ['a'], finish: 'length' }, { code: 'output_limit' }],
    [{ text: [], finish: 'length', usage: { input: 9000, output: 0 } }, { code: 'context_budget_exceeded' }],
    [{ text: ['a'], finish: 'content_filter' }, { code: 'content_filtered' }],
  ]
  // With isRepeatedByCaller the first failure is thrown at once. Otherwise a passing one that
  // comes before any word would be waited out and asked again, though the server has a single
  // answer to give.
  for (const [answer, expected] of failures) {
    const failed: unknown = await (
      await ask([answer], { isRepeatedByCaller: true })
    ).answer.catch((error: unknown) => error)
    expect(failed).toMatchObject(expected)
    expect(String(failed)).not.toContain(KEY)
  }
  // This server has answered once and is then closed, so its address is a real one on which nobody
  // listens any more.
  const { server, answer } = await ask([{ text: ['a'] }])
  await answer
  await server.close()
  const away = streamNovelText({ credential: credentialFor(server.url), messages: [] })
  await expect(away).rejects.toMatchObject({ code: 'network_unavailable', reachedServer: false })
})

test('calls of one answer all run, whatever ids they bear; those of a cut answer never do', async () => {
  const call = { name: 'look', args: { at: 'sky' }, id: 'call_0' }
  const ran: string[] = []
  const tools = [
    {
      name: 'look',
      description: 'Looks.',
      inputSchema: { type: 'object' },
      execute: async (_args: unknown, { toolCallId }: { toolCallId: string }) => {
        ran.push(toolCallId)
        return { ok: true }
      },
    },
  ]
  // Both halves share `ran`, so the cut answer must be checked before the whole one fills it.
  const cut = await ask([{ calls: [call, call], cutAfter: 4, endsQuietly: true }], { tools })
  await expect(cut.answer).rejects.toMatchObject({ code: 'provider_stream_incomplete' })
  expect(ran).toEqual([])
  // Two calls bear the same id, one has an empty id, and 'call_0' is taken already. Three
  // different ids in `ran`, none of them 'call_0', show that each call got a new one and ran. The
  // limit must be above its default of 1, or the request that brings 'Blue.' is never sent.
  const { answer } = await ask([{ calls: [call, call, { ...call, id: '' }] }, { text: ['Blue.'] }], {
    tools,
    maxIterations: 5,
    usedCallIds: () => ['call_0'],
  })
  expect(await answer).toBe('Blue.')
  expect(new Set(ran).size).toBe(3)
  expect(ran).not.toContain('call_0')
})

test('what a listener throws ends the call and reaches its caller; an abort does, too, after the last words', async () => {
  const broken = await ask([{ text: ['a', 'b'] }], {
    onTextSnapshot: () => {
      throw new Error('disk full')
    },
  })
  await expect(broken.answer).rejects.toThrow('disk full')
  const abortController = new AbortController()
  const stopped = await ask([{ text: ['a', 'b', 'c', 'd'], pauseMs: 30 }], {
    abortController,
    // ask has no onDelta of its own, so the log stays complete. The last snapshot comes from the
    // finally block of streamOnce, which ends the segment on an abort too, before the reason is
    // thrown.
    onDelta: (delta) => delta === 'b' && abortController.abort(),
  })
  await expect(stopped.answer).rejects.toThrow(/abort/i)
  expect(stopped.heard.at(-1)).toBe('final ab')
})

test('what a server leaves of its thinking in the text is heard as thinking, wherever the pieces are cut', async () => {
  const heardOf = async (...text: string[]) => {
    const { heard, answer } = await ask([{ text }])
    return [await answer, ...heard.filter((line) => line.startsWith('thinks'))]
  }
  // '<th' waits, as it may become the opening tag. ' <b' can't begin the closing one and is passed
  // on at once, while '</thi' is held back until 'nk>' completes it. The line breaks after the tag
  // are dropped, so the text is just 'Rain.'.
  expect(await heardOf('<th', 'ink>Rain', ' <b', '> or sun</thi', 'nk>\n', '\nRain.')).toEqual([
    'Rain.',
    'thinks Rain',
    'thinks  <b',
    'thinks > or sun',
  ])
  // '<' is held, but '<the' is no longer a beginning of '<think>', so all of it comes out as text.
  expect(await heardOf('<', 'the end>')).toEqual(['<the end>'])
})

test('a model that keeps what is marked gets marks up to where the next request begins alike', () => {
  const messages = [
    { role: 'system' as const, content: 'Rules' },
    ...['a', 'b', 'c'].map((content) => ({ role: 'user' as const, content })),
    { role: 'assistant' as const, content: null, tool_calls: [] },
    { role: 'tool' as const, tool_call_id: '1', content: 'one' },
    { role: 'tool' as const, tool_call_id: '2', content: 'two' },
    { role: 'user' as const, content: 'It is noon.' },
  ]
  const marked = withCacheMarks({ model: 'openai/gpt-5.6-mini', messages }, 1)
  // Content that is still plain text or null counts as unmarked; the check for a list must come
  // first, since `in` throws on both.
  const isMarked = ({ content }: (typeof marked.messages)[number]) =>
    Array.isArray(content) && 'prompt_cache_breakpoint' in content[0]!
  expect(marked.messages.map(isMarked)).toEqual([true, true, false, true, false, false, true, false])
  expect(marked).toMatchObject({ prompt_cache_options: { mode: 'explicit' } })
  // toBe asks for the very same array: for these models the messages must not even be copied.
  for (const model of ['gpt-5.5', 'gpt-4o', 'qwen3'])
    expect(withCacheMarks({ model, messages }, 1).messages).toBe(messages)
})
