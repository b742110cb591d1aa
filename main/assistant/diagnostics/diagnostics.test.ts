/*
 * Tests the redactor, the recorder, the capture control and the archive by what they keep and what
 * they refuse. The recorder gets fake fetches and no network, while control and archive work on
 * real files below a temporary folder that is removed at the end. Where time matters, a clock is
 * moved by hand through `passed` or `later` instead of waiting. `passed` is shared by several
 * tests, so each of them sets it back to zero first.
 */
import { mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { StreamAdmissionError } from '../../models/index.ts'
import { OutboundUrlError } from '../../network/index.ts'
import { type Env, systemEnv } from '../../runtime/index.ts'
import { DiagnosticArchive } from './archive.ts'
import { DiagnosticCaptureControl } from './control.ts'
import { DIAGNOSTIC_LIMITS } from './limits.ts'
import { DiagnosticRecorder } from './recorder.ts'
import { Redactor } from './redact.ts'

const folder = mkdtempSync(join(tmpdir(), 'diagnostics-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))
let paths: { logsPath: string }
// Each test gets a logs folder of its own, so no lease or capture of an earlier one counts in it.
beforeEach(() => {
  paths = { logsPath: mkdtempSync(join(folder, 'logs-')) }
})

/**
 * The redactor tests make it known through `addSecret`; in `observed` it travels only in the
 * authorization header.
 */
const KEY = 'a-key-of-no-known-shape'
/**
 * One event of a streamed chat answer, with the text in its delta.
 */
const event = (content: string) => `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}`

// Each row names the place of the secret, the events of the answer, and what must not be left of
// it. In the second row the key is split between two events, so neither holds it whole; in the
// third the answer ends before the key does.
test.each([
  ['in a message', [`{"error":{"message":"Wrong key: ${KEY}."}}`], KEY],
  ['across two events', [event('It is a-key-of'), event('-no-known-shape, is it?')], /-of|known/],
  ['broken off with the answer', [event('It is a-key-of-no-kn')], 'a-key-of'],
  ['of another service', [event('Use sk-0123456789 now')], 'sk-0123'],
  ['in an event that was cut', ['data: {"user":"x","password": "hunter2 and'], 'hunter2'],
  ['in the arguments of a call', [event('{"api_key":"hunter2","page":1}')], 'hunter2'],
  ['in a picture', [event('data:image/png;base64,aHVudGVyMg==')], 'aHVudGVyMg'],
])('a secret %s is not kept', async (_, lines, secret) => {
  const redactor = new Redactor()
  redactor.addSecret(KEY)
  // A blank line separates events in a stream, so the pieces are joined by one.
  const kept = await redactor.answer(lines.join('\n\n'))
  expect(kept).not.toMatch(secret)
  // Shows that the secret was replaced, and that the answer wasn't simply dropped. The opening
  // bracket is left out, so a mark with more words before `REDACTED` passes too.
  expect(kept).toContain('REDACTED]')
})

// With the secret `k`, the word `lake` stays whole and only the `k` standing alone is replaced.
// `mei` becomes `id-1` in both places, so one can still see that the two were the same.
test('a key as short as a word takes no words with it, and equal identities stay equal', () => {
  const redactor = new Redactor()
  redactor.addSecret('k')
  const request = { user: 'mei', messages: [{ content: 'The lake. Key: k' }], metadata: { user_id: 'mei' } }
  expect(redactor.values([request])).toEqual([
    { user: 'id-1', messages: [{ content: 'The lake. Key: [REDACTED]' }], metadata: { user_id: 'id-1' } },
  ])
})

/** A run whose server answers each request with these pieces. */
function observed(input: Partial<ConstructorParameters<typeof DiagnosticRecorder>[0]> = {}) {
  const recorder = new DiagnosticRecorder({
    identity: { runId: 'r', providerId: 'p', modelId: 'm', apiMode: 'chat_completions' },
    isRecorded: () => true,
    seesBorrowedWords: () => false,
    ...input,
  })
  // Sends one message and returns what the caller reads through the wrapped fetch, so a test can
  // also check that watching leaves the answer as it was.
  const ask = async (said: string, ...pieces: string[]) => {
    const body = new ReadableStream({
      start(controller) {
        // Each piece is a chunk of its own, which is what `responsePieces` counts.
        for (const piece of pieces) controller.enqueue(new TextEncoder().encode(piece))
        controller.close()
      },
    })
    // The odd status has to turn up in the record, and the body is read all the same.
    const send = recorder.wrapFetch(async () => new Response(body, { status: 418 }))
    const answer = await send('http://model', {
      headers: { authorization: `Bearer ${KEY}` },
      body: JSON.stringify({ model: 'm', messages: [{ role: 'user', content: said }] }),
    })
    // Reads the body to its end, which the outcome `eof` in the record depends on.
    return answer.text()
  }
  return { recorder, ask }
}

// Recording is switched on for the second of three requests only. All three have their entries,
// but just that one has texts. `Fine.` gives 5 bytes, and sent as `Fi` and `ne.` it gives 2
// pieces.
test('what was said is kept only while it is recorded, the figures always', async () => {
  let isRecorded = false
  const { recorder, ask } = observed({ isRecorded: () => isRecorded })
  await ask('One', 'Fine.')
  expect(await recorder.export()).toMatchObject({ fidelity: 'metadata_only', incomplete: false })
  isRecorded = true
  expect(await ask('Two', 'Fi', 'ne.')).toBe('Fine.')
  isRecorded = false
  await ask('Three', 'Fine.')
  const { requests, ...artifact } = await recorder.export()
  // One recorded request is enough to make the whole artifact `redacted`; the omission tells that
  // others went without their texts.
  expect(artifact).toMatchObject({ fidelity: 'redacted', omissions: ['capture_disabled'] })
  expect(requests).toMatchObject([
    { status: 418, outcome: 'eof', responseBytes: 5, requestParts: { messageCount: 1 } },
    { responsePieces: 2, responseText: 'Fine.', requestBody: expect.stringContaining('Two') },
    {},
  ])
  expect(JSON.stringify(requests)).not.toMatch(/One|Three|known-shape/)
})

// The book appears only after the request was answered and its texts were kept, so the export has
// to drop what is already there.
test('once a run sees a book, nothing that it has said is kept', async () => {
  let seesBook = false
  const { recorder, ask } = observed({ seesBorrowedWords: () => seesBook })
  await ask('Read it.', 'I will.')
  seesBook = true
  const artifact = await recorder.export()
  expect(artifact).toMatchObject({
    captureBodies: false,
    fidelity: 'metadata_only',
    omissions: ['research_material_bodies_omitted'],
  })
  expect(JSON.stringify(artifact)).not.toMatch(/Read it|I will/)
})

// Four requests of about 2000 characters meet a limit of three, and three events a limit of two.
// `request-1` goes by number, then the body of `request-2` goes for size, while the last answer
// stays whole.
test('a long run keeps its end', async () => {
  const limits = { maxBytes: 8000, maxRequests: 3, maxEvents: 2 }
  const { recorder, ask } = observed({ limits })
  for (const name of ['one', 'two', 'three', 'four']) await ask(name.padEnd(2000, '.'), `${name} is done.`)
  recorder.record('normalized', { type: 'usage' })
  recorder.record('normalized', { type: 'usage' })
  recorder.record('terminal', { type: 'error', code: 'service_busy', message: 'Busy.', words: 'no' })
  const artifact = await recorder.export()
  expect(artifact.requests.map(({ id }) => id)).toEqual(['request-2', 'request-3', 'request-4'])
  expect(artifact.requests[0]!.requestBody).toBeUndefined()
  expect(artifact.requests[2]!.responseText).toBe('four is done.')
  // The number 3 shows that events keep their place in the count when earlier ones are dropped.
  expect(artifact.events.at(-1)).toMatchObject({
    sequence: 3,
    data: { type: 'error', code: 'service_busy', message: 'Busy.' },
  })
  // Sorted, since the order in which the limits are hit doesn't matter here.
  expect(artifact.omissions.toSorted()).toEqual(['event_limit', 'request_limit', 'size_limit'])
  expect(Buffer.byteLength(JSON.stringify(artifact))).toBeLessThan(limits.maxBytes)
})

// The check for recording throws, and still the request must go out and its own errors must come
// back unchanged.
test('a request that is stopped, or reaches nobody, fails as it would unseen', async () => {
  const { recorder } = observed({
    isRecorded: () => {
      throw new Error('The account has left.')
    },
  })
  const stop = new AbortController()
  // Sends nothing and never closes. Only the abort ends it, with the reason that was given.
  const endless = new ReadableStream({
    start: (controller) => stop.signal.addEventListener('abort', () => controller.error(stop.signal.reason)),
  })
  const answer = await recorder.wrapFetch(async () => new Response(endless))('http://model', {
    signal: stop.signal,
  })
  const read = answer.text()
  stop.abort(new Error('Enough.'))
  await expect(read).rejects.toThrow('Enough.')
  // The code is in the cause and not on the error itself, and the record is expected to show it
  // from there.
  const lost = new OutboundUrlError('NETWORK_FAILED', '', { cause: { code: 'ECONNREFUSED' } })
  // Its signal is aborted too, with the error itself as the reason. The record must call this an
  // error and not `cancelled`, which is kept for a stop like the first one.
  const late = new StreamAdmissionError('provider_response_time_limit')
  for (const [error, signal] of [[lost], [late, AbortSignal.abort(late)]] as const)
    await expect(recorder.wrapFetch(() => Promise.reject(error))('http://model', { signal })).rejects.toBe(
      error,
    )
  expect((await recorder.export()).requests).toMatchObject([
    { outcome: 'cancelled' },
    { outcome: 'error', errorCode: 'ECONNREFUSED' },
    { outcome: 'error', errorCode: 'provider_response_time_limit' },
  ])
})

const MINUTES = 60_000
let passed = 0
/**
 * Both clocks move with `passed`: the time of day starts at 1e12, which leases are measured by,
 * and the monotonic one at 0, which decides when the file is read again.
 */
const env: Env = { ...systemEnv, now: () => 1e12 + passed, monotonic: () => passed }

test('a recording holds for one conversation and its helpers, and ends by itself or when it is stopped', async () => {
  passed = 0
  const control = new DiagnosticCaptureControl(paths, env)
  const record = (durationMs: number, includeChildren = true) =>
    control.enable({ sessionId: 's', durationMs, includeChildren })
  await expect(record(0)).rejects.toThrow('maximum 20 minutes')
  await expect(record(20 * MINUTES + 1)).rejects.toThrow('maximum 20 minutes')
  // Each question comes a second after the last, as the control reads its file again only after
  // 1000 ms. Without the step it would answer from the lease that it knows.
  const may = (sessionId: string, parentId: string | null = null) => {
    passed += 1000
    return control.permission(sessionId, parentId) !== null
  }
  await record(10 * MINUTES, false)
  // Without `includeChildren` the helper is refused, though its parent is the recorded
  // conversation.
  expect([may('s'), may('helper', 's'), may('other')]).toEqual([true, false, false])
  await record(10 * MINUTES)
  expect(may('helper', 's')).toBe(true)
  // The lease was written at 3000 ms and ends at 603000. The next question comes at 605000, so it
  // is over though the file is still there.
  passed += 10 * MINUTES
  expect(may('s')).toBe(false)
  await record(MINUTES)
  await control.disable()
  expect(may('s')).toBe(false)
})

// Each row writes the same valid lease in another way, so only the way it is written decides.
// Filled up with spaces to 3000 bytes it is still valid JSON, and fails by its size alone. The
// change from `:1` to `:9` hits the first digit of `expiresAt`, which then lies far beyond the
// longest recording.
test.each<[string, boolean, (path: string, lease: string) => void]>([
  ['a file', true, writeFileSync],
  [
    'a link',
    false,
    (path, lease) => {
      writeFileSync(`${path}.real`, lease)
      symlinkSync(`${path}.real`, path)
    },
  ],
  ['a long file', false, (path, lease) => writeFileSync(path, lease.padEnd(3000))],
  ['one that would hold for years', false, (path, lease) => writeFileSync(path, lease.replace(':1', ':9'))],
])('whether %s allows a recording: %s', (_, allows, write) => {
  passed = 0
  const lease = { id: crypto.randomUUID(), sessionId: 's', includeChildren: true, expiresAt: 1e12 + MINUTES }
  write(join(paths.logsPath, 'harness-diagnostics-control.json'), JSON.stringify(lease))
  // A new control hasn't read anything yet, so it reads the file at the first question.
  expect(new DiagnosticCaptureControl(paths, env).permission('s', null) !== null).toBe(allows)
})

// Saves 21 captures, from 0 to 20, so the oldest one has to go.
test('the latest captures stay for a week, and an export writes over nothing', async () => {
  const { recorder } = observed()
  const artifact = await recorder.export()
  let later = 0
  // Files carry the real time, so the archive's clock runs with it and is moved ahead by `later`
  // alone.
  const archive = new DiagnosticArchive(paths, { ...systemEnv, now: () => Date.now() + later })
  for (let run = 0; run <= DIAGNOSTIC_LIMITS.maxCaptures; run++) {
    await archive.save(`capture-${run}`, artifact)
    // Gives each file a time of its own. With equal times the ids would decide, compared as text,
    // and `capture-9` would come before `capture-20`.
    await new Promise((next) => setTimeout(next, 5))
  }
  const ids = (await archive.list()).map(({ id }) => id)
  expect([ids.length, ids[0], ids.at(-1)]).toEqual([20, 'capture-20', 'capture-1'])

  const file = join(paths.logsPath, 'exported.json')
  await archive.exportTo('capture-1', file)
  await expect(archive.exportTo('capture-2', file)).rejects.toThrow('already exists')
  await expect(archive.read('../secrets')).rejects.toThrow()
  // The files are still in the folder, but past their time they can neither be read nor listed,
  // even before a prune.
  later = DIAGNOSTIC_LIMITS.retentionMs + MINUTES
  await expect(archive.read('capture-1')).rejects.toThrow('unavailable')
  expect(await archive.list()).toEqual([])
  // What a broken write leaves behind. Its real time is now, but by the clock moved ahead it is
  // too old as well, so the prune removes it together with the captures and the folder ends up
  // empty.
  writeFileSync(join(paths.logsPath, 'harness-diagnostics', 'capture-1.json.x.tmp'), 'half')
  await archive.prune()
  expect(readdirSync(join(paths.logsPath, 'harness-diagnostics'))).toEqual([])
})
