/*
 * Reads a ZIP archive from memory into a map from names to unpacked bytes. It works from the back:
 * the end record leads to the directory, the directory to each entry's own header, and that to the
 * packed bytes. Each step checks its offsets and sizes before the next one uses them, and relies
 * on `refuse` to throw, so nothing after a refusal runs.
 */
import { crc32, inflateRawSync } from 'node:zlib'
import { type DocumentLimits, refuse } from './limits.ts'

const END_RECORD = 0x06054b50
const END_RECORD_BYTES = 22
/**
 * The comment's length is a 16-bit number, which bounds how far back the end record can stand.
 */
const MAX_COMMENT_BYTES = 0xffff
const CENTRAL_HEADER = 0x02014b50
const CENTRAL_HEADER_BYTES = 46
const LOCAL_HEADER = 0x04034b50
const LOCAL_HEADER_BYTES = 30
const STORED = 0
const DEFLATED = 8
const IS_ENCRYPTED = 1

/**
 * What the directory claims about an entry; `locate` and `unpack` hold it against the entry
 * itself.
 */
interface Entry {
  name: string
  method: number
  crc: number
  packedBytes: number
  unpackedBytes: number
  localHeaderAt: number
}

/**
 * `end` is the first byte behind the directory, which is also where the end record begins.
 */
interface Directory {
  at: number
  end: number
  count: number
}

/**
 * Looks at the first signature alone. An archive without entries begins with its end record and so
 * gives false here, although `readReferenceArchive` accepts it.
 */
export const isArchive = (bytes: Uint8Array): boolean =>
  bytes.length >= END_RECORD_BYTES && bufferOf(bytes).readUInt32LE(0) === LOCAL_HEADER

/**
 * Unpacks a plain archive of one part, or refuses it whole. Two readers can find different files in one
 * archive whose parts contradict each other, so every contradiction is a refusal; and the sizes are held
 * against the limits before anything is unpacked.
 */
export function readReferenceArchive(bytes: Uint8Array, limits: DocumentLimits): Map<string, Uint8Array> {
  const archive = bufferOf(bytes)
  const directory = findDirectory(archive)
  if (directory.count > limits.maxEntries) refuse('document_too_large')
  const entries = readDirectory(archive, directory, limits)

  const files = new Map<string, Uint8Array>()
  const regions: { start: number; end: number }[] = []
  for (const entry of entries) {
    const { start, dataAt, end } = locate(archive, entry, directory.at)
    regions.push({ start, end })
    const file = unpack(archive.subarray(dataAt, end), entry, limits)
    // A folder is checked like a file but left out of the result.
    if (!entry.name.endsWith('/')) files.set(entry.name, file)
  }
  // Once sorted by start, comparing neighbours is enough to find an overlap. The first region has
  // no neighbour and is compared with 0.
  regions.sort((one, other) => one.start - other.start)
  if (regions.some(({ start }, at) => start < (regions[at - 1]?.end ?? 0))) refuse('unsafe_archive')
  return files
}

/**
 * A view of the same memory, not a copy. The offset matters because the bytes may be a slice of a
 * larger buffer.
 */
export const bufferOf = (bytes: Uint8Array) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)

function findDirectory(archive: Buffer): Directory {
  const first = Math.max(0, archive.length - END_RECORD_BYTES - MAX_COMMENT_BYTES)
  let record = archive.length - END_RECORD_BYTES
  // The signature may also occur by chance, so the comment behind it has to reach exactly to the
  // last byte. With fewer than 22 bytes `record` starts below zero and the search ends at once in
  // a refusal.
  const isRecord = (at: number) =>
    archive.readUInt32LE(at) === END_RECORD &&
    at + END_RECORD_BYTES + archive.readUInt16LE(at + 20) === archive.length
  while (record >= first && !isRecord(record)) record--
  if (record < first) refuse('unsafe_archive')

  const disks = [archive.readUInt16LE(record + 4), archive.readUInt16LE(record + 6)]
  const countHere = archive.readUInt16LE(record + 8)
  const count = archive.readUInt16LE(record + 10)
  const size = archive.readUInt32LE(record + 12)
  const at = archive.readUInt32LE(record + 16)
  // The highest count means that the true one stands in a record of the 64-bit format.
  const isPlain = disks.every((disk) => disk === 0) && countHere === count && count !== 0xffff
  // The directory has to touch the end record. If it starts at 38 and takes 47 bytes, the record
  // stands at 85; one byte put in front moves the record to 86 and the sum no longer fits.
  if (!isPlain || at + size !== record) refuse('unsafe_archive')
  return { at, end: record, count }
}

function readDirectory(archive: Buffer, directory: Directory, limits: DocumentLimits): Entry[] {
  const entries: Entry[] = []
  const names = new Set<string>()
  let at = directory.at
  let unpackedBytes = 0
  for (let left = directory.count; left > 0; left--) {
    const isHeader = at + CENTRAL_HEADER_BYTES <= directory.end && archive.readUInt32LE(at) === CENTRAL_HEADER
    if (!isHeader) refuse('unsafe_archive')
    const nameEnd = at + CENTRAL_HEADER_BYTES + archive.readUInt16LE(at + 28)
    // Behind the fixed 46 bytes come the name, the extra field and the comment, each with its own
    // length.
    const next = nameEnd + archive.readUInt16LE(at + 30) + archive.readUInt16LE(at + 32)
    const method = archive.readUInt16LE(at + 10)
    const isEncrypted = (archive.readUInt16LE(at + 8) & IS_ENCRYPTED) !== 0
    const isOnFirstDisk = archive.readUInt16LE(at + 34) === 0
    const isReadable = !isEncrypted && isOnFirstDisk && (method === STORED || method === DEFLATED)
    // Checked before the name is read, so that the name can't reach beyond the directory.
    if (next > directory.end || !isReadable) refuse('unsafe_archive')

    const name = readName(archive.subarray(at + CENTRAL_HEADER_BYTES, nameEnd))
    // The result is a map, in which a repeated name would silently replace the earlier file.
    if (!isSafeName(name) || names.has(name)) refuse('unsafe_archive')
    names.add(name)
    const entry: Entry = {
      name,
      method,
      crc: archive.readUInt32LE(at + 16),
      packedBytes: archive.readUInt32LE(at + 20),
      unpackedBytes: archive.readUInt32LE(at + 24),
      localHeaderAt: archive.readUInt32LE(at + 42),
    }
    // Adds up announced sizes; `unpack` later makes sure that each one was true.
    unpackedBytes += entry.unpackedBytes
    const isTooLarge = entry.unpackedBytes > limits.maxEntryBytes || unpackedBytes > limits.maxExpandedBytes
    if (isTooLarge) refuse('document_too_large')
    entries.push(entry)
    at = next
  }
  // Bytes left over mean that the count and the size of the directory disagree.
  if (at !== directory.end) refuse('unsafe_archive')
  return entries
}

/**
 * `fatal` turns bad bytes into an error instead of a replacement character, which could make two
 * names equal. `ignoreBOM` keeps a leading mark as part of the name.
 */
const strictUtf8 = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })

/**
 * Older programs write names as their country writes texts. Documents never mean a file by such a name, so it only has to
 * stay apart from the others.
 */
function readName(bytes: Uint8Array): string {
  try {
    return strictUtf8.decode(bytes)
  } catch {
    return `?${bufferOf(bytes).toString('hex')}`
  }
}

/**
 * Whole parts are compared, so "a..b" passes while "a/../b" does not.
 */
function isSafeName(name: string): boolean {
  const isRelative = name !== '' && !/^(?:\/|[a-z]:)/i.test(name)
  const hasForeignMark = name.includes('\\') || name.includes('\0')
  return isRelative && !hasForeignMark && !name.split('/').some((part) => part === '.' || part === '..')
}

/** Finds the packed bytes behind their own header, which has to tell the same story as the directory. */
function locate(archive: Buffer, entry: Entry, directoryAt: number) {
  const start = entry.localHeaderAt
  const isHeader = start + LOCAL_HEADER_BYTES <= directoryAt && archive.readUInt32LE(start) === LOCAL_HEADER
  if (!isHeader) refuse('unsafe_archive')
  const isEncrypted = (archive.readUInt16LE(start + 6) & IS_ENCRYPTED) !== 0
  if (isEncrypted || archive.readUInt16LE(start + 8) !== entry.method) refuse('unsafe_archive')
  const nameEnd = start + LOCAL_HEADER_BYTES + archive.readUInt16LE(start + 26)
  // The extra field's length comes from the local header, since it may differ from the
  // directory's.
  const dataAt = nameEnd + archive.readUInt16LE(start + 28)
  const end = dataAt + entry.packedBytes
  const name = readName(archive.subarray(start + LOCAL_HEADER_BYTES, nameEnd))
  // The bytes have to end before the directory starts.
  if (end > directoryAt || name !== entry.name) refuse('unsafe_archive')
  return { start, dataAt, end }
}

function unpack(packed: Buffer, entry: Entry, limits: DocumentLimits): Uint8Array {
  // A stored file is a view into the archive's memory, so changing one changes the other.
  const file = entry.method === STORED ? packed : inflate(packed, entry, limits)
  if (file.length !== entry.unpackedBytes || crc32(file) !== entry.crc) refuse('unsafe_archive')
  return file
}

function inflate(packed: Buffer, { unpackedBytes }: Entry, { maxEntryBytes }: DocumentLimits): Uint8Array {
  try {
    // Unpacking stops as soon as it passes the announced size: 99 bytes announced as 10 fail here.
    // Node demands a limit of at least 1, so an entry announced as empty may yield one byte, which
    // the length check in `unpack` then refuses.
    return inflateRawSync(packed, { maxOutputLength: Math.max(1, Math.min(unpackedBytes, maxEntryBytes)) })
  } catch {
    return refuse('unsafe_archive')
  }
}
