import { type LocalDatabase, noteChange, statement, warnErrorMetadata } from '../../../runtime/index.ts'
import { keepLargeCut } from '../../revisions/own-cuts.ts'
import { countWordsWithOthers, writeCheckpoint } from '../journal/checkpoint.ts'
import { getSyncState, listLaggingChapters } from '../journal/sync-state.ts'
import { ChapterCheckpointScheduler, type CheckpointTags } from './checkpoint-scheduler.ts'
import type { ChapterCommitRow, ChapterUpdateSource } from './commit.ts'
import type { CheckpointOptions, WritingAccounts } from './contract.ts'
import { ChapterJournalBounds } from './journal-trimmer.ts'
import type { LiveChapterDocument } from './live-document.ts'
import { loadLiveDocFromDb } from './load-document.ts'
import { ChapterDocumentResidency, type ResidencyOptions } from './residency.ts'

export interface CheckpointedDocumentsOptions extends Omit<ResidencyOptions, 'loadLiveDoc'> {
  db: LocalDatabase
  accounts: WritingAccounts
  loadLiveDoc?: ResidencyOptions['loadLiveDoc']
}

/**
 * Lets the text in a chapter's row follow its document: in a pause, when enough has come together, and before
 * the document leaves memory. The row may lag behind, since the journal holds whatever it lacks.
 */
export abstract class CheckpointedDocuments extends ChapterDocumentResidency {
  protected readonly db: LocalDatabase
  readonly #accounts: WritingAccounts
  readonly #scheduler: ChapterCheckpointScheduler
  readonly #bounds: ChapterJournalBounds
  /** Once: the texts that a program that died had no time left to store. */
  #leftBehind: Promise<void> | undefined

  constructor(options: CheckpointedDocumentsOptions) {
    const { db } = options
    super({
      ...options,
      loadLiveDoc: options.loadLiveDoc ?? ((chapterId) => loadLiveDocFromDb(db, chapterId)),
    })
    this.db = db
    this.#accounts = options.accounts
    this.#scheduler = new ChapterCheckpointScheduler(this.timers, (chapterId, tags) =>
      this.flushCheckpoint(chapterId, { ...tags, accounting: true, isNews: true }).catch(noteLag(chapterId)),
    )
    this.#bounds = new ChapterJournalBounds(db, this.timers, (chapterId) =>
      this.checkpointWithLease(chapterId, { ...this.pendingCheckpointTags(chapterId), accounting: true }),
    )
  }

  /** Stores the text as it is now, and makes the journal small if it has grown too long. */
  async flushCheckpoint(chapterId: string, options: CheckpointOptions): Promise<void> {
    await this.checkpointWithLease(chapterId, options)
    await this.#bounds.trim(chapterId)
  }

  checkpointWithLease(chapterId: string, options: CheckpointOptions): Promise<void> {
    return this.withLease(chapterId, () => this.checkpointOnQueue(chapterId, options))
  }

  checkpointOnQueue(chapterId: string, options: CheckpointOptions): Promise<void> {
    return this.runOnQueue(chapterId, (live) => this.storeNow(live, options))
  }

  /** `checkpointOnQueue` for a task that runs on the chapter's queue already. */
  protected async storeNow(live: LiveChapterDocument, options: CheckpointOptions): Promise<void> {
    const { chapterId } = live
    try {
      await this.#checkpoint(live, options)
    } catch (error) {
      this.markDirty(chapterId)
      throw error
    }
    this.clearDirty(chapterId)
    this.#scheduler.didSucceed(chapterId)
  }

  /** Stores every text that lags behind. A failure costs nothing but that lag. */
  async flushAll(): Promise<void> {
    await (this.#leftBehind ??= this.#flushEach(this.db.read(listLaggingChapters)))
    await this.#flushEach(this.dirtyChapterIds())
  }

  async #flushEach(chapterIds: readonly string[]): Promise<void> {
    for (const chapterId of chapterIds) {
      const options = { ...this.pendingCheckpointTags(chapterId), accounting: true }
      await this.checkpointWithLease(chapterId, options).catch(noteLag(chapterId))
    }
  }

  /** What the next debounced checkpoint would count the waiting words to. */
  pendingCheckpointTags(chapterId: string): CheckpointTags {
    return this.#scheduler.pendingTags(chapterId)
  }

  async #checkpoint(live: LiveChapterDocument, options: CheckpointOptions): Promise<void> {
    const { chapterId } = live
    const targetSeq = live.lastAppliedLocalSeq
    const isStored =
      !this.isDirty(chapterId) &&
      this.db.read((connection) => getSyncState(connection, chapterId).checkpointSeq >= targetSeq)
    const yjsState = isStored ? undefined : live.encodeState()
    const body = isStored ? undefined : live.read()
    // Not flushed on its own: it holds nothing that the journal does not hold, and a machine that loses it
    // loses the whole transaction, and no earlier one.
    await this.db.writeTransaction((connection) => {
      const chapter = statement(
        connection,
        'SELECT project_id AS projectId, word_count AS wordCount FROM chapters WHERE id = ? AND deleted_at IS NULL',
      ).get(chapterId) as { projectId: string; wordCount: number | null } | undefined
      // A deleted chapter must not come back to life in half, nor its words be counted once more.
      if (!chapter) return
      if (body && options.accounting) keepLargeCut(connection, chapterId, body.plainText, this.env)
      const withOthers = options.accounting ? countWordsWithOthers(connection, chapterId) : undefined
      if (body && yjsState) writeCheckpoint(connection, { chapterId, yjsState, ...body, targetSeq }, this.env)
      if (options.isNews) noteChange(connection, chapter.projectId, 'prose')
      if (!options.accounting) return
      const gained = body ? body.wordCount - (withOthers ?? chapter.wordCount ?? 0) : 0
      if (gained !== 0) this.#accounts.applyDailyWordDelta(connection, chapter.projectId, gained, this.env)
      if (options.editingSessionId !== undefined) {
        const { projectId } = chapter
        const { editingSessionId, source } = options
        const edit = { projectId, chapterId, editingSessionId, aiTagged: source === 'ai' }
        this.#accounts.upsertEditActivity(connection, edit, this.env)
      }
    }, 'streamed')
  }

  /** Keeps the chapter in memory while the operation runs. */
  protected async withLease<T>(chapterId: string, operation: () => Promise<T>): Promise<T> {
    const token = this.env.uuid()
    await this.acquire(chapterId, { kind: 'operation', token })
    try {
      return await operation()
    } finally {
      this.release(chapterId, token)
    }
  }

  /** The document has taken in a journaled update, and the row has to follow. */
  protected noteCommit(
    chapterId: string,
    row: ChapterCommitRow,
    { source, editingSessionId }: { source: ChapterUpdateSource; editingSessionId?: string },
  ): void {
    this.markDirty(chapterId)
    if (row.journalOverflow) this.#bounds.note(chapterId)
    if (row.inserted && source !== 'remote') {
      this.#scheduler.noteMutation(chapterId, source, editingSessionId)
    }
  }

  protected override onBeforeEvict(chapterId: string): Promise<void> {
    const options = { ...this.pendingCheckpointTags(chapterId), accounting: true }
    return this.checkpointOnQueue(chapterId, options).catch(noteLag(chapterId))
  }

  protected override async onBeforeIdleEvict(chapterId: string): Promise<void> {
    await this.#bounds.trim(chapterId, { fold: false })
  }

  protected override onConnectionReleased(chapterId: string): void {
    void this.#bounds.trim(chapterId)
  }

  protected override onDiscarded(chapterId: string): void {
    this.#scheduler.cancel(chapterId)
    this.#bounds.forget(chapterId)
  }
}

/** No word is lost, but lists, searches and exports show an older text until a later checkpoint succeeds. */
const noteLag = (chapterId: string) => (error: unknown) =>
  warnErrorMetadata('[chapter-documents] a text could not be stored', error, { ids: { chapterId } })
