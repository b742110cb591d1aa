import {
  closeSync,
  fsyncSync,
  lstatSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'

type EntryKind = 'symlink' | 'directory' | 'file' | 'other' | 'absent'

/** All that a reset does to the disk, one step at a time, so that a test can end it between any two of them. */
export interface ResetFiles {
  makeFolder(path: string): void
  /** Resolves the text only once it is on the disk. */
  writeFlushed(path: string, text: string): void
  rename(from: string, to: string): void
  /** Makes renames in the folder last. Where the system has no such thing, nothing happens. */
  flushFolder(path: string): void
  /** Undefined when there is no such file. */
  readText(path: string): string | undefined
  /** Succeeds as well when there is nothing to remove. */
  remove(path: string): void
  /** Of the entry itself, wherever a link may lead. */
  kindOf(path: string): EntryKind
  /** Undefined when it cannot be told. */
  volumeOf(path: string): string | undefined
  /** Nothing else runs meanwhile. */
  sleep(ms: number): void
}

const MISSING = new Set(['ENOENT', 'ENOTDIR'])
const isNotThere = (error: unknown) =>
  error instanceof Error && 'code' in error && MISSING.has(String(error.code))

export const resetFiles: ResetFiles = {
  makeFolder: (path) => void mkdirSync(path, { recursive: true, mode: 0o700 }),
  writeFlushed(path, text) {
    const file = openSync(path, 'w', 0o600)
    try {
      writeFileSync(file, text)
      fsyncSync(file)
    } finally {
      closeSync(file)
    }
  },
  rename: renameSync,
  flushFolder(path) {
    try {
      const folder = openSync(path, 'r')
      try {
        fsyncSync(folder)
      } finally {
        closeSync(folder)
      }
    } catch {
      // Windows opens no folder and writes a rename through by itself.
    }
  },
  readText(path) {
    try {
      return readFileSync(path, 'utf8')
    } catch (error) {
      if (isNotThere(error)) return undefined
      throw error
    }
  },
  remove: (path) => rmSync(path, { force: true }),
  kindOf(path) {
    try {
      const entry = lstatSync(path)
      if (entry.isSymbolicLink()) return 'symlink'
      if (entry.isDirectory()) return 'directory'
      return entry.isFile() ? 'file' : 'other'
    } catch (error) {
      if (isNotThere(error)) return 'absent'
      throw error
    }
  },
  volumeOf(path) {
    try {
      return String(statSync(path).dev)
    } catch {
      return undefined
    }
  },
  sleep: (ms) => void Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms),
}
