/*
 * Runs whole assistant turns through the page's IPC handlers, against a local model server and a
 * database in memory. A test queues answers, and the server takes one from the queue for a
 * request. Failures come from cut streams, HTTP statuses, a closed server, or a database trigger
 * that refuses inserts. What came of it is read from the run summaries, the journal and the
 * hydrated chat.
 */
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { type Answer, type ModelServer, startModelServer } from '../../../backend/models/index.ts'
import { projectAssistantJournal } from '../../../shared/assistant/turn/index.ts'
import { askAsPage } from '../../ipc/ask-as-page.ts'
import { clearAccountIpcHandlers } from '../../ipc/index.ts'
import { modelsSubsystem, sealKeysWith } from '../../models/index.ts'
import { accountRuntime, configureDataProfile, LocalDatabase } from '../../runtime/index.ts'
import { assistantSubsystem } from '../index.ts'

const KEY = 'a-key-of-no-known-shape'

let database: LocalDatabase
let server: ModelServer
let answers: Answer[]
let model: { providerId: string; modelId: string }
/**
 * Looks `answers` up anew on every call, so a test can replace the array while the server is up.
 * An empty queue gives a 400.
 */
const script = { answers: () => answers.shift() ?? { status: 400 } }

const folder = mkdtempSync(join(tmpdir(), 'retries-'))
afterAll(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))

beforeAll(() => {
  configureDataProfile(false, folder)
  accountRuntime.select('mei')
  // Reversing twice gives the key back, yet the sealed bytes don't contain it in plain order. The
  // last test relies on that when it searches the database for the key. `Buffer.from` copies, so
  // decrypting leaves the stored bytes as they were.
  sealKeysWith({
    encrypt: (text) => Buffer.from(text).reverse(),
    decrypt: (bytes) => Buffer.from(bytes).reverse().toString(),
  })
})

beforeEach(async () => {
  server = await startModelServer(script)
  database = new LocalDatabase(':memory:')
  modelsSubsystem.registerProviderHandlers!(() => database)
  assistantSubsystem.registerAiAssistantHandlers!(() => database)
  const provider = {
    name: 'Mine',
    type: 'custom' as const,
    baseUrl: server.url,
    apiKey: KEY,
    defaultModel: 'm',
  }
  model = { providerId: (await askAsPage('modelProviderCreate', provider)).id, modelId: 'm' }
  await askAsPage('aiAssistantCreateSession', { scopeType: 'global', id: 's' })
})
afterEach(async () => {
  // Comes first, because runs that are still going need the server and the database, which are
  // closed below.
  await assistantSubsystem.abortAndFlushAllRuns!()
  clearAccountIpcHandlers()
  await server.close()
  database.close()
})

async function run(): Promise<string> {
  const userMessageId = crypto.randomUUID()
  return (await askAsPage('aiAssistantRunCreate', { sessionId: 's', userMessageId, content: 'Hi', model }))
    .runId
}
const summary = async () => (await askAsPage('aiAssistantRunSummariesList'))[0]!
const until = (status: string) => expect.poll(async () => (await summary()).status).toBe(status)
const journal = (runId: string) =>
  askAsPage('aiAssistantRunJoin', { sessionId: 's', runId, afterSequence: 0 })

test('however often the line fails, there is one answer, with every word once', async () => {
  // Kept for the second server: the provider's stored base URL names this port.
  const port = Number(new URL(server.url).port)
  // The cuts let two pieces through, "The ferry left" and " at dawn", so " late." and " or so."
  // must not turn up in the result. These four failures reach the server and stay one below the
  // five at which a run gives up. Tries at the closed port are counted apart.
  answers = [
    { text: ['The ferry ', 'left', ' late.'], cutAfter: 2 },
    { text: [' at ', 'dawn', ' or so.'], cutAfter: 2, endsQuietly: true },
    { status: 429, headers: { 'retry-after': '0' } },
    { status: 503, headers: { 'retry-after': '1' } },
  ]
  const runId = await run()
  await expect.poll(() => answers.length).toBe(0)
  // An empty queue says that the 503 was picked, not that it was sent. The pause lets it out, and
  // still ends within the second that its `retry-after` asks for, so the next request finds the
  // server closed.
  await new Promise((sent) => setTimeout(sent, 100))
  await server.close()
  await expect.poll(async () => (await summary()).networkWaiting).toBe(true)
  answers = [{ text: [', and ', 'nobody saw it.'], usage: { input: 7, output: 3 } }]
  server = await startModelServer(script, port)
  await until('completed')

  const { networkWaiting } = await summary()
  expect(networkWaiting).toBe(false)
  const events = await journal(runId)
  const retries = events
    .filter(({ eventType }) => eventType === 'provider_retry')
    .map(({ payload }) => payload.reason)
  // Compared as sets, since the number of tries while the server is away depends on timing.
  expect(new Set(retries)).toEqual(
    new Set(['stream_disconnected', 'rate_limited', 'network_unavailable', 'network_resumed']),
  )
  const texts = projectAssistantJournal(runId, events).items.filter(({ kind }) => kind === 'text')
  expect(texts).toMatchObject([{ text: 'The ferry left at dawn, and nobody saw it.' }])
  const { messages } = await askAsPage('aiAssistantChatHydrate', { threadId: 's' })
  const said = messages.at(-1)!.parts.map((part) => (part.type === 'text' ? part.content : ''))
  expect(said.join('')).toBe('The ferry left at dawn, and nobody saw it.')
  // A repeated request skips the claim in the gate, so all these tries cost the run one request of
  // its budget.
  const claims = events.filter(({ eventType }) => eventType === 'run_budget_claim')
  expect(claims).toHaveLength(1)
})

describe('while nothing can be saved', () => {
  const disk = (statement: string) => database.read((db) => db.exec(statement))
  /** Writes that the disk has refused. */
  let refused: number
  beforeEach(async () => {
    refused = 0
    const log = vi.spyOn(console, 'info').mockReturnValue()
    // The pause keeps the first answer going until the trigger is in place. The second answer is
    // for the message that one of the tests sends after the disk has recovered.
    answers = [{ text: ['The ferry ', 'left late.'], pauseMs: 150 }, { text: ['At dawn.'] }]
    await run()
    database.read((db) => db.function('refuse', () => ++refused))
    // `refuse()` runs before the abort, and its counter lives in JavaScript, so a refused insert
    // is still counted after SQLite has undone it.
    disk(
      `CREATE TEMP TRIGGER full BEFORE INSERT ON ai_assistant_run_events
       BEGIN SELECT refuse(); SELECT RAISE(ABORT, 'full'); END`,
    )
    // Once this line is logged the run has ended in memory but not in the database, which is why
    // the summary still says `running`.
    await expect.poll(() => log.mock.calls.join()).toContain('The end of a run waits to be stored')
    log.mockRestore()
    expect((await summary()).status).toBe('running')
  })

  test('an answer can’t end, and says so later; the next message is answered', async () => {
    const before = refused
    // At least two more refusals: from 3, the count has to reach 5. That shows the end is tried
    // again, not just once.
    await expect.poll(() => refused).toBeGreaterThan(before + 1)
    disk('DROP TRIGGER full')
    await until('error')
    expect(await summary()).toMatchObject({ errorCode: 'save_failed' })
    await run()
    await until('completed')
  })

  test('an answer is stopped at once, and later it counts as stopped', async () => {
    // The stop is confirmed while the trigger still refuses inserts. The status follows once the
    // trigger is gone.
    expect(await askAsPage('aiAssistantRunStop', { sessionId: 's' })).toEqual({ stopped: true })
    disk('DROP TRIGGER full')
    await until('cancelled')
  })

  test('a conversation that can’t be deleted says so at once, and later it can', async () => {
    const remove = () => askAsPage('aiAssistantDeleteSession', { sessionId: 's' })
    await expect(remove()).rejects.toThrow()
    disk('DROP TRIGGER full')
    expect(await remove()).toEqual({ drained: true })
  })
})

test('a wrong key is named as such, and stands nowhere', async () => {
  answers = [{ status: 401, body: { error: { message: 'Incorrect key: $key' } } }]
  const runId = await run()
  await until('error')
  expect(await summary()).toMatchObject({ errorCode: 'authentication_required' })
  expect(JSON.stringify(await journal(runId))).toContain('Incorrect key: [key]')
  // Searches the bytes of the whole database. The sealed key is stored reversed, so a hit would be
  // a copy that was never sealed.
  expect(database.read((db) => db.serialize()).includes(KEY)).toBe(false)
})
