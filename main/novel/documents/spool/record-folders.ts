import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync } from 'node:fs'
import { rm, rmdir, unlink } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isMissing, systemEnv, warnErrorMetadata, warnMetadata } from '../../../runtime/index.ts'
import { type ChapterSpoolRecord, decodeRecord } from './record.ts'

const RECORD_EXT = '.update'
const REMOVAL_DELAY_MS = 1000
export const SAFE_ID = /^[A-Za-z0-9][A-Za-z0-9_-]{0,127}$/

/** Where a record stands: each novel has a folder of its own. */
export interface RecordPlace {
  projectId: string
  clientUpdateId: string
}

/** Records that cannot be read, and good ones whose chapter is gone: kept for whoever looks for them. */
export type AsideFolder = 'corrupt' | 'deleted'

/** The files of the spool: one for each staged update, below the folder of its novel. */
export class RecordFolders {
  readonly #projectsRoot: string
  /** Files that the journal has made superfluous. */
  readonly #spent = new Set<string>()
  #removal: Promise<void> = Promise.resolve()
  #removalTimer: NodeJS.Timeout | undefined

  constructor(accountDataRoot: string) {
    this.#projectsRoot = join(accountDataRoot, 'projects')
  }

  projects(): string[] {
    return list(this.#projectsRoot).filter((name) => SAFE_ID.test(name))
  }

  /** The ids of a novel's records. */
  recordsOf(projectId: string): string[] {
    return list(this.#folderOf(projectId))
      .filter((name) => name.endsWith(RECORD_EXT))
      .map((name) => name.slice(0, -RECORD_EXT.length))
      .filter((id) => SAFE_ID.test(id))
  }

  /** Whether records of the novel were ever lost. */
  hasDamaged(projectId: string): boolean {
    return list(join(this.#folderOf(projectId), 'corrupt' satisfies AsideFolder)).length > 0
  }

  /** Refuses names that would lead elsewhere. */
  pathOf({ projectId, clientUpdateId }: RecordPlace, folder: AsideFolder | '' = ''): string {
    assertSafeId(clientUpdateId)
    return join(this.#folderOf(projectId), folder, `${clientUpdateId}${RECORD_EXT}`)
  }

  /** A damaged record is set aside as soon as anyone meets it. */
  read(place: RecordPlace): ChapterSpoolRecord | 'missing' | 'damaged' {
    let bytes: Buffer
    try {
      bytes = readFileSync(this.pathOf(place))
    } catch (error) {
      if (isMissing(error)) return 'missing'
      throw error
    }
    const { clientUpdateId } = place
    const decoded = decodeRecord(bytes, clientUpdateId)
    if ('update' in decoded) return decoded.update
    warnMetadata('[chapter-durability] a damaged record was set aside', {
      ids: { clientUpdateId, reason: decoded.reason },
    })
    this.setAside(place, 'corrupt')
    return 'damaged'
  }

  /** Never replaces a record that was set aside before. */
  setAside(place: RecordPlace, folder: AsideFolder): void {
    let target = this.pathOf(place, folder)
    if (existsSync(target)) target = `${target}.${systemEnv.uuid()}`
    try {
      mkdirSync(dirname(target), { recursive: true, mode: 0o700 })
      renameSync(this.pathOf(place), target)
    } catch (error) {
      warnErrorMetadata('[chapter-durability] a record could not be set aside', error, {
        ids: { clientUpdateId: place.clientUpdateId },
      })
    }
  }

  /**
   * Takes the file away a little later: done at once, it would slow the flush of the next key. A file that a
   * crash leaves behind is committed once more and found in the journal.
   */
  spend(place: RecordPlace): void {
    this.#spent.add(this.pathOf(place))
    this.#removalTimer ??= setTimeout(() => void this.removeSpent(), REMOVAL_DELAY_MS).unref()
  }

  async removeProject(projectId: string): Promise<void> {
    const recovery = dirname(this.#folderOf(projectId))
    await rm(recovery, { recursive: true, force: true })
    // Covers may lie beside it that another novel shows.
    await rmdir(dirname(recovery)).catch(() => {})
  }

  removeSpent(): Promise<void> {
    clearTimeout(this.#removalTimer)
    this.#removalTimer = undefined
    const paths = [...this.#spent]
    this.#spent.clear()
    this.#removal = this.#removal.then(async () => {
      await Promise.allSettled(paths.map((path) => unlink(path)))
    })
    return this.#removal
  }

  #folderOf(projectId: string): string {
    assertSafeId(projectId)
    return join(this.#projectsRoot, projectId, 'recovery', 'yjs')
  }
}

function assertSafeId(id: string): void {
  if (!SAFE_ID.test(id)) {
    throw new Error('Resolved recovery-spool path escapes the Larkspindle data directory.')
  }
}

/** Nothing of a folder that can't be read either: what waits there is found at a later start. */
function list(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch (error) {
    if (!isMissing(error))
      warnErrorMetadata('[chapter-durability] a folder with saved updates could not be read', error)
    return []
  }
}
