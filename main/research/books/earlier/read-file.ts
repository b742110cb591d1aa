import { constants } from 'node:fs'
import { open } from 'node:fs/promises'
import { REFERENCE_LIMITS, ReferenceImportError } from '../../../novel/manuscripts/index.ts'

const CHUNK_BYTES = 64 * 1024

/** A book from the disk, whose file may still grow while it is read. */
export async function readReferenceFile(path: string, signal: AbortSignal): Promise<Buffer> {
  const { maxInputBytes } = REFERENCE_LIMITS
  // Whoever opens a pipe without this waits until somebody writes.
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0))
  try {
    const known = await file.stat()
    if (!known.isFile()) throw new ReferenceImportError('invalid_document')
    if (known.size > maxInputBytes) throw new ReferenceImportError('document_too_large')
    const chunks: Buffer[] = []
    let length = 0
    for (;;) {
      if (signal.aborted) throw new ReferenceImportError('cancelled')
      const chunk = Buffer.allocUnsafe(Math.min(CHUNK_BYTES, maxInputBytes + 1 - length))
      const { bytesRead } = await file.read(chunk)
      if (bytesRead === 0) return Buffer.concat(chunks)
      length += bytesRead
      if (length > maxInputBytes) throw new ReferenceImportError('document_too_large')
      chunks.push(chunk.subarray(0, bytesRead))
    }
  } finally {
    await file.close()
  }
}
