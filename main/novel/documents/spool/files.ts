import { closeSync, fsync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeSync } from 'node:fs'
import { dirname } from 'node:path'
import { promisify } from 'node:util'
import { isMissing, systemEnv } from '../../../runtime/index.ts'

/**
 * Writes one record so that it is whole after any crash. An author waits for this at every key, so all that
 * takes microseconds is done at once, instead of being handed to another thread and back.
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

const flushElsewhere = promisify(fsync)
const FAST_FLUSH_MS = 5
let lastFlushMs = 0

/** On a fast disk the way to another thread takes as long as the flush; a slow one must not hold everything up. */
async function flush(file: number): Promise<void> {
  const started = systemEnv.monotonic()
  if (lastFlushMs < FAST_FLUSH_MS) fsyncSync(file)
  else await flushElsewhere(file)
  lastFlushMs = systemEnv.monotonic() - started
}

async function flushFolder(path: string): Promise<void> {
  // Windows cannot open a folder; there the rename itself is written through.
  if (process.platform === 'win32') return
  const folder = openSync(path, 'r')
  try {
    await flush(folder)
  } finally {
    closeSync(folder)
  }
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
