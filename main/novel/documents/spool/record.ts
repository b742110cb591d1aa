import { isRecord, parsedJson } from '../../../../shared/json.ts'
import { sha256 } from '../body/bytes.ts'
import { isApplicable } from '../body/states.ts'

/** "LSPU": a Larkspindle spooled update. */
const MAGIC = Buffer.from('LSPU', 'latin1')
const RECORD_VERSION = 1
const HEADER_BYTES = 12

export interface ChapterSpoolRecord {
  chapterId: string
  clientUpdateId: string
  updateBytes: Uint8Array
}

type DecodedRecord = { update: ChapterSpoolRecord } | { reason: string }

/**
 * A staged update as a file: magic, version and length of the metadata as big-endian integers, the metadata
 * as JSON with a checksum, and the update itself.
 */
export function encodeRecord({ chapterId, clientUpdateId, updateBytes }: ChapterSpoolRecord): Buffer {
  const metadata = Buffer.from(
    JSON.stringify({
      chapterId,
      clientUpdateId,
      byteLength: updateBytes.byteLength,
      checksum: sha256(updateBytes),
    }),
  )
  const header = Buffer.alloc(HEADER_BYTES)
  MAGIC.copy(header)
  header.writeUInt32BE(RECORD_VERSION, 4)
  header.writeUInt32BE(metadata.length, 8)
  return Buffer.concat([header, metadata, updateBytes])
}

/** The update of a whole record, or what is wrong with a damaged one. `name` is the id that its file is named for. */
export function decodeRecord(bytes: Buffer, name: string): DecodedRecord {
  if (bytes.length < HEADER_BYTES) return { reason: 'truncated-header' }
  if (!bytes.subarray(0, 4).equals(MAGIC)) return { reason: 'bad-magic' }
  const version = bytes.readUInt32BE(4)
  if (version !== RECORD_VERSION) return { reason: `unknown-version-${version}` }
  const metadataEnd = HEADER_BYTES + bytes.readUInt32BE(8)
  if (metadataEnd > bytes.length) return { reason: 'truncated-meta' }
  const metadata = parsedJson(bytes.toString('utf8', HEADER_BYTES, metadataEnd))
  if (!isRecord(metadata)) return { reason: 'meta-parse' }
  const updateBytes = new Uint8Array(bytes.subarray(metadataEnd))
  if (updateBytes.length !== metadata.byteLength) return { reason: 'byte-length-mismatch' }
  if (sha256(updateBytes) !== metadata.checksum) return { reason: 'checksum-mismatch' }
  const { chapterId, clientUpdateId } = metadata
  if (!isId(chapterId) || !isId(clientUpdateId)) return { reason: 'missing-ids' }
  if (clientUpdateId !== name) return { reason: 'other-name' }
  // A checksum only tells that the bytes are those that were sent.
  if (!isApplicable(updateBytes)) return { reason: 'no-update' }
  return { update: { chapterId, clientUpdateId, updateBytes } }
}

const isId = (value: unknown): value is string => typeof value === 'string' && value !== ''
