import { open, mkdir, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { systemEnv } from '../env.ts'

/**
 * Writes a file that must be whole after any crash: under a temporary name, flushed, renamed over the
 * target, and then the folder flushed, since a rename is durable only with its folder. Only the owner may read it.
 */
export async function writeDurableFile(path: string, content: string | Uint8Array): Promise<void> {
  await mkdir(dirname(path), { recursive: true, mode: 0o700 })
  const temporary = temporaryNameFor(path)
  try {
    const file = await open(temporary, 'wx', 0o600)
    try {
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(temporary, path)
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
  await flushFolder(dirname(path))
}

/** Windows cannot open a folder; there the rename itself is written through. */
export async function flushFolder(path: string): Promise<void> {
  if (process.platform === 'win32') return
  const folder = await open(path, 'r')
  try {
    await folder.sync()
  } finally {
    await folder.close()
  }
}

const temporaryNameFor = (path: string) => `${path}.${systemEnv.uuid()}.tmp`
