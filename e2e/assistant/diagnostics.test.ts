/*
 * Runs the diagnostics script as a process of its own beside the running program, and checks what
 * it lists, records and exports. Messages go through the API to a scripted server, all in one
 * conversation, and the script is then asked about their runs. The steps build on each other: one
 * run before recording, one during it, and others after it was stopped.
 */
import { execFile } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Answer, type ModelServer, startModelServer } from '../../backend/models/index.ts'
import { Computer, type Program } from '../program.ts'

const KEY = 'a-key-of-no-known-shape'
const computer = new Computer({ isSignedIn: true })
let program: Program
let server: ModelServer
let answers: Answer[] = []

beforeAll(async () => {
  server = await startModelServer({
    // Answers are used up in order; a request that finds none left gets 'Fine.'
    answers: () => answers.shift() ?? { text: ['Fine.'] },
  })
  program = await computer.startWithWindows()
})
afterAll(async () => {
  await computer.dispose()
  await server?.close()
})

/** What somebody types beside the running program. */
async function diagnostics(...args: string[]): Promise<string> {
  // The script gets the program's own data folder, so both look at the same records.
  const command = ['scripts/diagnostics.mjs', `--data-dir=${computer.dataFolder}`, ...args]
  // The promise is rejected when the script ends with an error code, which the refusals below rely
  // on. INIT_CWD names the folder in which the exported file is later looked for.
  const { stdout } = await promisify(execFile)(process.execPath, command, {
    env: { ...process.env, INIT_CWD: computer.folder },
    maxBuffer: 2 ** 24,
  })
  return stdout.trim()
}

/** Sends a message, and answers how its run has ended. */
const send = (content: string) =>
  program.ask(
    async (api, { baseUrl, apiKey, text }) => {
      // Provider and conversation are created by the first call and found again by later ones.
      const known = await api.listModelProviders()
      const provider = { name: 'Mine', type: 'custom', baseUrl, apiKey, defaultModel: 'm' } as const
      const { id: providerId } = known[0] ?? (await api.createModelProvider(provider))
      const [session] = await api.listAiAssistantSessions({ scopeType: 'global' })
      const { id: sessionId } = session ?? (await api.createAiAssistantSession({ scopeType: 'global' }))
      const message = { userMessageId: crypto.randomUUID(), content: text }
      const run = { sessionId, ...message, model: { providerId, modelId: 'm' } }
      const { runId } = await api.createAiAssistantRun(run)
      // The run goes on after it was created, so its state is asked for every 50 ms until it is no
      // longer 'running'.
      for (;;) {
        const summaries = await api.listAiAssistantRunSummaries()
        const { status } = summaries.find((summary) => summary.runId === runId)!
        if (status !== 'running') return status
        await new Promise((resolve) => setTimeout(resolve, 50))
      }
    },
    { baseUrl: server.url, apiKey: KEY, text: content },
  )

test('a recorded conversation says why its provider has failed, and holds no key', async () => {
  answers = [{ text: ['The ferry left at dawn.'] }]
  expect(await send('When did it leave?')).toBe('completed')
  await expect(diagnostics('record', 'When?')).rejects.toThrow('no conversation "When?"')
  // The conversation is found by its title, which here is its first message.
  await diagnostics('record', 'When did it leave?')
  answers = [{ status: 401, body: { error: { message: 'Incorrect key: $key. Ask your administrator.' } } }]
  expect(await send('Who was on it?')).toBe('error')

  // A run is noted after its end was told.
  await expect
    .poll(async () => (await diagnostics()).split('\n')[0])
    .toContain('authentication_required, m, 1 request, with texts')
  // The newest run comes first. The rest has to be empty, which proves that there are two runs and
  // no more.
  const [latest = '', earlier = '', ...others] = (await diagnostics()).split('\n')
  expect(others).toEqual([])
  expect(earlier).toMatch(/completed, m, \d requests?\)$/)
  // Eight characters are enough to name a run. This one ended before recording began, so its text
  // must not be there.
  expect(await diagnostics('read', earlier.slice(0, 8))).not.toContain('ferry')

  await diagnostics('export', latest.slice(0, 8), 'why.json')
  const exported = readFileSync(join(computer.folder, 'why.json'), 'utf8')
  expect(exported).toContain('Ask your administrator.')
  expect(exported).toContain('Who was on it?')
  expect(exported).not.toContain(KEY)
  expect(JSON.parse(exported)).toMatchObject({
    versions: { toolBundleHash: expect.stringMatching(/^[\da-f]{64}$/) },
    requests: [{ status: 401, outcome: 'eof' }],
  })
  // The file from the first export exists by now, and must not be overwritten.
  await expect(diagnostics('export', latest.slice(0, 8), 'why.json')).rejects.toThrow('already exists')

  await diagnostics('stop')
  await send('And now?')
  expect((await diagnostics()).split('\n')[0]).not.toContain('with texts')

  // The first answer calls a tool and the second ends the run. From then on the conversation is
  // refused for recording.
  answers = [{ calls: [{ name: 'web_fetch', args: { urls: ['http://127.0.0.1/'] } }] }, { text: ['No.'] }]
  await send('What does this page say?')
  const title = await program.ask(
    async (api) => (await api.listAiAssistantSessions({ scopeType: 'global' }))[0]!.title,
  )
  await expect(diagnostics('record', title)).rejects.toThrow("can't be recorded")
})
