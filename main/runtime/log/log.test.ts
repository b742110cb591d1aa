/*
 * Checks what a log line may carry: a formatted error with metadata, single identifiers, and
 * thrown values of odd shapes. The first test passes describeErrorMetadata's result to formatLine
 * as the log functions do, but compares the string instead of writing to the console.
 */
import { expect, test } from 'vitest'
import { describeErrorMetadata } from './error-metadata.ts'
import { safeIdentifier } from './identifier.ts'
import { formatLine } from './log.ts'

/**
 * The type is read from the constructor, so this overriding name must not appear in the line.
 */
class BackendError extends Error {
  override name = 'the name of the instance is not the type'
}

test('a line names types, codes and numbers, and never what an error says', () => {
  // The outer error has no status, so 503 is taken from this cause, while E_BACKEND comes from the
  // outer one.
  const cause = Object.assign(new Error('林晚在第三章说了什么'), { status: 503 })
  const error = Object.assign(new BackendError('Bearer abcdefgh', { cause }), { code: 'E_BACKEND' })
  expect(
    formatLine(
      '[sync] Pull failed',
      { ids: { phase: 'pull', empty: '  ' }, numbers: { failed: 2 } },
      describeErrorMetadata(error),
    ),
  ).toBe(
    '[sync] Pull failed error=BackendError causes=BackendError<-Error code=E_BACKEND status=503 phase=pull failed=2',
  )
  expect(formatLine('[sync] Done')).toBe('[sync] Done')
})

test.each([
  ['run-17', 'run-17'],
  [` ${'a'.repeat(20)} `, 'a'.repeat(20)],
  ['x'.repeat(500), '<unsafe>'],
  ['two words', '<unsafe>'],
  ['林晚推开了门', '<unsafe>'],
  ['/home/lin/novel.txt', '<unsafe>'],
  ['lin@example.com', '<unsafe>'],
  ['provider/model-4.1:free', 'provider/model-4.1:free'],
  ['sk-live_0123456789abcdef', '<redacted>'],
  ['eyJhbGciOiJI.eyJzdWIiOiIx.c2lnbmF0dXJl', '<redacted>'],
  [undefined, undefined],
])('identifier %j is written as %j', (value, written) => {
  expect(safeIdentifier(value)).toBe(written)
})

test('any thrown value can be described', () => {
  const circular: { cause?: unknown } = {}
  circular.cause = circular
  const hostile = new Proxy(
    {},
    {
      get: () => {
        throw new Error('no')
      },
    },
  )
  // The second visit to the same object ends the walk with one type collected, so there is no
  // causeChain.
  expect(describeErrorMetadata(circular)).toEqual({ errorType: 'Object' })
  expect(describeErrorMetadata(hostile).errorType).toBe('Object')
  expect(describeErrorMetadata('text').errorType).toBe('string')
  expect(describeErrorMetadata(null).errorType).toBe('null')
  expect(describeErrorMetadata({ status: 42, response: { status: 429 } }).status).toBe(429)
})
