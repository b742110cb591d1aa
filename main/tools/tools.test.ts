import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { type Answer, type ModelServer, startModelServer } from '../../backend/models/index.ts'
import type { RequestInput, RequestKey, RequestResult } from '../../shared/requests/index.ts'
import { assistantSubsystem } from '../assistant/index.ts'
import { answerRequest, clearAccountIpcHandlers, type Page } from '../ipc/index.ts'
import { modelsSubsystem, sealKeysWith } from '../models/index.ts'
import { accountRuntime, LocalDatabase } from '../runtime/index.ts'
import './index.ts'

const ORIGIN = 'https://pages.invalid'
const page: Page = { id: 'p', windowId: 'w', push: () => {}, onGone: () => () => {} }

let database: LocalDatabase
let server: ModelServer
let answers: Answer[]
let model: { providerId: string; modelId: string }

async function ask<K extends RequestKey>(channel: K, input?: RequestInput<K>): Promise<RequestResult<K>> {
  const args = [{ accountGeneration: accountRuntime.generation }, input]
  return (await answerRequest({ channel, args, url: `${ORIGIN}/`, page }, ORIGIN)) as RequestResult<K>
}

beforeAll(async () => {
  accountRuntime.select('mei')
  sealKeysWith({ encrypt: (text) => Buffer.from(text), decrypt: (bytes) => Buffer.from(bytes).toString() })
  server = await startModelServer({ answers: () => answers.shift() ?? { status: 500 } })
})
afterAll(() => server.close())

beforeEach(async () => {
  database = new LocalDatabase(':memory:')
  modelsSubsystem.registerProviderHandlers!(() => database)
  assistantSubsystem.registerAiAssistantHandlers!(() => database)
  const provider = await ask('modelProviderCreate', {
    name: 'Mine',
    type: 'custom',
    baseUrl: server.url,
    apiKey: 'k',
    defaultModel: 'm',
  })
  model = { providerId: provider.id, modelId: 'm' }
  await ask('aiAssistantCreateSession', { scopeType: 'global', id: 's' })
})
afterEach(async () => {
  await assistantSubsystem.abortAndFlushAllRuns!()
  clearAccountIpcHandlers()
  database.close()
})

/** Answers what the model was sent last. */
async function answered(content: string) {
  await ask('aiAssistantRunCreate', {
    sessionId: 's',
    userMessageId: crypto.randomUUID(),
    content,
    model,
    language: 'en-US',
  })
  await expect
    .poll(async () => (await ask('aiAssistantRunSummariesList'))[0]!.status, { timeout: 5000 })
    .not.toBe('running')
  return server.requests.at(-1)!.messages
}
const hydrated = async () =>
  (await ask('aiAssistantChatHydrate', { threadId: 's' })).messages.map(({ parts }) =>
    parts.map((part) => (part.type === 'text' ? part.content : '')).join('|'),
  )

test('a question about the program is looked up, read and answered', async () => {
  answers = [
    { text: ['Let me look.'], calls: [{ name: 'search_product_guide', args: { query: 'daily goal' } }] },
    { calls: [{ name: 'read_product_guide', args: { $result: 'search_product_guide.matches.0.read' } }] },
    { text: ['On **Home**.'] },
  ]
  const messages = await answered('Where is my daily goal?')
  expect(messages.map(({ role }) => role).join(' ')).toBe('system user assistant tool assistant tool')
  expect(messages.at(-1)?.content).toContain('Every day has a goal of 2,000 words')
  expect(await hydrated()).toEqual(['Where is my daily goal?', 'Let me look.|On **Home**.'])
})
