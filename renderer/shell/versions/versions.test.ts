/*
 * Tests the batch controller through its public methods, with streams, randomness and frames
 * replaced by fakes, and the batch planner as a plain function. Most controller tests feed events
 * by session id into a batch begun by a shared helper, then look at the state or at what the fakes
 * recorded.
 */
import { expect, test, vi } from 'vitest'
import { type CandidateBatch, GenerationCandidateBatchController } from './candidate-batch.ts'
import { planGenerationBatch } from './plan-batch.ts'

const model = { providerId: 'p', modelId: 'm', providerName: 'Mine' }

/**
 * Begins batch 'one' empty and then launches up to three sessions into it, the order the
 * controller expects in these tests. The returned `texts` gives each version as its text, a space
 * and its status, so an unwritten failed one reads ' error'.
 */
function begin({ multiModel = false, count = 2 } = {}) {
  const cancelStream = vi.fn()
  const frames: (() => void)[] = []
  const versions = new GenerationCandidateBatchController<CandidateBatch>({
    cancelStream,
    // A fixed value makes the mixed order repeatable: a, b, c comes out as c, b, a when several
    // models write.
    random: () => 0.99,
    // Callbacks are only queued, so no frame passes until a test runs one itself.
    nextFrame: (callback) => frames.push(callback),
  })
  const empty = { candidates: [], activeIndex: 0, multiModel: false, revealed: false } as const
  versions.beginBatch({ ...empty, batchId: 'one', modelSource: 'none' })
  const candidates = ['a', 'b', 'c'].slice(0, count).map((sessionId) => ({ sessionId }))
  versions.launch('one', { multiModel, candidates })
  const say = (sessionId: string, delta: string) =>
    versions.ingest('one', { type: 'delta', sessionId, delta })
  const texts = () => versions.getState()?.candidates.map(({ text, status }) => `${text} ${status}`)
  return { versions, cancelStream, frames, say, texts }
}

test('what is written when its author stops stays to choose from, whatever its stream still says', () => {
  const { versions, cancelStream, say, texts } = begin()
  say('a', '潮')
  // Version a has text and ends as done; b has none and ends as error with an empty message. The
  // second stop cancels nothing again.
  versions.stop()
  versions.ingest('one', { type: 'error', sessionId: 'a', message: 'aborted' })
  say('a', '水')
  versions.stop()
  expect(texts()).toEqual(['潮 done', ' error'])
  expect(versions.getState()?.candidates.map(({ error }) => error)).toEqual(['', ''])
  expect(cancelStream.mock.calls).toEqual([['a'], ['b']])
})

test('where nothing is written yet, stopping ends it all; a new batch ends the one before', () => {
  const { versions, cancelStream, say } = begin()
  versions.beginBatch({ ...versions.getState()!, batchId: 'two', candidates: [] })
  expect(cancelStream).toHaveBeenCalledTimes(2)
  // This delta still belongs to batch 'one', which is no longer current, so the candidates below
  // stay empty.
  say('a', 'late')
  versions.fail('two', 'no model')
  expect(versions.getState()).toMatchObject({ preflightError: 'no model', candidates: [] })
  versions.stop()
  expect(versions.getState()).toBeUndefined()
})

test('a text that grows is shown once for each frame, and everything else at once', () => {
  const { versions, frames, say } = begin()
  const listener = vi.fn()
  versions.subscribe(listener)
  for (const piece of ['她', '走', '了']) say('a', piece)
  // Three deltas share one queued frame, and the listener hears nothing before it runs.
  expect([listener.mock.calls.length, frames.length]).toEqual([0, 1])
  frames.shift()!()
  expect(versions.getSnapshot()?.candidates[0]?.text).toBe('她走了')
  // The empty final text leaves the gathered text in place, and the listener is told without
  // waiting for a frame.
  versions.ingest('one', { type: 'done', sessionId: 'a', finalText: '' })
  expect(listener).toHaveBeenCalledTimes(2)
  expect(versions.getSnapshot()?.candidates[0]).toMatchObject({ text: '她走了', status: 'done' })
})

test('models stay hidden in a mixed order until one version has been taken, and only then the pick counts', async () => {
  const { versions, say } = begin({ multiModel: true, count: 3 })
  expect(versions.getState()?.candidates.map(({ sessionId }) => sessionId)).toEqual(['c', 'b', 'a'])
  const recordModelPick = vi.fn()
  expect(await versions.acceptActive({ land: () => true, recordModelPick })).toBe(false)
  versions.ingest('one', { type: 'context', sessionId: 'c', model })
  say('c', '潮')
  // A refused landing already reveals the models, yet no pick is recorded until a landing
  // succeeds.
  expect(await versions.acceptActive({ land: () => false, recordModelPick })).toBe(false)
  expect([versions.getState()?.revealed, recordModelPick.mock.calls.length]).toEqual([true, 0])
  expect(await versions.acceptActive({ land: ({ text }) => text === '潮', recordModelPick })).toBe(true)
  expect(recordModelPick).toHaveBeenCalledWith(model)
})

test.each([
  ['one', 1, 2, true, ['m1 ']],
  ['several by one model', 3, 1, true, ['m1 a', 'm1 b', 'm1 a']],
  ['several by several', 3, 2, true, ['m1 ', 'm2 ']],
  ['several by the usual model', 2, 0, false, [' a', ' b']],
])('%s', (_, count, known, multiModel, expected) => {
  // With no known model, each candidate has only its hint, as in ' a'.
  const models = ['m1', 'm2'].slice(0, known).map((modelId) => ({ providerId: 'p', modelId }))
  const { candidates } = planGenerationBatch({ count, models, multiModel, hints: ['a', 'b'] })
  expect(candidates.map((one) => `${one.model?.modelId ?? ''} ${one.variationHint ?? ''}`)).toEqual(expected)
})
