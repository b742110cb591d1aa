/*
 * Runs parseReferenceInWorker on small inline scripts instead of its parser, to match each way a
 * thread can end with the error its caller gets.
 */
import { expect, test } from 'vitest'
import { parseReferenceInWorker } from './parse-reference.ts'

const job = { name: 'a.txt', bytes: new Uint8Array([1]) }
const saying = (source: string, timeoutMs = 60_000) => ({
  entry: { inlineSource: `const { parentPort } = require('node:worker_threads'); ${source}` },
  timeoutMs,
})

// Silence is a script that exits without posting anything: such a run counts as stopped and so
// comes out as cancelled.
test.each([
  ['its own reason', 'parentPort.postMessage({ ok: false, code: "empty_document" })', 'empty_document'],
  ['a crash', 'throw new Error("x")', 'invalid_document'],
  ['silence', '', 'cancelled'],
])('a book that ends with %s is refused with it', async (_how, source, code) => {
  await expect(parseReferenceInWorker(job, undefined, saying(source))).rejects.toMatchObject({ code })
})

test('a book that takes too long, or that nobody wants any more, is given up', async () => {
  // The interval keeps the thread alive, so only the limit or the signal can end it.
  const endless = 'setInterval(() => {}, 1000)'
  await expect(parseReferenceInWorker(job, undefined, saying(endless, 50))).rejects.toThrow('timed_out')
  const signal = AbortSignal.timeout(50)
  await expect(parseReferenceInWorker(job, signal, saying(endless))).rejects.toThrow('cancelled')
})
