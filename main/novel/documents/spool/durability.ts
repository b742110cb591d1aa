import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync } from 'node:fs'
import { unlink } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import * as Y from 'yjs'
import type { ChapterCommitAck } from '../../../../shared/document/index.ts'
import { systemEnv, warnErrorMetadata, warnMetadata } from '../../../runtime/index.ts'
import { isApplicable } from '../body/states.ts'
import { permanentRefusalOf } from '../live/commit.ts'
import { EarlierUpdateMissingError } from '../live/contract.ts'
import { isMissing, writeRecordFile } from './files.ts'
import { decodeRecord, encodeRecord, type SpooledUpdate } from './record.ts'

const RECORD_EXT = '.update'
/** Records that cannot be read, and good ones whose chapter is gone: kept for whoever looks for them. */
const CORRUPT_DIR = 'corrupt'
const DELETED_DIR = 'deleted'
export const SAFE_ID = /^[A-Za-z0-9][A-Za-z0-9_-]{0,127}$/
/** How long a replay may hold everything else up, in milliseconds. */
const REPLAY_SLICE_MS = 12
const REPLAY_BATCH = 50
const REMOVAL_DELAY_MS = 1000
const REMEMBERED_ANSWERS = 1000

export interface StagedCommit extends SpooledUpdate {
  editingSessionId?: string
  needsBase: boolean
}

export interface ChapterDurabilityDeps {
  accountDataRoot: string
  /** None for a chapter that is unknown. */
  resolveProjectId: (chapterId: string) => string | undefined
  commit: (update: StagedCommit) => Promise<ChapterCommitAck>
  /** The same for several updates of one chapter: all or none. */
  commitAtOnce: (chapterId: string, updates: readonly SpooledUpdate[]) => Promise<ChapterCommitAck[]>
  /** The answer to an update that is in the journal already. */
  readCommittedAck: (chapterId: string, clientUpdateId: string) => ChapterCommitAck | undefined
}

export interface SpoolFilter {
  projectId?: string
  chapterId?: string
}

export interface ReplayResult {
  replayed: number
  /** Damaged ones, which are set aside. */
  corrupt: number
  /** Those that could not be committed now and wait on. */
  failed: number
  /** The chapters whose updates were committed. */
  chapters: string[]
}

/** Edits cannot be made durable; the editor stops saving and says so. */
export class ChapterSpoolUnwritableError extends Error {
  override name = 'ChapterSpoolUnwritableError'
  readonly code = 'CHAPTER_RECOVERY_REQUIRED'
  constructor(options?: ErrorOptions) {
    super('Chapter edits could not be made durable; recovery is required.', options)
  }
}

interface StagedUpdate {
  projectId: string
  clientUpdateId: string
}

/**
 * Makes an editor's update durable before it is committed: a file for each, deleted when the journal has
 * taken the update over. Whatever a crash leaves here is committed at the next opportunity, and nothing is
 * ever thrown away.
 */
export class ChapterDurability {
  readonly #deps: ChapterDurabilityDeps
  /** Spares the usual commit, which follows at once, the way to the disk. */
  readonly #staged = new Map<string, SpooledUpdate>()
  /**
   * The latest answers, oldest first. An editor may ask again when the cloud has the update and the journal has
   * forgotten it.
   */
  readonly #answers = new Map<string, ChapterCommitAck>()
  /** Files that the journal has made superfluous. */
  readonly #spent = new Set<string>()
  #removal: Promise<void> = Promise.resolve()
  #removalTimer: NodeJS.Timeout | undefined

  constructor(deps: ChapterDurabilityDeps) {
    this.#deps = deps
  }

  /** Resolves when the update has reached the disk. */
  async stageUpdate({
    projectId,
    ...update
  }: SpooledUpdate & { projectId: string }): Promise<{ clientUpdateId: string }> {
    const { clientUpdateId } = update
    const path = this.#recordPath({ projectId, clientUpdateId })
    if (!isApplicable(update.updateBytes)) throw new Error('The bytes are no update of a chapter.')
    const owner = this.#staged.get(clientUpdateId)?.chapterId ?? update.chapterId
    if (owner !== update.chapterId) throw new Error('The update belongs to another chapter.')
    try {
      await writeRecordFile(path, encodeRecord(update))
    } catch (error) {
      throw new ChapterSpoolUnwritableError({ cause: error })
    }
    this.#staged.set(clientUpdateId, update)
    return { clientUpdateId }
  }

  /** Hands a staged update to the journal. Doing so again gives the same answer. */
  async commitStagedUpdate({
    chapterId,
    editingSessionId,
    ...staged
  }: StagedUpdate & { chapterId: string; editingSessionId?: string }): Promise<ChapterCommitAck> {
    const { clientUpdateId } = staged
    const update = this.#staged.get(clientUpdateId) ?? this.#readRecord(staged)
    if (typeof update === 'string' || update.chapterId !== chapterId) {
      return this.#readCommitted(chapterId, clientUpdateId)
    }
    try {
      const ack = await this.#deps.commit({ ...update, editingSessionId, needsBase: true })
      this.#finish(staged, chapterId, ack)
      return ack
    } catch (error) {
      if (!(error instanceof EarlierUpdateMissingError)) throw error
    }
    // Its predecessor could not be committed in its time, but it was staged before and is still here.
    await this.replayPendingUpdates({ chapterId })
    return this.#readCommitted(chapterId, clientUpdateId)
  }

  #readCommitted(chapterId: string, clientUpdateId: string): ChapterCommitAck {
    const ack =
      this.#deps.readCommittedAck(chapterId, clientUpdateId) ??
      this.#answers.get(`${chapterId}/${clientUpdateId}`)
    if (!ack) throw new ChapterSpoolUnwritableError()
    return ack
  }

  /** A damaged record is set aside as soon as anyone meets it. */
  #readRecord(staged: StagedUpdate): SpooledUpdate | 'missing' | 'damaged' {
    let bytes: Buffer
    try {
      bytes = readFileSync(this.#recordPath(staged))
    } catch (error) {
      if (isMissing(error)) return 'missing'
      throw error
    }
    const decoded = decodeRecord(bytes, staged.clientUpdateId)
    if ('update' in decoded) return decoded.update
    warnMetadata('[chapter-durability] a damaged record was set aside', {
      ids: { clientUpdateId: staged.clientUpdateId, reason: decoded.reason },
    })
    this.#setAside(staged, CORRUPT_DIR)
    return 'damaged'
  }

  /** Commits whatever is still here, of one novel or chapter or of all. */
  async replayPendingUpdates(filter: SpoolFilter = {}): Promise<ReplayResult> {
    await this.#removeSpent()
    const result: ReplayResult = { replayed: 0, corrupt: 0, failed: 0, chapters: [] }
    const pause = pauseEvery(REPLAY_SLICE_MS)
    for (const projectId of this.#projectsOf(filter)) {
      const updates: SpooledUpdate[] = []
      for (const clientUpdateId of this.#recordsOf(projectId)) {
        const update = this.#tryReadRecord({ projectId, clientUpdateId })
        if (update === 'damaged') result.corrupt += 1
        else if (update !== 'missing' && isWanted(update, filter)) updates.push(update)
        await pause()
      }
      for (const batch of inBatches(inWritingOrder(updates))) {
        await this.#replay(projectId, batch, result)
        await pause()
      }
    }
    await this.#removeSpent()
    return result
  }

  async countPendingRecords(filter: SpoolFilter = {}): Promise<number> {
    await this.#removeSpent()
    return this.#projectsOf(filter).reduce((count, projectId) => count + this.#recordsOf(projectId).length, 0)
  }

  async #replay(projectId: string, updates: readonly SpooledUpdate[], result: ReplayResult): Promise<void> {
    const [first, another] = updates
    if (!first) return
    let acks: ChapterCommitAck[]
    try {
      acks = await this.#deps.commitAtOnce(first.chapterId, updates)
    } catch (error) {
      // One that is refused must not hold up the others.
      if (another) for (const update of updates) await this.#replay(projectId, [update], result)
      else this.#keepRefused(projectId, first, error, result)
      return
    }
    for (const [index, { clientUpdateId }] of updates.entries()) {
      this.#finish({ projectId, clientUpdateId }, first.chapterId, acks[index])
    }
    result.replayed += updates.length
    if (!result.chapters.includes(first.chapterId)) result.chapters.push(first.chapterId)
  }

  #keepRefused(projectId: string, update: SpooledUpdate, error: unknown, result: ReplayResult): void {
    const { chapterId, clientUpdateId } = update
    const refusal = permanentRefusalOf(error)
    if (refusal) {
      // It can never be committed, and a spool that never empties would hold up every switch and update.
      this.#setAside({ projectId, clientUpdateId }, refusal === 'chapter-gone' ? DELETED_DIR : CORRUPT_DIR)
      if (refusal === 'other-update') result.corrupt += 1
      return
    }
    warnErrorMetadata('[chapter-durability] a record could not be committed', error, {
      ids: { chapterId, clientUpdateId },
    })
    result.failed += 1
  }

  /** A record that cannot be read just now is left for another time. */
  #tryReadRecord(staged: StagedUpdate): SpooledUpdate | 'missing' | 'damaged' {
    try {
      return this.#staged.get(staged.clientUpdateId) ?? this.#readRecord(staged)
    } catch {
      return 'missing'
    }
  }

  #projectsOf({ projectId, chapterId }: SpoolFilter): string[] {
    if (projectId !== undefined) return [projectId]
    if (chapterId === undefined) return list(this.#projectsRoot()).filter((name) => SAFE_ID.test(name))
    const ofChapter = this.#deps.resolveProjectId(chapterId)
    return ofChapter === undefined ? [] : [ofChapter]
  }

  #recordsOf(projectId: string): string[] {
    return list(this.#spoolFolder(projectId))
      .filter((name) => name.endsWith(RECORD_EXT))
      .map((name) => name.slice(0, -RECORD_EXT.length))
      .filter((id) => SAFE_ID.test(id))
  }

  #projectsRoot(): string {
    return join(this.#deps.accountDataRoot, 'projects')
  }

  #spoolFolder(projectId: string): string {
    assertSafeId(projectId)
    return join(this.#projectsRoot(), projectId, 'recovery', 'yjs')
  }

  #recordPath({ projectId, clientUpdateId }: StagedUpdate, folder = ''): string {
    assertSafeId(clientUpdateId)
    return join(this.#spoolFolder(projectId), folder, `${clientUpdateId}${RECORD_EXT}`)
  }

  #setAside(staged: StagedUpdate, folder: string): void {
    this.#staged.delete(staged.clientUpdateId)
    let target = this.#recordPath(staged, folder)
    if (existsSync(target)) target = `${target}.${systemEnv.uuid()}`
    try {
      mkdirSync(dirname(target), { recursive: true, mode: 0o700 })
      renameSync(this.#recordPath(staged), target)
    } catch (error) {
      warnErrorMetadata('[chapter-durability] a record could not be set aside', error, {
        ids: { clientUpdateId: staged.clientUpdateId },
      })
    }
  }

  #finish(staged: StagedUpdate, chapterId: string, ack: ChapterCommitAck | undefined): void {
    if (ack) this.#answers.set(`${chapterId}/${staged.clientUpdateId}`, ack)
    const [oldest] = this.#answers.keys()
    if (oldest !== undefined && this.#answers.size > REMEMBERED_ANSWERS) this.#answers.delete(oldest)
    this.#deleteRecord(staged)
  }

  /**
   * Takes the file away a little later: done at once, it would slow the flush of the next key. A file that a
   * crash leaves behind is committed once more and found in the journal.
   */
  #deleteRecord(staged: StagedUpdate): void {
    this.#staged.delete(staged.clientUpdateId)
    this.#spent.add(this.#recordPath(staged))
    this.#removalTimer ??= setTimeout(() => void this.#removeSpent(), REMOVAL_DELAY_MS).unref()
  }

  #removeSpent(): Promise<void> {
    clearTimeout(this.#removalTimer)
    this.#removalTimer = undefined
    const paths = [...this.#spent]
    this.#spent.clear()
    this.#removal = this.#removal.then(async () => {
      await Promise.allSettled(paths.map((path) => unlink(path)))
    })
    return this.#removal
  }
}

const isWanted = (update: SpooledUpdate, filter: SpoolFilter) =>
  filter.chapterId === undefined || filter.chapterId === update.chapterId

function assertSafeId(id: string): void {
  if (!SAFE_ID.test(id)) {
    throw new Error('Resolved recovery-spool path escapes the Larkspindle data directory.')
  }
}

function list(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}

/** An editor's updates continue one another, and one that comes before its predecessor has to wait in memory. */
function inWritingOrder(updates: readonly SpooledUpdate[]): SpooledUpdate[] {
  const placed = updates.map((update) => {
    const [client = Infinity, clock = 0] = [...Y.parseUpdateMeta(update.updateBytes).from][0] ?? []
    return { update, client, clock }
  })
  placed.sort(
    (one, other) =>
      one.update.chapterId.localeCompare(other.update.chapterId) ||
      Math.sign(one.client - other.client) ||
      one.clock - other.clock,
  )
  return placed.map(({ update }) => update)
}

/** Runs of updates of one chapter, each of which is committed at once: a flush for every key would take minutes. */
function inBatches(updates: readonly SpooledUpdate[]): SpooledUpdate[][] {
  const batches: SpooledUpdate[][] = []
  for (const update of updates) {
    const last = batches.at(-1)
    if (last && last.length < REPLAY_BATCH && last[0]?.chapterId === update.chapterId) last.push(update)
    else batches.push([update])
  }
  return batches
}

/** Lets everything else have its turn whenever this many milliseconds have passed. */
function pauseEvery(sliceMs: number): () => Promise<void> {
  let started = systemEnv.monotonic()
  return async () => {
    if (systemEnv.monotonic() - started < sliceMs) return
    await nextTurn()
    started = systemEnv.monotonic()
  }
}
