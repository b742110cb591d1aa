/*
 * Tries readReferenceFile on real files in a temporary folder. Both tests write to the same path,
 * so each one sets its contents before it reads.
 */
import { execFileSync } from 'node:child_process'
import { appendFileSync, mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { REFERENCE_MAX_FILE_BYTES } from '../../../../shared/research/books.ts'
import { readReferenceFile } from './read-file.ts'

const folder = mkdtempSync(join(tmpdir(), 'books-'))
afterAll(() => rmSync(folder, { recursive: true }))
const path = join(folder, 'book.txt')
const { signal } = new AbortController()

test('a book is read up to the last byte that may be, and not one more, even when it grows meanwhile', async () => {
  writeFileSync(path, 'Ebb.')
  expect((await readReferenceFile(path, signal)).toString()).toBe('Ebb.')
  // Makes the file longer, with zero bytes behind the four letters, so it has exactly the size
  // that is still allowed.
  truncateSync(path, REFERENCE_MAX_FILE_BYTES)
  const whole = await readReferenceFile(path, signal)
  expect([whole.length, whole.subarray(0, 4).toString()]).toEqual([REFERENCE_MAX_FILE_BYTES, 'Ebb.'])
  // Asked before each piece, when the size is known already.
  const growing = {
    // Each check adds a byte. The file passes the look at its size, and the count of the bytes
    // that were read finds the one too many.
    get aborted() {
      appendFileSync(path, 'x')
      return false
    },
  } as AbortSignal
  await expect(readReferenceFile(path, growing)).rejects.toThrow('document_too_large')
  // The file has stayed too long, so now its size alone is enough to refuse it.
  await expect(readReferenceFile(path, signal)).rejects.toThrow('document_too_large')
})

test('what is no file ends at once, and so does what nobody wants any more', async () => {
  const pipe = join(folder, 'pipe')
  execFileSync('mkfifo', [pipe])
  for (const other of [folder, pipe])
    await expect(readReferenceFile(other, signal)).rejects.toThrow('invalid_document')
  writeFileSync(path, 'Ebb.')
  await expect(readReferenceFile(path, AbortSignal.abort())).rejects.toThrow('cancelled')
})
