/*
 * Feeds `readReferenceArchive` with archives from `archiveOf`, some whole and some with single
 * bytes, names or sizes changed. Good ones have to give back their files; the others have to fail
 * with `unsafe_archive` when their parts contradict each other or can't be read, and with
 * `document_too_large` when a limit is passed.
 */
import { expect, test } from 'vitest'
import { archiveOf, type MadeEntry } from './archive-of.ts'
import { readReferenceArchive } from './archive.ts'
import { REFERENCE_LIMITS } from './limits.ts'

const read = (archive: Uint8Array) => readReferenceArchive(archive, REFERENCE_LIMITS)
const entry = (name: string, more: Partial<MadeEntry> = {}): MadeEntry => ({
  name,
  content: 'Tide.',
  ...more,
})

test('a plain archive is read, with stored and packed entries, a folder and a comment', () => {
  const archive = archiveOf(
    [
      entry('OEBPS/', { content: '' }),
      entry('a//海.txt'),
      entry('b', { method: 0 }),
      entry('c', { content: '' }),
    ],
    'PK\u0005\u0006 is not the end',
  )
  // The folder is missing from the result, while the empty file stays and the doubled slash in a
  // name is kept as it is.
  const texts = [...read(archive)].map(([name, bytes]) => [name, Buffer.from(bytes).toString()])
  expect(texts).toEqual([
    ['a//海.txt', 'Tide.'],
    ['b', 'Tide.'],
    ['c', ''],
  ])
  expect(read(archiveOf([]))).toEqual(new Map())
})

test('an archive is read although an old program has named a file in the way of its country', () => {
  const archive = archiveOf([entry('??'), entry('b')])
  // No character in UTF-8 begins with 0x8a, so the reader falls back to the bytes in hex.
  const foreign = Buffer.from([0x8a, 0x43])
  // The name stands in the entry's own header and in the directory. Both are changed, or the two
  // would disagree and the archive would be refused.
  for (const at of [archive.indexOf('??'), archive.lastIndexOf('??')]) foreign.copy(archive, at)
  expect([...read(archive).keys()]).toEqual(['?8a43', 'b'])
})

/** Changes one number of the end record, counted from the record's beginning. */
function withEnd(at: number, value: number): Buffer {
  const archive = archiveOf([entry('a')])
  // Without a comment the end record is exactly the last 22 bytes.
  archive.writeUInt16LE(value, archive.length - 22 + at)
  return archive
}

/**
 * Overwrites one byte of the first header with this signature, counted from where the signature
 * begins.
 */
function withByte(signature: number, at: number, value: number): Buffer {
  const archive = archiveOf([entry('a')])
  const mark = Buffer.alloc(4)
  mark.writeUInt32LE(signature)
  archive.writeUInt8(value, archive.indexOf(mark) + at)
  return archive
}

const LOCAL = 0x04034b50
const CENTRAL = 0x02014b50

// The local header takes 30 bytes, so offset 30 is the one-letter name: 0x62 makes it "b" while
// the directory still says "a". Offset 33 falls into the packed text.
test.each<[string, Uint8Array]>([
  ['a byte behind the end', Buffer.concat([archiveOf([entry('a')]), Buffer.from('x')])],
  ['a byte in front', Buffer.concat([Buffer.from('x'), archiveOf([entry('a')])])],
  ['half of it', archiveOf([entry('a')]).subarray(0, 40)],
  ['a second disk', withEnd(4, 1)],
  ['the 64-bit format', withEnd(10, 0xffff)],
  ['one entry too many', withEnd(10, 2)],
  ['an encrypted entry', withByte(CENTRAL, 8, 1)],
  ['an entry encrypted in its own header', withByte(LOCAL, 6, 1)],
  ['another packing', archiveOf([entry('a', { method: 12 })])],
  ['another packing in its own header', withByte(LOCAL, 8, 0)],
  ['another name in its own header', withByte(LOCAL, 30, 0x62)],
  ['a damaged text', withByte(LOCAL, 33, 0)],
  ['more text than announced', archiveOf([entry('a', { content: 'x'.repeat(99), unpackedBytes: 10 })])],
  ['less text than announced', archiveOf([entry('a', { unpackedBytes: 6 })])],
  ['a repeated name', archiveOf([entry('a'), entry('a')])],
])('%s is refused', (_name, archive) => {
  expect(() => read(archive)).toThrow('unsafe_archive')
})

test.each(['../x', 'a/./b', '/x', 'C:x', 'a\\b', 'a\0', ''])('the name %j is refused', (name) => {
  expect(() => read(archiveOf([entry(name)]))).toThrow('unsafe_archive')
})

test('an entry that stands inside another one is refused', () => {
  // These 36 bytes are a complete entry: 30 of header, 1 of name and 5 of text.
  const inner = archiveOf([entry('b', { method: 0 })]).subarray(0, 36)
  const outer = entry('a', { method: 0, content: inner })
  // The outer entry alone is fine, which shows that the overlap causes the refusal below. Its text
  // begins at 31, where the inner header then stands.
  expect(read(archiveOf([outer])).size).toBe(1)
  const archive = archiveOf([outer, entry('b', { method: 0, inside: 31 })])
  expect(() => read(archive)).toThrow('unsafe_archive')
})

const MIB = 1024 * 1024
// The sizes are merely announced, as each entry holds five bytes. Unpacking one would end in
// `unsafe_archive`, so the other error proves that the limits come first. The last case adds up to
// 65 MiB.
test.each([
  ['entries', Array.from({ length: 10_001 }, (_, at) => entry(String(at)))],
  ['bytes in an entry', [entry('a', { unpackedBytes: 16 * MIB + 1 })]],
  ['bytes in all', Array.from({ length: 5 }, (_, at) => entry(String(at), { unpackedBytes: 13 * MIB }))],
])('too many %s are refused before anything is unpacked', (_name, entries) => {
  expect(() => read(archiveOf(entries))).toThrow('document_too_large')
})
