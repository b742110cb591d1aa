/*
 * Keeps diagnostic captures as JSON files in one folder below the logs path. Saving and pruning go
 * through one queue, so within an instance neither deletes or counts files while the other is at
 * work; listing and reading don't wait for it. Each save ends with a prune, and that alone
 * enforces the number of captures, while a listing itself leaves out what is too old or too long.
 * Reading and exporting start from that listing, so what it doesn't show can't be had by its id
 * either.
 */
import { lstat, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord, parsedJson } from '../../../shared/json.ts'
import {
  type Env,
  isMissing,
  listFolder,
  type LocalDataPaths,
  systemEnv,
  writeDurableFile,
} from '../../runtime/index.ts'
import { DIAGNOSTIC_LIMITS } from './limits.ts'
import type { DiagnosticArtifact } from './recorder.ts'

const FOLDER = 'harness-diagnostics'
/** A file of a capture, or what a crash has left of one. */
const OWN_FILE = /^(capture-[\w-]{1,160})\.json(\..+\.tmp)?$/
/**
 * Neither a dot nor a slash matches, so an id can't name a path outside of the folder.
 */
const CAPTURE_ID = /^capture-[\w-]{1,160}$/

interface CaptureFile {
  id: string
  modifiedAt: number
  bytes: number
}

/** The latest captures of an account, each in a file of its own. */
export class DiagnosticArchive {
  readonly #folder: string
  readonly #env: Env
  /**
   * The end of the queue. It never rejects, since failures are caught before it is stored.
   */
  #latest: Promise<unknown> = Promise.resolve()

  constructor({ logsPath }: Pick<LocalDataPaths, 'logsPath'>, env: Env = systemEnv) {
    this.#folder = join(logsPath, FOLDER)
    this.#env = env
  }

  /** Takes the place of an earlier file of that id. */
  save(id: string, artifact: DiagnosticArtifact): Promise<void> {
    return this.#inOrder(async () => {
      const text = JSON.stringify(artifact)
      // Counted in bytes, not characters, and before the write, so a capture that is too long
      // leaves the earlier file of its id in place.
      if (Buffer.byteLength(text) > DIAGNOSTIC_LIMITS.maxBytes) throw new Error('The capture is too long.')
      await writeDurableFile(this.#pathOf(id), text)
      await this.#prune()
    })
  }

  prune(): Promise<void> {
    return this.#inOrder(() => this.#prune())
  }

  /** Those that can be read, the latest first. */
  async list(): Promise<CaptureFile[]> {
    const files = await this.#files()
    return files
      .filter((file) => file.isWhole && file.bytes <= DIAGNOSTIC_LIMITS.maxBytes && !this.#isOld(file))
      .map(({ id, modifiedAt, bytes }) => ({ id, modifiedAt, bytes }))
  }

  async read(id: string): Promise<DiagnosticArtifact> {
    const isThere = (await this.list()).some((known) => known.id === id)
    const artifact = isThere ? parsedJson(await readFile(this.#pathOf(id), 'utf8')) : undefined
    const isWhole =
      isRecord(artifact) &&
      artifact.version === 1 &&
      [artifact.requests, artifact.events].every((list) => Array.isArray(list))
    if (!isWhole) throw new Error('Diagnostic capture unavailable or invalid.')
    return artifact as unknown as DiagnosticArtifact
  }

  /** Never writes over a file. */
  async exportTo(id: string, destination: string): Promise<void> {
    const text = JSON.stringify(await this.read(id), null, 2)
    await writeFile(destination, `${text}\n`, { flag: 'wx', mode: 0o600 }).catch((error: unknown) => {
      const exists = error instanceof Error && 'code' in error && error.code === 'EEXIST'
      throw new Error(
        exists ? 'Diagnostic export destination already exists.' : 'Diagnostic export failed.',
        { cause: error },
      )
    })
  }

  #pathOf(id: string): string {
    if (!CAPTURE_ID.test(id)) throw new Error('Invalid diagnostic capture identity.')
    return join(this.#folder, `${id}.json`)
  }

  #isOld = ({ modifiedAt }: CaptureFile): boolean =>
    modifiedAt < this.#env.now() - DIAGNOSTIC_LIMITS.retentionMs

  async #prune(): Promise<void> {
    let kept = 0
    for (const file of await this.#files()) {
      // Files come newest first, so the count lets the first `maxCaptures` whole ones stay: with a
      // limit of 20, the 21st goes. A temporary file isn't counted and goes only by age, as its
      // write may still be under way.
      const isKept = !this.#isOld(file) && (!file.isWhole || ++kept <= DIAGNOSTIC_LIMITS.maxCaptures)
      if (!isKept) await rm(file.path, { force: true })
    }
  }

  async #files(): Promise<(CaptureFile & { path: string; isWhole: boolean })[]> {
    const files = []
    for (const name of await listFolder(this.#folder)) {
      // `capture-1.json.x.tmp` gives the id `capture-1` and the ending `.x.tmp`; a whole file has
      // no ending. Other names are skipped, and so never deleted.
      const [, id, temporary] = OWN_FILE.exec(name) ?? []
      if (!id) continue
      const path = join(this.#folder, name)
      try {
        // `lstat` describes a link itself and not its target, so a link fails `isFile` and is left
        // out.
        const entry = await lstat(path)
        const { mtimeMs: modifiedAt, size: bytes } = entry
        if (entry.isFile()) files.push({ id, modifiedAt, bytes, path, isWhole: !temporary })
      } catch (error) {
        // The program has deleted it meanwhile.
        if (!isMissing(error)) throw error
      }
    }
    return files.sort((one, other) => other.modifiedAt - one.modifiedAt || other.id.localeCompare(one.id))
  }

  /** One after another, whatever comes of the one before. */
  #inOrder<T>(task: () => Promise<T>): Promise<T> {
    // The task stands for both outcomes, so a failed one before it doesn't keep it from running.
    // The caller gets its own error through `next`.
    const next = this.#latest.then(task, task)
    this.#latest = next.catch(() => {})
    return next
  }
}
