/*
 * Runs the gateway models against a local backend, with one browser sign-in shared by the tests
 * that need an account. That sign-in and the first catalogue are set up once, while each test gets
 * an empty database. The backend's clock is shared too and only moves forward, so a test that
 * needs an expired token adds to it. The last two tests need no account: they hand made-up
 * catalogues to the normalizer and to a cache with a clock of its own.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { GatewayScript } from '../../../backend/models/gateway.ts'
import type { ChatMessage } from '../../../backend/models/script.ts'
import { type Backend, startBackend } from '../../../backend/server.ts'
import { answerInBrowser } from '../../../backend/test-browser.ts'
import { MODEL_WORKLOAD_PROFILES } from '../../../shared/models/workload-profiles.ts'
import { configureDataProfile, type Connection, createEmptyAccountDatabase } from '../../runtime/index.ts'
import { type AccountServices, openAccountServices } from '../../shell/index.ts'
import { sealKeysWith } from '../providers/keys.ts'
import {
  getModelProviderCredential,
  listModelProviders,
  requireUsableCredential,
  createModelProvider,
} from '../providers/repository.ts'
import {
  listWorkloadProfileStates,
  resolveAsideCredential,
  resolveWorkloadCredential,
} from '../providers/selection.ts'
import { streamNovelText } from '../stream/stream-text.ts'
import { listGatewayModelCatalog } from './account-catalog.ts'
import { createGatewayCatalogCache } from './catalog-cache.ts'
import { type GatewayModelCatalog, normalizeGatewayModelCatalog } from './catalog.ts'
import { setGatewayModelReasoningEffort } from './reasoning-choices.ts'

/**
 * Each entry stands for one case: unsorted efforts with an unknown one among them, a plain model,
 * one that is inactive and has no display name, and an image model that normalization drops.
 */
const MODELS = [
  {
    id: 'deep',
    displayName: 'Deep',
    supportsReasoningEffort: true,
    reasoningEfforts: ['high', 'low', 'none', 'most'],
    defaultReasoningEffort: 'low',
    thinking: { enabledMode: 'adaptive', defaultEnabled: true, disabledEfforts: ['none'] },
  },
  { id: 'quick', displayName: 'Quick', apiMode: 'responses' },
  { id: 'retired', isActive: false },
  { id: 'painter', kind: 'image' },
]
/**
 * Only the easy job points to an active model. The others name the retired one, which passes
 * normalization but is not recommended.
 */
const workloadDefaults = MODEL_WORKLOAD_PROFILES.map((profile) => ({
  profile,
  modelId: profile === 'easy' ? 'quick' : 'retired',
}))

const textOf = ({ content }: ChatMessage) => (typeof content === 'string' ? content : '')
const folder = mkdtempSync(join(tmpdir(), 'gateway-'))
/**
 * Read by the backend through a closure, so adding to it later ages the tokens already given out.
 */
let now = Date.UTC(2030, 0, 1)
let backend: Backend
let account: AccountServices
let db: Connection

beforeAll(async () => {
  configureDataProfile(false, join(folder, 'profile'))
  const models: GatewayScript = {
    catalog: { models: MODELS, workloadDefaults },
    // Repeats the last message, so that an answer shows which question it belongs to.
    answers: (messages) => ({ text: ['Re: ', messages.map(textOf).at(-1)!], pauseMs: 20 }),
  }
  backend = await startBackend({ folder: join(folder, 'backend'), models, now: () => now })
  let opened = ''
  account = openAccountServices({
    host: {
      secrets: {
        opened: Promise.resolve(),
        keptIn: 'file',
        encrypt: (text) => Buffer.from(text),
        decrypt: (bytes) => Buffer.from(bytes).toString(),
      },
      // Keeps the address in place of opening a browser; the wait below ends once it is no longer
      // empty.
      openOutside: async (url) => void (opened = url),
      registerLinkScheme: async () => {},
      locale: 'en-US',
      windows: [],
    },
    authFilePath: join(folder, 'auth.encrypted'),
    isPackaged: false,
    environment: backend.addresses,
    boundary: { assertAccessible() {} },
  })
  // Not awaited here: the flow can end only after the page has been answered and its deep link
  // handed in.
  const signedIn = account.browser.startFlow('google', 'login')
  const page = await vi.waitUntil(() => opened, { timeout: 60_000 })
  account.browser.handleDeepLink(await answerInBrowser(page, { name: 'Lin', email: 'lin@example.com' }))
  await signedIn
  // Providers are read from the cache without waiting, so it has to be filled before the first
  // test.
  await listGatewayModelCatalog()
})
afterAll(async () => {
  await backend.close()
  rmSync(folder, { recursive: true })
})
beforeEach(() => {
  // Reasoning choices are stored in the database, so a new one keeps them out of the next test.
  db = createEmptyAccountDatabase()
})

/**
 * The content doubles as the conversation id, so it has to fit the pattern in
 * gatewayIdentityHeaders: "one" does, a text with a space would not.
 */
const ask = (modelId: string, content: string) =>
  streamNovelText({
    credential: requireUsableCredential(
      getModelProviderCredential(db, { providerId: `gateway:${modelId}`, modelId: '' }),
    ),
    messages: [{ role: 'user', content }],
    gatewayContext: { conversationId: content, operationId: 'run' },
  })

test('offered models stand behind the author’s own, and do what the author gave to nobody', () => {
  expect(listModelProviders(db).map(({ id, name }) => [id, name])).toEqual([
    ['gateway:deep', 'Deep'],
    ['gateway:quick', 'Quick'],
  ])
  // The provider id decides: "retired" comes back although "x" was asked for, and although the
  // model is missing from the list above.
  expect(getModelProviderCredential(db, { providerId: 'gateway:retired', modelId: 'x' }).modelId).toBe(
    'retired',
  )
  expect(listWorkloadProfileStates(db)).toMatchObject([
    { profile: 'daily_driver', source: 'none' },
    { profile: 'easy', source: 'recommendation', modelName: 'Quick' },
    { profile: 'complex', source: 'none' },
  ])
  expect(resolveWorkloadCredential(db, 'easy')?.provider.id).toBe('gateway:quick')

  sealKeysWith({ encrypt: (text) => Buffer.from(text), decrypt: String })
  const own = {
    name: 'Mine',
    type: 'custom',
    baseUrl: 'http://localhost:1',
    apiKey: 'k',
    defaultModel: 'm',
  } as const
  const { id } = createModelProvider(db, own)
  // One provider of the author's own now serves all three jobs, even the easy one that had a
  // recommendation a moment ago.
  expect(listWorkloadProfileStates(db)).toMatchObject(Array(3).fill({ source: 'none', servingId: id }))
  const withBackend = { providerId: 'gateway:deep', modelId: 'deep' }
  // An aside to a conversation on a backend model stays with the backend and takes its easy
  // default, not the author's provider.
  expect(resolveAsideCredential(db, withBackend)?.provider.id).toBe('gateway:quick')
})

test('a model thinks as its author chose, as far as it can', () => {
  // Reads afresh on each call, since the choices change in between. With no provider of the
  // author's own, the first in the catalogue is "deep".
  const deep = () => listModelProviders(db)[0]
  // Nothing is stored yet, so the model's own defaults hold. The unknown effort "most" is gone and
  // the rest are in order.
  expect(deep()).toMatchObject({
    reasoningEfforts: ['none', 'low', 'high'],
    parameters: { reasoningEffort: 'low', thinkingEnabled: true },
    reasoningEffortWasReset: false,
  })
  const choose = (reasoningEffort: 'none' | 'high' | 'max' | null, thinkingEnabled?: boolean | null) =>
    setGatewayModelReasoningEffort(db, { modelId: ' deep ', reasoningEffort, thinkingEnabled })
  // Two different checks: "max" is not among the model's efforts at all, while "high" is, and
  // fails only together with thinking turned off.
  expect(() => choose('max')).toThrow(/requested reasoning effort/)
  expect(() => choose('high', false)).toThrow(/combination/)
  choose('none', false)
  expect(deep()?.parameters).toEqual({ reasoningEffort: 'none', thinkingEnabled: false })
  choose('high', true)
  expect(deep()?.parameters).toEqual({ reasoningEffort: 'high', thinkingEnabled: true })

  // What it took once, and no longer takes.
  db.prepare("UPDATE user_settings SET value_json = replace(value_json, 'high', 'max')").run()
  // The stored effort now reads "max", which the model doesn't take, so its default "low" is used
  // and the reset is reported. The stored thinking choice still fits.
  expect(deep()).toMatchObject({ parameters: { reasoningEffort: 'low' }, reasoningEffortWasReset: true })
  // Removes only the stored effort. Thinking remains stored as on, which the model takes, so
  // nothing is left to report.
  choose(null)
  expect(deep()).toMatchObject({ reasoningEffortWasReset: false })
})

test('with an expired token the answers still come, one after another', async () => {
  now += 2 * 60 * 60 * 1000
  // Promise.all keeps the order of the questions, so this shows that each got its own answer, not
  // which came first.
  expect(await Promise.all([ask('deep', 'one'), ask('deep', 'two'), ask('deep', 'three')])).toEqual([
    'Re: one',
    'Re: two',
    'Re: three',
  ])
  expect(backend.askedRequests[0]?.body).toMatchObject({
    model: 'deep',
    reasoning_effort: 'low',
    thinking_enabled: true,
  })
})

test('a sign-in that can’t be renewed at once delays an answer, and costs none', async () => {
  now += 2 * 60 * 60 * 1000
  // Only the first renewal fails; the spy then passes calls on to the real method. The request is
  // tried again after the lost connection, which makes two calls.
  const renewal = vi.spyOn(account.auth, 'refreshAccessToken').mockResolvedValueOnce(false)
  expect(await ask('deep', 'one')).toBe('Re: one')
  expect(renewal).toHaveBeenCalledTimes(2)
})

// Each row passes the checks before its own. The fourth repeats a profile, and the fifth lacks one
// and also shows that the snake_case name is read.
test.each([
  [[], 'must be an object'],
  [{ models: 1 }, 'models are invalid'],
  [{ models: [] }, 'workload defaults are invalid'],
  [{ models: [], workloadDefaults: [...workloadDefaults, workloadDefaults[0]] }, 'defaults are invalid'],
  [{ models: [], workload_defaults: workloadDefaults.slice(1) }, 'must contain all workload defaults'],
])('a catalogue that is no good is refused as a whole: %j', (raw, reason) => {
  expect(() => normalizeGatewayModelCatalog(raw)).toThrow(reason)
})

test('a catalogue is asked for once, outlives a silent backend, and never reaches the next account', async () => {
  const catalogOf = (id: string): GatewayModelCatalog =>
    normalizeGatewayModelCatalog({ models: [{ id }], workloadDefaults })
  let time = 0
  // The first fetch fails while nothing is known, so the cache falls back to what read returns.
  let answer: Promise<GatewayModelCatalog> = Promise.reject(new Error('silent'))
  const fetch = vi.fn(() => answer)
  const write = vi.fn(async () => {})
  const onChanged = vi.fn()
  const read = async () => catalogOf('kept')
  const cache = createGatewayCatalogCache({ read, write, fetch, onChanged, now: () => time })
  expect((await cache.refresh()).models[0]?.id).toBe('kept')

  // An age of exactly 30,000 ms is no longer fresh, so the next refresh asks again.
  time += 30_000
  answer = Promise.resolve(catalogOf('fresh'))
  // Both calls share one request, and the refresh after them is answered from memory. With the
  // failed one, that makes two fetches.
  const both = await Promise.all([cache.refresh(), cache.refresh()])
  expect(both.map(({ models }) => models[0]?.id)).toEqual(['fresh', 'fresh'])
  await cache.refresh()
  expect(fetch).toHaveBeenCalledTimes(2)
  // Equal content in a new object: the cache has to hand back the one it already holds, and
  // neither write nor announce it again.
  answer = Promise.resolve(catalogOf('fresh'))
  expect(await cache.refresh(true)).toBe(both[0])
  expect([write, onChanged].map((heard) => heard.mock.calls.length)).toEqual([1, 1])

  // The clear comes while the request is under way and begins a new generation, so the late answer
  // is thrown away instead of filling the emptied cache.
  const late = cache.refresh(true)
  cache.clear()
  await expect(late).rejects.toThrow('session changed')
  expect(cache.get()).toBeNull()
})
