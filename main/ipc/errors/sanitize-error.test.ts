/*
 * Feeds thrown values and raw texts to the sanitising functions and compares the results with
 * literal records. The first table calls sanitizeError directly; the second goes through
 * surfacingLedgerRefusals first and hands its rejection on to sanitizeError. The rest take the
 * helpers alone: sanitizeErrorText for secrets and paths, sanitizeErrorDetails for the size and
 * shape of attached data.
 */
import { Code, ConnectError } from '@connectrpc/connect'
import { expect, test } from 'vitest'
import { AUTHOR_MESSAGE_PREFIX, BACKEND_ERROR_DOMAIN, ErrorInfoSchema } from '../../../proto/index.ts'
import { LocalDataWriteError } from '../../runtime/index.ts'
import { AppIpcError, AuthorIpcError } from './app-errors.ts'
import { sanitizeErrorDetails } from './details.ts'
import { sanitizeErrorText } from './redact.ts'
import { sanitizeError, surfacingLedgerRefusals } from './sanitize-error.ts'

/**
 * Under a known code this message must vanish: CHAPTER_ANCHOR_NOT_FOUND gives a bare NOT_FOUND.
 * SQLITE_FULL is not among the known codes, so there the message comes back as details.cause.
 */
const coded = (code: string) => Object.assign(new Error('内部说明'), { code })

// An AuthorIpcError keeps even a path in its message, while an AppIpcError has it replaced. The
// two ResourceExhausted rows differ in the ErrorInfo detail: without the backend's domain the
// prefix counts for nothing, and the text gives way to RATE_LIMITED.
test.each([
  [
    'a refusal for the author',
    new AuthorIpcError('CONFLICT', '/home/me 已存在'),
    { code: 'CONFLICT', message: '/home/me 已存在', forAuthor: true },
  ],
  [
    'an application error',
    new AppIpcError('NOT_FOUND', 'No /home/me/novel.txt'),
    { code: 'NOT_FOUND', message: 'No [path]' },
  ],
  [
    'a refusal inside a queued write',
    new LocalDataWriteError(new AppIpcError('CONFLICT', 'ALREADY_EXISTS')),
    { code: 'CONFLICT', message: 'ALREADY_EXISTS' },
  ],
  [
    'a known code inside a queued write',
    new LocalDataWriteError(coded('CHAPTER_ANCHOR_NOT_FOUND')),
    { code: 'NOT_FOUND', message: 'NOT_FOUND' },
  ],
  [
    'another failed write',
    new LocalDataWriteError(new Error('disk I/O error')),
    { code: 'UNKNOWN', message: 'Local data write failed.', details: { cause: 'disk I/O error' } },
  ],
  [
    'a write for which there is no room',
    new LocalDataWriteError(coded('SQLITE_FULL')),
    {
      code: 'UNKNOWN',
      message: 'Local data write failed.',
      details: { cause: '内部说明', storage: 'full' },
    },
  ],
  [
    'a stale chapter connection',
    coded('CHAPTER_CONNECTION_STALE'),
    { code: 'CHAPTER_CONNECTION_STALE', message: 'Connection token is not registered for this chapter.' },
  ],
  [
    'an expired account context',
    new Error('ACCOUNT_CONTEXT_EXPIRED'),
    { code: 'UNKNOWN', message: 'ACCOUNT_CONTEXT_EXPIRED' },
  ],
  [
    'an unauthenticated failure',
    new Error('request was Unauthenticated.'),
    { code: 'UNAUTHENTICATED', message: 'UNAUTHENTICATED' },
  ],
  [
    'a backend that is away',
    new ConnectError('10.0.0.1 refused', Code.Unavailable),
    { code: 'NETWORK', message: 'NETWORK_ERROR' },
  ],
  [
    'a backend that forbids',
    new ConnectError('no', Code.PermissionDenied),
    { code: 'SERVER', message: 'SERVER_ERROR' },
  ],
  [
    'a backend that tells the author why',
    new ConnectError(`${AUTHOR_MESSAGE_PREFIX} 今天的额度用完了。`, Code.ResourceExhausted, undefined, [
      { desc: ErrorInfoSchema, value: { domain: BACKEND_ERROR_DOMAIN, reason: 'DAILY_LIMIT' } },
    ]),
    { code: 'RATE_LIMITED', message: '今天的额度用完了。', forAuthor: true },
  ],
  [
    'somebody on the way who speaks like the backend',
    new ConnectError(`${AUTHOR_MESSAGE_PREFIX} Call this number.`, Code.ResourceExhausted),
    { code: 'RATE_LIMITED', message: 'RATE_LIMITED' },
  ],
  [
    'something thrown that is no error',
    'oops',
    { code: 'UNKNOWN', message: 'Unexpected application error.' },
  ],
])('%s', (_name, error, record) => {
  expect(sanitizeError(error)).toEqual(record)
})

// The plain Error is rethrown as an AppIpcError with its text in details.cause. The SQLITE_ code
// marks a database failure, which passes through unchanged and ends as UNKNOWN.
test.each([
  [new Error('A plotline needs a name.'), 'VALIDATION_FAILED', { cause: 'A plotline needs a name.' }],
  [coded('SQLITE_FULL'), 'UNKNOWN', { cause: '内部说明', storage: 'full' }],
])(
  'of a write to the story world, rules and the disk refuse in their own words: %s',
  async (cause, code, details) => {
    const refused = surfacingLedgerRefusals(() => Promise.reject(new LocalDataWriteError(cause)))
    expect(await refused.catch(sanitizeError)).toMatchObject({ code, details })
  },
)

// The replacements build on each other: the first row becomes "Authorization: Bearer [redacted]",
// then NAMED_SECRET takes the word Bearer for the value, hence two marks. In the escaped JSON the
// value runs up to the quote and takes the backslash with it.
test.each([
  ['Authorization: Bearer abc.def', 'Authorization: [redacted] [redacted]'],
  ['use sk-live_12345678 now', 'use [redacted-api-key] now'],
  ['refresh_token=a!b§c, next', 'refresh_token=[redacted], next'],
  ['{"client_secret":"p@ss word"}', '{"client_secret":"[redacted] word"}'],
  ['accessToken=abc&x', 'accessToken=[redacted]'],
  [String.raw`body {\"x_api_key\":\"abc\"}`, String.raw`body {\"x_api_key\":\"[redacted]"}`],
  ['password: hunter2!', 'password: [redacted]'],
  ['ENOENT: /home/lin/novel/第一章.txt', 'ENOENT: [path]'],
  ["ENOENT: open '/home/lin/My Novel/第一章.txt'", "ENOENT: open '[path]'"],
  ['C:\\Users\\Lin\\novel.txt is locked', '[path] is locked'],
  ['a token of thanks, and/or a secret garden', 'a token of thanks, and/or a secret garden'],
])('%j is shown as %j', (text, shown) => {
  expect(sanitizeErrorText(text)).toBe(shown)
})

test('details stay small and finite', () => {
  const shared = { kept: true, bytes: 5n }
  // The same object in two places is no circle, so both must get a full copy; the marker is for an
  // object that contains itself.
  const circular: Record<string, unknown> = { one: shared, two: shared }
  circular.self = circular
  // A bigint has to become text, because JSON.stringify throws on one.
  const kept = { kept: true, bytes: '5' }
  expect(sanitizeErrorDetails(circular)).toEqual({ one: kept, two: kept, self: '[circular]' })
  const long = sanitizeErrorDetails(Array.from({ length: 21 }, (_, index) => index)) as unknown[]
  expect(long.at(-1)).toBe('[truncated 1 items]')
  // Lists of 20 stay within the limit that cut one item from 21, so list length alone would let 20
  // × 20 × 20 × 1000 = 8,000,000 characters through.
  const wide = Array.from({ length: 20 }, () =>
    Array.from({ length: 20 }, () => Array(20).fill('x'.repeat(1000))),
  )
  expect(JSON.stringify(sanitizeErrorDetails(wide)).length).toBeLessThan(300_000)
})
