import { z } from 'zod'
import { digestOf, DocumentError } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { MAX_WINDOW } from '../window.ts'

// Pages of a list, a search or a text hold only as long as what they were cut from stays the same: a cursor carries a digest of
// it.

/** Where the next page of a list or a search begins. */
export const cursorAt = (binding: string, offset: number): string => `${binding}:${offset}`

export function cursorOffset(cursor: string | undefined, binding: string): number {
  if (cursor === undefined) return 0
  const digits = cursor.startsWith(`${binding}:`) ? cursor.slice(binding.length + 1) : ''
  const offset = Number(digits)
  if (!/^\d+$/.test(digits) || !Number.isSafeInteger(offset))
    throw new DocumentError(
      'STALE_CURSOR',
      'Directory or document contents changed. Start a new listing/search without a cursor.',
    )
  return offset
}

const readCursor = z.object({
  v: z.literal(1),
  path: z.string().min(1),
  revision: z.string().min(1),
  sessionId: z.string(),
  runId: z.string().nullable(),
  offset: z.int().min(1),
  limit: z.int().min(1).max(MAX_WINDOW),
})
type ReadCursor = z.infer<typeof readCursor>

type Reader = Pick<ToolScope, 'sessionId' | 'runId'>

const checksumOf = ({ v, path, revision, sessionId, runId, offset, limit }: ReadCursor): string =>
  digestOf([v, path, revision, sessionId, runId, offset, limit])

export const createDocumentReadCursor = (
  { sessionId, runId }: Reader,
  place: Pick<ReadCursor, 'path' | 'revision' | 'offset' | 'limit'>,
): string => {
  const fields: ReadCursor = { v: 1, ...place, sessionId, runId }
  return Buffer.from(JSON.stringify({ ...fields, checksum: checksumOf(fields) })).toString('base64url')
}

/** Only the run that was given a cursor goes on by it. */
export function parseDocumentReadCursor(cursor: string, { sessionId, runId }: Reader): ReadCursor {
  const known = readCursor.extend({ checksum: z.string() }).safeParse(parsed(cursor)).data
  if (
    !known ||
    known.sessionId !== sessionId ||
    known.runId !== runId ||
    known.checksum !== checksumOf(known)
  )
    throw new DocumentError('INVALID_CURSOR', 'Read the first page again to get a fresh cursor.')
  return known
}

function parsed(cursor: string): unknown {
  try {
    return JSON.parse(Buffer.from(cursor, 'base64url').toString())
  } catch {
    return undefined
  }
}
