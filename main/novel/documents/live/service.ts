import { type Connection, type LocalDatabase, warnErrorMetadata, statement } from '../../../runtime/index.ts'
import { type ChapterCommitAck, mendBody } from '../../../../shared/document/index.ts'
import { sha256 } from '../body/bytes.ts'
import { appendProse, applyProseDelta, replaceProse } from '../body/prose.ts'
import { writeCheckpoint } from '../journal/checkpoint.ts'
import { isLiveChapter } from '../journal/journal.ts'
import { getBodyRevision } from '../journal/revision.ts'
import { getSyncState } from '../journal/sync-state.ts'
import { ChapterCheckpointScheduler, type CheckpointTags } from './checkpoint-scheduler.ts'
import {
  assertBodyRevision,
  ChapterDeletedError,
  type ChapterCommitRow,
  commitChapterUpdateRows,
  findProseBaselineConflict,
  withCommitRetry,
} from './commit.ts'
import {
  type ChapterMutation,
  type CheckpointOptions,
  EarlierUpdateMissingError,
  type LiveChapterBody,
  type OpenEditors,
  type ProseCommitter,
  type ProseEditInput,
  type WritingAccounts,
} from './contract.ts'
import { bringBackHomelessText } from './homeless-text.ts'
import { ChapterJournalBounds } from './journal-trimmer.ts'
import type { LiveChapterDocument } from './live-document.ts'
import { loadLiveDocFromDb } from './load-document.ts'
import { ChapterDocumentResidency, type ResidencyOptions } from './residency.ts'

export interface ChapterDocumentServiceOptions extends Omit<ResidencyOptions, 'loadLiveDoc'> {
  db: LocalDatabase
  accounts: WritingAccounts
  loadLiveDoc?: ResidencyOptions['loadLiveDoc']
  editors: OpenEditors
  /** Says that there is something to bring to the cloud. */
  signalPushDrainer?: () => void
}

/** What an edit that changes nothing is journaled as: the library can apply it, unlike no bytes at all. */
const EMPTY_UPDATE = new Uint8Array([0, 0])

/**
 * The only way to write the body of a chapter. An update is journaled in one transaction, then applied to
 * the chapter's document, and only then acknowledged.
 */
export class ChapterDocumentService extends ChapterDocumentResidency {
  readonly #db: LocalDatabase
  readonly #accounts: WritingAccounts
  readonly #editors: OpenEditors
  readonly #signalPushDrainer: () => void
  readonly #scheduler: ChapterCheckpointScheduler
  readonly #bounds: ChapterJournalBounds

  constructor(options: ChapterDocumentServiceOptions) {
    const { db } = options
    super({
      ...options,
      loadLiveDoc: options.loadLiveDoc ?? ((chapterId) => loadLiveDocFromDb(db, chapterId)),
    })
    this.#db = db
    this.#accounts = options.accounts
    this.#editors = options.editors
    this.#signalPushDrainer = options.signalPushDrainer ?? (() => {})
    this.#scheduler = new ChapterCheckpointScheduler(this.timers, (chapterId, tags) =>
      this.flushCheckpoint(chapterId, { ...tags, accounting: true }),
    )
    this.#bounds = new ChapterJournalBounds(db, this.timers, (chapterId) =>
      this.checkpointWithLease(chapterId, { ...this.pendingCheckpointTags(chapterId), accounting: true }),
    )
  }

  /** Writes one update. Without an acknowledgement the writer keeps it and sends it again under the same id. */
  mutateChapter(chapterId: string, mutation: ChapterMutation): Promise<ChapterCommitAck> {
    return this.#withLease(chapterId, () =>
      this.runOnQueue(chapterId, (live) => this.commitOnQueue(live, mutation)),
    )
  }

  /** Writes updates that were left over, in their order and in one transaction: all of them, or none. */
  mutateChapterAtOnce(chapterId: string, mutations: readonly ChapterMutation[]): Promise<ChapterCommitAck[]> {
    return this.#withLease(chapterId, () =>
      this.runOnQueue(chapterId, (live) => this.#commitAll(live, mutations)),
    )
  }

  /** `mutateChapter` for a task that runs on the chapter's queue already. */
  async commitOnQueue(live: LiveChapterDocument, mutation: ChapterMutation): Promise<ChapterCommitAck> {
    if (mutation.needsBase && !live.holdsBaseOf(mutation.updateBytes)) throw new EarlierUpdateMissingError()
    const [ack] = await this.#commitAll(live, [mutation])
    if (!ack) throw new Error('A commit answers every update.')
    return ack
  }

  async #commitAll(
    live: LiveChapterDocument,
    mutations: readonly ChapterMutation[],
  ): Promise<ChapterCommitAck[]> {
    const { chapterId } = live
    const now = this.env.now()
    const broughtBack = this.#bringBack(live, mutations)
    const commits = [...mutations, ...broughtBack].map((mutation) => ({
      ...mutation,
      chapterId,
      updateHash: sha256(mutation.updateBytes),
      now,
    }))
    const rows = await withCommitRetry(
      () =>
        this.#db.writeTransaction((connection) =>
          commits.map((commit) => commitChapterUpdateRows(connection, commit, this.env)),
        ),
      this.env,
    ).catch((error: unknown) => {
      throw findProseBaselineConflict(error) ?? error
    })
    for (const [index, commit] of commits.entries()) {
      const row = rows[index]
      if (!row) continue
      await this.#applyCommitted(this.liveDocument(chapterId) ?? live, commit.updateBytes, row.localSeq)
      this.#afterCommit(live, commit, row)
    }
    for (const { updateBytes } of broughtBack) this.announce(live, updateBytes)
    return rows
      .slice(0, mutations.length)
      .map(({ bodyRevision, journaledAt }) => ({ bodyRevision, journaledAt }))
  }

  /** Words whose block someone else has deleted stay in the chapter, or are refused together with their update. */
  #bringBack(live: LiveChapterDocument, mutations: readonly ChapterMutation[]): ChapterMutation[] {
    const typed = mutations.filter(({ source }) => source === 'local').map(({ updateBytes }) => updateBytes)
    const updateBytes = bringBackHomelessText(live.doc, typed)
    return updateBytes ? [{ source: 'local', clientUpdateId: this.env.uuid(), updateBytes }] : []
  }

  /**
   * Answers the whole document for an editor that opens it, and calls `onReady` in the same moment: what was
   * written before is in the document, and what comes after has to reach the editor in another way.
   */
  async openOnQueue(live: LiveChapterDocument, onReady: () => void): Promise<Uint8Array> {
    if (!this.isLiveChapter(live.chapterId)) throw new ChapterDeletedError()
    if (!live.isWhole) {
      const updateBytes = applyProseDelta(live.encodeState(), mendBody)
      await this.commitOnQueue(live, { source: 'local', clientUpdateId: this.env.uuid(), updateBytes })
    }
    onReady()
    return live.encodeState()
  }

  /** Whether the chapter is there and not deleted. */
  isLiveChapter(chapterId: string): boolean {
    return this.#db.read((connection) => isLiveChapter(connection, chapterId))
  }

  /** The body as it is now. Everything that was acknowledged before is in it. */
  getLiveBody(chapterId: string): Promise<LiveChapterBody> {
    return this.#withLease(chapterId, () =>
      this.runOnQueue(chapterId, (live) =>
        Object.freeze({
          ...live.read(),
          bodyRevision: this.#db.read((connection) => getBodyRevision(connection, chapterId)),
          stateVector: live.encodeStateVector(),
        }),
      ),
    )
  }

  /** The update that an edit of the assistant's would be. Writes nothing. */
  prepareProseDelta(chapterId: string, input: ProseEditInput, guardRevision?: number): Promise<Uint8Array> {
    return this.runOnQueue(chapterId, (live) => {
      this.#db.read((connection) => assertBodyRevision(connection, chapterId, guardRevision))
      const write = input.mode === 'append' ? appendProse : replaceProse
      const delta = applyProseDelta(live.encodeState(), (body) => write(body, input.text))
      return delta.length > 0 ? delta : EMPTY_UPDATE
    })
  }

  applyProseEdit(chapterId: string, input: ProseEditInput): Promise<ChapterCommitAck> {
    const { expectedBodyRevision, deviceId: editingSessionId } = input
    return this.#withLease(chapterId, async () => {
      const updateBytes = await this.prepareProseDelta(chapterId, input, expectedBodyRevision)
      return await this.mutateChapter(chapterId, {
        source: 'ai',
        clientUpdateId: this.env.uuid(),
        updateBytes,
        editingSessionId,
        expectedBodyRevision,
      })
    })
  }

  /**
   * The same edit, journaled by a transaction of the caller's, so that what else the caller writes in it
   * stays or goes together with the prose.
   */
  applyProseEditInTransaction<T>(
    chapterId: string,
    input: ProseEditInput,
    run: (committer: ProseCommitter) => Promise<T>,
  ): Promise<T> {
    return this.#withLease(chapterId, async () => {
      const updateBytes = await this.prepareProseDelta(chapterId, input, input.expectedBodyRevision)
      const edit = { updateBytes, clientUpdateId: this.env.uuid(), updateHash: sha256(updateBytes) }
      let row: ChapterCommitRow | undefined
      const commit = (connection: Connection) => {
        if (row) throw new Error(`Prose edit for chapter ${chapterId} was committed twice by its caller.`)
        const { expectedBodyRevision } = input
        row = commitChapterUpdateRows(
          connection,
          { ...edit, chapterId, source: 'ai', expectedBodyRevision, now: this.env.now() },
          this.env,
        )
        // This commit is not on the chapter's queue: until the update is applied, no checkpoint may count it.
        this.liveDocument(chapterId)?.awaitSeq(row.localSeq)
        return row
      }
      const outcome = await run({ commit }).then(
        (result) => ({ result }),
        (error: unknown) => ({ error }),
      )
      if (row) await this.#followCommit(chapterId, { ...edit, editingSessionId: input.deviceId }, row)
      if ('error' in outcome) throw outcome.error
      if (!row) throw new Error(`Prose edit for chapter ${chapterId} was never committed by its caller.`)
      return outcome.result
    })
  }

  /** Brings the document to where the caller's transaction has left the journal, whichever way it ended. */
  async #followCommit(
    chapterId: string,
    edit: { updateBytes: Uint8Array; clientUpdateId: string; editingSessionId?: string },
    row: ChapterCommitRow,
  ): Promise<void> {
    const stays = this.#db.read((connection) =>
      statement(connection, 'SELECT 1 FROM chapter_yjs_journal WHERE id = ?').get(edit.clientUpdateId),
    )
    if (!stays) {
      this.liveDocument(chapterId)?.dropSeq(row.localSeq)
      return
    }
    await this.runOnQueue(chapterId, async (live) => {
      await this.#applyCommitted(live, edit.updateBytes, row.localSeq)
      this.#afterCommit(live, { ...edit, source: 'ai' }, row)
    })
  }

  /** Stores the text as it is now, and makes the journal small if it has grown too long. */
  async flushCheckpoint(chapterId: string, options: CheckpointOptions): Promise<void> {
    await this.checkpointWithLease(chapterId, options)
    await this.#bounds.trim(chapterId)
  }

  checkpointWithLease(chapterId: string, options: CheckpointOptions): Promise<void> {
    return this.#withLease(chapterId, () => this.checkpointOnQueue(chapterId, options))
  }

  checkpointOnQueue(chapterId: string, options: CheckpointOptions): Promise<void> {
    return this.runOnQueue(chapterId, async (live) => {
      try {
        await this.#checkpoint(live, options)
      } catch (error) {
        this.markDirty(chapterId)
        throw error
      }
      this.clearDirty(chapterId)
      this.#scheduler.didSucceed(chapterId)
    })
  }

  /** Stores every text that lags behind, before the program ends. A failure costs nothing but that lag. */
  async flushAll(): Promise<void> {
    for (const chapterId of this.dirtyChapterIds()) {
      const options = { ...this.pendingCheckpointTags(chapterId), accounting: true }
      await this.checkpointWithLease(chapterId, options).catch((error: unknown) =>
        warnErrorMetadata('[chapter-documents] a text could not be stored', error, { ids: { chapterId } }),
      )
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
      this.#db.read((connection) => getSyncState(connection, chapterId).checkpointSeq >= targetSeq)
    const yjsState = isStored ? undefined : live.encodeState()
    const body = isStored ? undefined : live.read()
    // Not flushed on its own: it holds nothing that the journal does not hold, and a machine that loses it
    // loses the whole transaction, and no earlier one.
    await this.#db.writeTransaction((connection) => {
      const chapter = statement(
        connection,
        'SELECT project_id AS projectId, word_count AS wordCount FROM chapters WHERE id = ? AND deleted_at IS NULL',
      ).get(chapterId) as { projectId: string; wordCount: number | null } | undefined
      // A deleted chapter must not come back to life in half, nor its words be counted once more.
      if (!chapter) return
      if (body && yjsState) writeCheckpoint(connection, { chapterId, yjsState, ...body, targetSeq }, this.env)
      if (!options.accounting) return
      const gained = body ? body.wordCount - (chapter.wordCount ?? 0) : 0
      if (gained !== 0) this.#accounts.applyDailyWordDelta(connection, chapter.projectId, gained, this.env)
      if (options.editingSessionId !== undefined) {
        const { projectId } = chapter
        const { editingSessionId, source } = options
        const edit = { projectId, chapterId, editingSessionId, aiTagged: source === 'ai' }
        this.#accounts.upsertEditActivity(connection, edit, this.env)
      }
    }, 'streamed')
  }

  async #withLease<T>(chapterId: string, operation: () => Promise<T>): Promise<T> {
    const token = this.env.uuid()
    await this.acquire(chapterId, { kind: 'operation', token })
    try {
      return await operation()
    } finally {
      this.release(chapterId, token)
    }
  }

  async #applyCommitted(live: LiveChapterDocument, updateBytes: Uint8Array, localSeq: number): Promise<void> {
    try {
      live.apply(updateBytes, localSeq)
    } catch (error) {
      // The journal holds the update, so the document that is built from it does too.
      warnErrorMetadata('[chapter-documents] a committed update could not be applied', error, {
        ids: { chapterId: live.chapterId },
      })
      await this.reloadLiveDoc(live.chapterId)
    }
  }

  /** Hands an update that is in the document to the editors that have the chapter open. */
  announce(live: LiveChapterDocument, updateBytes: Uint8Array, skipWindowId?: string): void {
    this.#editors.broadcast(
      live.chapterId,
      updateBytes,
      (stateVector) => live.changesSince(stateVector),
      skipWindowId,
    )
  }

  /** None of this can take an acknowledgement back. */
  #afterCommit(
    live: LiveChapterDocument,
    { source, updateBytes, editingSessionId, windowId }: Omit<ChapterMutation, 'clientUpdateId'>,
    row: ChapterCommitRow,
  ): void {
    const { chapterId } = live
    this.markDirty(chapterId)
    if (row.journalOverflow) this.#bounds.note(chapterId)
    if (!row.inserted) return
    try {
      if (source === 'local') this.#editors.noteTyping(chapterId, editingSessionId)
      else this.announce(this.liveDocument(chapterId) ?? live, updateBytes, windowId)
      if (source !== 'remote') this.#signalPushDrainer()
    } catch (error) {
      warnErrorMetadata('[chapter-documents] an update could not be announced', error, { ids: { chapterId } })
    }
    if (source !== 'remote') this.#scheduler.noteMutation(chapterId, source, editingSessionId)
  }

  protected override onBeforeEvict(chapterId: string): Promise<void> {
    return this.checkpointOnQueue(chapterId, { ...this.pendingCheckpointTags(chapterId), accounting: true })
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
