import { parsedRecord } from '../../../shared/json.ts'
import { digestOf, DocumentError } from '../../assistant/calls/index.ts'

/** Where the next page of a list begins. It holds only for the question that it was an answer to. */
export const encodeCursor = (question: unknown, place: Record<string, unknown>): string =>
  Buffer.from(JSON.stringify({ fingerprint: fingerprintOf(question), ...place })).toString('base64url')

const OTHER_QUESTION: readonly [code: string, message: string] = [
  'INVALID_CURSOR',
  'List filters changed. Restart without cursor.',
]

export function decodeCursor(
  cursor: string | null | undefined,
  question: unknown,
  [code, message] = OTHER_QUESTION,
): Record<string, unknown> | undefined {
  if (!cursor) return undefined
  const place = placeIn(cursor)
  if (place.fingerprint !== fingerprintOf(question)) throw new DocumentError(code, message)
  return place
}

/** None in one that a model has made up. */
const placeIn = (cursor: string): Record<string, unknown> =>
  parsedRecord(Buffer.from(cursor, 'base64url').toString())

const fingerprintOf = (question: unknown): string => digestOf(question).slice(0, 20)
