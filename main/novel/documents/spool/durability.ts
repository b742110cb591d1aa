import type { ChapterCommitAck } from '../../../../shared/document/index.ts'
import { pauseEvery, warnErrorMetadata } from '../../../runtime/index.ts'
import { isApplicable } from '../body/states.ts'
import { permanentRefusalOf } from '../live/commit.ts'
import { EarlierUpdateMissingError } from '../live/contract.ts'
import { writeRecordFile } from './files.ts'
import { type AsideFolder, RecordFolders, type RecordPlace } from './record-folders.ts'
import { type ChapterSpoolRecord, encodeRecord } from './record.ts'
import { inBatches, inWritingOrder } from './replay-order.ts'

/** How long a replay may hold everything else up, in milliseconds. */
const REPLAY_SLICE_MS = 12
const REMEMBERED_ANSWERS = 1000

interface StagedCommit extends ChapterSpoolRecord {
  editingSessionId?: string
  needsBase: boolean
}

interface LeftOverUpdate extends ChapterSpoolRecord {
  /** An update that this one continues was lost, with its record or with commits of the database. */
  baseIsLost: boolean
}

interface ChapterDurabilityDeps {
  accountDataRoot: string
  /** None for a chapter that is unknown. */
  resolveProjectId: (chapterId: string) => string | undefined
  commit: (update: StagedCommit) => Promise<ChapterCommitAck>
  /** The same for several updates of one chapter: all or none. */
  commitAtOnce: (chapterId: string, updates: readonly LeftOverUpdate[]) => Promise<ChapterCommitAck[]>
  /** Whether the cloud may still bring what is missing here. */
  isInCloud: (chapterId: string) => boolean
  /** The answer to an update that is in the journal already. */
  readCommittedAck: (chapterId: string, clientUpdateId: string) => ChapterCommitAck | undefined
}

interface SpoolFilter {
  projectId?: string
  chapterId?: string
}

interface ReplayResult {
  replayed: number
  /** Damaged ones, which are set aside. */
  corrupt: number
  /** Those that could not be committed now and wait on. */
  failed: number
  /** The chapters whose updates were committed. */
  chapters: string[]
}

interface Replay {
  result: ReplayResult
  /** The chapters in which an update has to wait. */
  waiting: Set<string>
  /** A record could not be read this time, so what seems to be lost may still come. */
  hasUnread: boolean
}

/** Edits cannot be made durable; the editor stops saving and says so. */
export class ChapterSpoolUnwritableError extends Error {
  override name = 'ChapterSpoolUnwritableError'
  readonly code = 'CHAPTER_RECOVERY_REQUIRED'
  constructor(options?: ErrorOptions) {
    super('Chapter edits could not be made durable; recovery is required.', options)
  }
}

/**
 * Makes an editor's update durable before it is committed: a file for each, deleted when the journal has
 * taken the update over. Whatever a crash leaves here is committed at the next opportunity, and nothing is
 * ever thrown away.
 */
export class ChapterDurability {
  readonly #deps: ChapterDurabilityDeps
  readonly #records: RecordFolders
  /** Spares the usual commit, which follows at once, the way to the disk. */
  readonly #staged = new Map<string, ChapterSpoolRecord>()
  /**
   * The latest answers, oldest first. An editor may ask again when the cloud has the update and the journal has
   * forgotten it.
   */
  readonly #answers = new Map<string, ChapterCommitAck>()

  constructor(deps: ChapterDurabilityDeps) {
    this.#deps = deps
    this.#records = new RecordFolders(deps.accountDataRoot)
  }

  /** Resolves when the update has reached the disk. */
  async stageUpdate({
    projectId,
    ...update
  }: ChapterSpoolRecord & { projectId: string }): Promise<{ clientUpdateId: string }> {
    const { clientUpdateId } = update
    const path = this.#records.pathOf({ projectId, clientUpdateId })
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
  }: RecordPlace & { chapterId: string; editingSessionId?: string }): Promise<ChapterCommitAck> {
    const { clientUpdateId } = staged
    const update = this.#staged.get(clientUpdateId) ?? this.#records.read(staged)
    if (typeof update === 'string' || update.chapterId !== chapterId) {
      const known = this.#findAnswer(chapterId, clientUpdateId)
      if (!known) throw new ChapterSpoolUnwritableError()
      return known
    }
    try {
      const ack = await this.#deps.commit({ ...update, editingSessionId, needsBase: true })
      this.#finish(staged, chapterId, ack)
      return ack
    } catch (error) {
      if (!(error instanceof EarlierUpdateMissingError)) throw error
      // Its predecessor could not be committed in its time, but it was staged before and is still here.
      await this.replayPendingUpdates({ chapterId })
      const ack = this.#findAnswer(chapterId, clientUpdateId)
      if (!ack) throw error
      return ack
    }
  }

  #findAnswer(chapterId: string, clientUpdateId: string): ChapterCommitAck | undefined {
    return (
      this.#deps.readCommittedAck(chapterId, clientUpdateId) ??
      this.#answers.get(`${chapterId}/${clientUpdateId}`)
    )
  }

  /** Commits whatever is still here, of one novel or chapter or of all. */
  async replayPendingUpdates(filter: SpoolFilter = {}): Promise<ReplayResult> {
    await this.#records.removeSpent()
    const result: ReplayResult = { replayed: 0, corrupt: 0, failed: 0, chapters: [] }
    const replay: Replay = { result, waiting: new Set(), hasUnread: false }
    const pause = pauseEvery(REPLAY_SLICE_MS)
    for (const projectId of this.#projectsOf(filter)) {
      const updates: ChapterSpoolRecord[] = []
      for (const clientUpdateId of this.#records.recordsOf(projectId)) {
        const update = this.#tryReadRecord({ projectId, clientUpdateId })
        if (update === 'damaged') result.corrupt += 1
        else if (update === 'unread') replay.hasUnread = true
        else if (update !== 'missing' && isWanted(update, filter)) updates.push(update)
        await pause()
      }
      for (const batch of inBatches(inWritingOrder(updates))) {
        await this.#replay(projectId, batch, replay)
        await pause()
      }
    }
    await this.#records.removeSpent()
    return result
  }

  /** The novel is gone for good, and what was never committed to it with it. */
  async forgetProject(projectId: string): Promise<void> {
    await this.#records.removeSpent()
    await this.#records.removeProject(projectId)
  }

  async countPendingRecords(filter: SpoolFilter = {}): Promise<number> {
    await this.#records.removeSpent()
    return this.#projectsOf(filter).reduce(
      (count, projectId) => count + this.#records.recordsOf(projectId).length,
      0,
    )
  }

  /** What follows in a chapter where one update has to wait, waits too: without that one nobody would see it. */
  async #replay(projectId: string, updates: readonly ChapterSpoolRecord[], replay: Replay): Promise<void> {
    const { result, waiting } = replay
    const [first, another] = updates
    if (!first) return
    if (waiting.has(first.chapterId)) {
      result.failed += updates.length
      return
    }
    let acks: ChapterCommitAck[]
    try {
      const hasLost =
        !replay.hasUnread && (this.#records.hasDamaged(projectId) || !this.#deps.isInCloud(first.chapterId))
      acks = await this.#deps.commitAtOnce(
        first.chapterId,
        // An editor that is still open holds whatever its updates continue.
        updates.map((update) => ({
          ...update,
          baseIsLost: hasLost && !this.#staged.has(update.clientUpdateId),
        })),
      )
    } catch (error) {
      // One that is refused must not hold up the others.
      if (another) for (const update of updates) await this.#replay(projectId, [update], replay)
      else if (this.#keepRefused(projectId, first, error, result) === 'waits') waiting.add(first.chapterId)
      return
    }
    for (const [index, { clientUpdateId }] of updates.entries()) {
      this.#finish({ projectId, clientUpdateId }, first.chapterId, acks[index])
    }
    result.replayed += updates.length
    if (!result.chapters.includes(first.chapterId)) result.chapters.push(first.chapterId)
  }

  #keepRefused(
    projectId: string,
    update: ChapterSpoolRecord,
    error: unknown,
    result: ReplayResult,
  ): 'waits' | 'set aside' {
    const { chapterId, clientUpdateId } = update
    const refusal = permanentRefusalOf(error)
    if (refusal) {
      // It can never be committed, and a spool that never empties would hold up every switch and update.
      this.#setAside({ projectId, clientUpdateId }, refusal === 'chapter-gone' ? 'deleted' : 'corrupt')
      if (refusal === 'other-update') result.corrupt += 1
      return 'set aside'
    }
    warnErrorMetadata('[chapter-durability] a record could not be committed', error, {
      ids: { chapterId, clientUpdateId },
    })
    result.failed += 1
    return 'waits'
  }

  /** A record that cannot be read just now is left for another time. */
  #tryReadRecord(staged: RecordPlace): ChapterSpoolRecord | 'missing' | 'damaged' | 'unread' {
    try {
      return this.#staged.get(staged.clientUpdateId) ?? this.#records.read(staged)
    } catch {
      return 'unread'
    }
  }

  #projectsOf({ projectId, chapterId }: SpoolFilter): string[] {
    if (projectId !== undefined) return [projectId]
    if (chapterId === undefined) return this.#records.projects()
    const ofChapter = this.#deps.resolveProjectId(chapterId)
    return ofChapter === undefined ? [] : [ofChapter]
  }

  #setAside(staged: RecordPlace, folder: AsideFolder): void {
    this.#staged.delete(staged.clientUpdateId)
    this.#records.setAside(staged, folder)
  }

  #finish(staged: RecordPlace, chapterId: string, ack: ChapterCommitAck | undefined): void {
    if (ack) this.#answers.set(`${chapterId}/${staged.clientUpdateId}`, ack)
    const [oldest] = this.#answers.keys()
    if (oldest !== undefined && this.#answers.size > REMEMBERED_ANSWERS) this.#answers.delete(oldest)
    this.#staged.delete(staged.clientUpdateId)
    this.#records.spend(staged)
  }
}

const isWanted = (update: ChapterSpoolRecord, filter: SpoolFilter) =>
  filter.chapterId === undefined || filter.chapterId === update.chapterId
