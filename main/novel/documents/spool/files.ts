import { closeSync, fsync, mkdirSync, openSync, renameSync, rmSync, writeSync } from 'node:fs'
import { dirname } from 'node:path'
import { promisify } from 'node:util'
import { flushFolder, systemEnv } from '../../../runtime/index.ts'

const flush = promisify(fsync)

/**
 * Writes one record so that it is whole after any crash. This is what an author waits for at every key, and
 * only the two flushes take time; so the rest, a few microseconds each, is done at once instead of being
 * handed to another thread and back.
 */
export async function writeRecordFile(path: string, bytes: Uint8Array): Promise<void> {
  const temporary = `${path}.${systemEnv.uuid()}.tmp`
  try {
    const file = await openNew(temporary)
    try {
      for (let written = 0; written < bytes.length;) written += writeSync(file, bytes, written)
      await flush(file)
    } finally {
      closeSync(file)
    }
    renameSync(temporary, path)
  } catch (error) {
    rmSync(temporary, { force: true })
    throw error
  }
  await flushFolder(dirname(path))
}

async function openNew(path: string): Promise<number> {
  try {
    return openSync(path, 'wx', 0o600)
  } catch (error) {
    if (!isMissing(error)) throw error
    await createFolder(dirname(path))
    return openSync(path, 'wx', 0o600)
  }
}

/** A new folder is durable only when the one that names it has been flushed, and so on upwards. */
async function createFolder(path: string): Promise<void> {
  const first = mkdirSync(path, { recursive: true, mode: 0o700 })
  if (first === undefined) return
  for (let folder = path; folder.length >= first.length; folder = dirname(folder)) {
    await flushFolder(dirname(folder))
  }
}

export const isMissing = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && error.code === 'ENOENT'
