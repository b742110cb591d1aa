import { closeSync, openSync, readSync } from 'node:fs'
import { isMissing } from '../files/missing.ts'

const HEADER_BYTES = 32
const FRAME_HEADER_BYTES = 24
const MAGIC = 0x377f0682

/**
 * Whether commits in a write-ahead log can no longer be read. SQLite ends its reading without a word at the first
 * frame whose checksum is wrong, and writes over the rest. A last commit that a power cut tore is no damage:
 * nobody was told that it had been kept.
 */
export function hasLostCommits(path: string): boolean {
  let file: number
  try {
    file = openSync(path, 'r')
  } catch (error) {
    if (isMissing(error)) return false
    throw error
  }
  try {
    return isLossy(file)
  } finally {
    closeSync(file)
  }
}

function isLossy(file: number): boolean {
  const header = Buffer.alloc(HEADER_BYTES)
  if (readSync(file, header, 0, HEADER_BYTES, 0) < HEADER_BYTES) return false
  const isBigEndian = header.readUInt32BE(0) === MAGIC + 1
  let sum = checksum(header.subarray(0, 24), isBigEndian, [0, 0])
  const isHeaderWrong = !endsWith(header, sum)
  let isReadable = !isHeaderWrong
  const pageBytes = isReadable ? header.readUInt32BE(8) : guessPageBytes(header)
  const frame = Buffer.alloc(FRAME_HEADER_BYTES + pageBytes)
  let salts = header.subarray(16, 24)
  let lost = 0
  for (
    let at = HEADER_BYTES;
    readSync(file, frame, 0, frame.length, at) === frame.length;
    at += frame.length
  ) {
    const isCommit = frame.readUInt32BE(4) > 0
    if (isHeaderWrong && at === HEADER_BYTES) salts = Buffer.from(frame.subarray(8, 16))
    // What an earlier round has left is in the database already.
    const isOfThisRound = frame.subarray(8, 16).equals(salts)
    if (isReadable) {
      sum = checksum(frame.subarray(0, 8), isBigEndian, sum)
      sum = checksum(frame.subarray(FRAME_HEADER_BYTES), isBigEndian, sum)
      isReadable = isOfThisRound && endsWith(frame.subarray(0, FRAME_HEADER_BYTES), sum)
    }
    if (!isReadable && isOfThisRound && isCommit) lost += 1
  }
  // The header is flushed before the first commit, so no power cut explains that one.
  return lost > (isHeaderWrong ? 0 : 1)
}

type Sum = readonly [number, number]

function checksum(bytes: Buffer, isBigEndian: boolean, [first, second]: Sum): Sum {
  for (let at = 0; at < bytes.length; at += 8) {
    first = (first + second + (isBigEndian ? bytes.readInt32BE(at) : bytes.readInt32LE(at))) | 0
    second = (second + first + (isBigEndian ? bytes.readInt32BE(at + 4) : bytes.readInt32LE(at + 4))) | 0
  }
  return [first, second]
}

const endsWith = (bytes: Buffer, [first, second]: Sum) =>
  bytes.readInt32BE(bytes.length - 8) === first && bytes.readInt32BE(bytes.length - 4) === second

/** The size may be what is damaged; then it is the usual one. */
function guessPageBytes(header: Buffer): number {
  const written = header.readUInt32BE(8)
  return written >= 512 && written <= 65_536 && Number.isInteger(Math.log2(written)) ? written : 4096
}
