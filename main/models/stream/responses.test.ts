/*
 * Runs streamNovelText against a local server with prepared answers, and checks both what the
 * caller hears and what the server was sent. modelSaying sets up the server, a provider and its
 * credential, and returns ask together with the recordings. Answers are used up in the order
 * given, and one ask can take more than one of them. The last test needs no server and calls
 * withResponsesCacheMarks directly.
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
import { withResponsesCacheMarks } from './cache-marks.ts'
import { streamNovelText } from './stream-text.ts'
import type { DeclaredCall, ModelMessage, NovelTextStreamInput, ProviderItem } from './types.ts'

const servers: ModelServer[] = []
// splice empties the list as it hands the servers over, so none is closed again after the next
// test.
afterEach(async () => {
  for (const server of servers.splice(0)) await server.close()
})
// Encrypting is only a change from text to bytes here, enough to store a provider with a key and
// read it back.
sealKeysWith({ encrypt: (text) => Buffer.from(text), decrypt: (bytes) => Buffer.from(bytes).toString() })

async function modelSaying(...answers: Answer[]) {
  const server = await startModelServer({ answers })
  servers.push(server)
  const db = createEmptyAccountDatabase()
  const { id } = createModelProvider(db, {
    name: 'Mine',
    type: 'custom',
    baseUrl: server.url,
    apiKey: 'sk-1',
    defaultModel: 'm',
    apiMode: 'responses',
    maxTokens: 1000,
  })
  const credential = requireUsableCredential(getModelProviderCredential(db, { providerId: id, modelId: 'm' }))
  const heard: string[] = []
  let calls: readonly DeclaredCall[] = []
  let items: readonly ProviderItem[] | undefined
  // Each ask starts with an empty heard, but calls and items stay until onAnswerFinished replaces
  // them.
  const ask = (messages: ModelMessage[], more: Partial<NovelTextStreamInput> = {}) => {
    heard.length = 0
    return streamNovelText({
      credential,
      messages,
      systemPrompts: ['Rules'],
      isRepeatedByCaller: true,
      onReasoning: (delta) => void heard.push(`thinks ${delta}`),
      // Of the snapshots only the final one is noted, so 'I ' and 'look.' are heard as one entry.
      onTextSnapshot({ text, phase }) {
        if (phase === 'final') heard.push(text)
      },
      onUsage: ({ promptTokens, cachedPromptTokens, providerCost = 0 }) =>
        void heard.push(`usage ${promptTokens} ${cachedPromptTokens} ${providerCost}`),
      onAnswerFinished(declared, said) {
        calls = declared
        items = said
      },
      ...more,
    })
  }
  // latest is a function because calls and items are reassigned later. Plain properties would keep
  // their first values.
  return { server, heard, ask, latest: () => ({ calls, items }) }
}

const user = (content: string): ModelMessage => ({ role: 'user', content })

test('a model gets its own items back, and its thoughts only with what came of them', async () => {
  const call = { name: 'look', args: { at: 'sky' }, id: 'call_1' }
  const usage = { input: 70, output: 7, cached: 3, named: { cost: 0.5 } }
  const { server, heard, ask, latest } = await modelSaying(
    { reasoning: ['Hm.'], text: ['I ', 'look.'], calls: [call], usage },
    { text: ['Grey.'] },
  )
  await ask([user('Weather?')])
  expect(heard).toEqual(['thinks Hm.', 'I look.', 'usage 70 3 0.5'])
  const { calls, items } = latest()
  expect(calls).toMatchObject([{ toolCallId: 'call_1', argsText: '{"at":"sky"}', isTruncated: false }])
  // The reasoning is kept because a message follows it. One at the very end, or right before
  // another, would be left out.
  expect(items?.map(({ type }) => type)).toEqual(['reasoning', 'message', 'function_call'])

  const answer: ModelMessage = { role: 'assistant', content: 'I look.', metadata: { items } }
  const result: ModelMessage = { role: 'tool', toolCallId: 'call_1', content: 'grey' }
  expect(await ask([user('Weather?'), answer, result])).toBe('Grey.')
  const [first, second] = server.requests
  expect(first?.body).toMatchObject({ store: false, instructions: 'Rules', max_output_tokens: 1000 })
  // Place 0 holds the user's message, so 1 to 3 are the three items, unchanged and in their order.
  expect((second!.body.input as unknown[]).slice(1, 4)).toEqual(items)
})

test('a server that refuses items of its own gets the same conversation in plain words', async () => {
  // The refusal points at input[1], the place where the items of the earlier answer stand.
  const refused = { status: 400, body: { error: { message: "Invalid 'input[1].id'" } } }
  const { server, ask, latest } = await modelSaying({ text: ['Hi.'] }, refused, { text: ['Bye.'] })
  await ask([user('Hi')])
  const answer: ModelMessage = { role: 'assistant', content: 'Hi.', metadata: latest() }
  // This single ask uses up two answers: the refusal, and the one to the request that went out
  // again without the items.
  expect(await ask([user('Hi'), answer, user('Bye')])).toBe('Bye.')
  // Built from the content of the message, so it carries no id.
  expect((server.requests.at(-1)!.body.input as unknown[])[1]).toEqual({
    type: 'message',
    role: 'assistant',
    content: 'Hi.',
  })
})

test('calls without ids arrive, and an answer that reached its limit is no failure of the server', async () => {
  const call = { name: 'look', args: { at: 'sky' } }
  // Seven answers for seven asks, one each and in order. An ask put in between needs its answer at
  // the same place.
  const { heard, ask, latest } = await modelSaying(
    { text: ['Both.'], calls: [call, call], isSparse: true },
    { calls: [{ name: 'write', args: '{"text":"Rain fe' }], finish: 'length' },
    { calls: [call, { name: 'write', args: '' }], finish: 'length' },
    { text: ['Rain fe'], finish: 'length' },
    { text: ['<think>Rain', '</think>', 'Sun.'] },
    { text: ['Rain'], cutAfter: 1, endsQuietly: true },
    { text: ['Rain'], failure: { code: 'server_error', message: 'Sorry.' } },
  )
  await ask([user('a')])
  expect(latest().calls.map(({ argsText }) => argsText)).toEqual(['{"at":"sky"}', '{"at":"sky"}'])
  // Both calls read the same, so two different ids are the only proof that neither has swallowed
  // the other.
  expect(new Set(latest().calls.map(({ toolCallId }) => toolCallId)).size).toBe(2)
  await ask([user('b')])
  // Items are noted only when the finish reason is 'stop'. This answer ended at its limit, so
  // there are none to send back.
  expect(latest()).toMatchObject({ calls: [{ isTruncated: true }], items: undefined })
  await ask([user('b')])
  // Only the call with empty arguments counts as cut off. The whole one before it stays usable in
  // spite of the limit.
  expect(latest().calls.map(({ isTruncated }) => isTruncated)).toEqual([false, true])
  await expect(ask([user('c')])).rejects.toMatchObject({ code: 'output_limit' })
  // The text and the usage were heard although the ask was rejected. The cost is 0 by the default
  // in onUsage, as the server named none.
  expect(heard).toEqual(['Rain fe', 'usage 10 undefined 0'])
  expect(await ask([user('d')])).toBe('Sun.')
  expect(heard[0]).toBe('thinks Rain')
  const isPassing = true
  // The stream ends here without a closing event, and mendedEvents makes an error of that.
  await expect(ask([user('e')])).rejects.toMatchObject({ code: 'provider_stream_incomplete', isPassing })
  await expect(ask([user('f')])).rejects.toMatchObject({ code: 'provider_unavailable', isPassing })
})

test('marks of the cache stand where the next request begins alike, the instructions among them', () => {
  const said = (text: string) => ({ role: 'user' as const, content: text })
  const result = (call_id: string) => ({ type: 'function_call_output' as const, call_id, output: 'one' })
  const input = [said('a'), said('b'), result('1'), result('2'), said('It is noon.')]
  const marked = withResponsesCacheMarks({ model: 'gpt-5.6', instructions: 'Rules', input }, 1)
  // Searches the item as JSON, so it doesn't matter how deep the mark sits.
  const isMarked = (item: object) => JSON.stringify(item).includes('prompt_cache_breakpoint')
  // Five items went in and six come out, with the instructions now first. They, 'a', 'b' and the
  // second result are marked. The first result is not, as another follows it, nor is the last
  // item, which the 1 above counts as passing.
  expect((marked.input as object[]).map(isMarked)).toEqual([true, true, true, false, true, false])
  expect(marked).toMatchObject({ prompt_cache_options: { mode: 'explicit' } })
  expect(marked.instructions).toBeUndefined()
})
