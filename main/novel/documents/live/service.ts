import { type Connection, warnErrorMetadata } from '../../../runtime/index.ts'
import { type ChapterCommitAck, mendBody } from '../../../../shared/document/index.ts'
import { sha256 } from '../body/bytes.ts'
import { appendProse, applyProseDelta, replaceProse } from '../body/prose.ts'
import { isJournaled, isLiveChapter } from '../journal/journal.ts'
import { getBodyRevision } from '../journal/revision.ts'
import { CheckpointedDocuments, type CheckpointedDocumentsOptions } from './checkpoints.ts'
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
  EarlierUpdateMissingError,
  type LiveChapterBody,
  type OpenEditors,
  type ProseCommitter,
  type ProseEditInput,
} from './contract.ts'
import { bringBackHomelessText } from './homeless-text.ts'
import type { LiveChapterDocument } from './live-document.ts'
import { standInsForLost } from './lost-updates.ts'

export interface ChapterDocumentServiceOptions extends CheckpointedDocumentsOptions {
  editors: OpenEditors
  /** Says that there is something to bring to the cloud. */
  signalPushDrainer?: () => void
}

interface OwnMutation extends ChapterMutation {
  /** The author's words, and yet no editor has them. */
  isForEveryone?: boolean
}

/** What an edit that changes nothing is journaled as: the library can apply it, unlike no bytes at all. */
const EMPTY_UPDATE = new Uint8Array([0, 0])

/**
 * The only way to write the body of a chapter. An update is journaled in one transaction, then applied to
 * the chapter's document, and only then acknowledged.
 */
export class ChapterDocumentService extends CheckpointedDocuments {
  readonly #editors: OpenEditors
  readonly #signalPushDrainer: () => void

  constructor(options: ChapterDocumentServiceOptions) {
    super(options)
    this.#editors = options.editors
    this.#signalPushDrainer = options.signalPushDrainer ?? (() => {})
  }

  /** Writes one update. Without an acknowledgement the writer keeps it and sends it again under the same id. */
  mutateChapter(chapterId: string, mutation: ChapterMutation): Promise<ChapterCommitAck> {
    return this.withLease(chapterId, () =>
      this.runOnQueue(chapterId, (live) => this.commitOnQueue(live, mutation)),
    )
  }

  /** Writes updates that were left over, in their order and in one transaction: all of them, or none. */
  mutateChapterAtOnce(chapterId: string, mutations: readonly ChapterMutation[]): Promise<ChapterCommitAck[]> {
    return this.withLease(chapterId, () =>
      this.runOnQueue(chapterId, (live) => this.#commitAll(live, mutations)),
    )
  }

  /** `mutateChapter` for a task that runs on the chapter's queue already. */
  async commitOnQueue(live: LiveChapterDocument, mutation: ChapterMutation): Promise<ChapterCommitAck> {
    if (mutation.needsBase && !live.holdsBaseOf(mutation.updateBytes)) {
      // A deleted chapter holds nothing any more.
      throw this.isLiveChapter(live.chapterId) ? new EarlierUpdateMissingError() : new ChapterDeletedError()
    }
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
    const standIns = this.#standInForLost(live, mutations)
    const written = [...standIns, ...mutations]
    const commits = [...written, ...this.#bringBack(live, written)].map((mutation) => ({
      ...mutation,
      chapterId,
      updateHash: sha256(mutation.updateBytes),
      now,
    }))
    const rows = await withCommitRetry(
      () =>
        this.db.writeTransaction((connection) =>
          commits.map((commit) => commitChapterUpdateRows(connection, commit, this.env)),
        ),
      this.env,
    ).catch((error: unknown) => {
      throw findProseBaselineConflict(error) ?? error
    })
    for (const [index, commit] of commits.entries()) {
      const row = rows[index]
      if (!row) continue
      await this.#applyCommitted(this.liveDocument(chapterId) ?? live, commit, row.localSeq)
      this.#afterCommit(live, commit, row)
    }
    return rows
      .slice(standIns.length, written.length)
      .map(({ bodyRevision, journaledAt }) => ({ bodyRevision, journaledAt }))
  }

  #standInForLost(live: LiveChapterDocument, mutations: readonly ChapterMutation[]): ChapterMutation[] {
    return standInsForLost(live.doc, mutations).map((updateBytes) => ({
      source: 'local',
      clientUpdateId: this.env.uuid(),
      updateBytes,
    }))
  }

  /** Keeps words that an update would lose, in its own transaction. Another device does this for its authors. */
  #bringBack(live: LiveChapterDocument, mutations: readonly ChapterMutation[]): OwnMutation[] {
    const written = mutations.filter(({ source }) => source !== 'remote')
    const updateBytes = bringBackHomelessText(
      live.doc,
      written.map((mutation) => mutation.updateBytes),
    )
    if (!updateBytes) return []
    return [{ source: 'local', clientUpdateId: this.env.uuid(), updateBytes, isForEveryone: true }]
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
    return this.db.read((connection) => isLiveChapter(connection, chapterId))
  }

  /** The body as it is now. Everything that was acknowledged before is in it. */
  getLiveBody(chapterId: string): Promise<LiveChapterBody> {
    return this.withLease(chapterId, () =>
      this.runOnQueue(chapterId, (live) =>
        Object.freeze({
          ...live.read(),
          bodyRevision: this.#revisionOf(live),
          stateVector: live.encodeStateVector(),
        }),
      ),
    )
  }

  /** The revision of the text that the document holds. A commit whose update is still on its way does not count. */
  #revisionOf(live: LiveChapterDocument): number {
    return this.db.read((connection) => {
      const missing = live.awaitedUpdates.filter((id) => isJournaled(connection, id))
      return getBodyRevision(connection, live.chapterId) - missing.length
    })
  }

  /** The update that an edit of the assistant's would be. Writes nothing. */
  prepareProseDelta(chapterId: string, input: ProseEditInput, guardRevision?: number): Promise<Uint8Array> {
    return this.runOnQueue(chapterId, (live) => {
      if (guardRevision !== undefined) assertBodyRevision(chapterId, guardRevision, this.#revisionOf(live))
      const write = input.mode === 'append' ? appendProse : replaceProse
      const delta = applyProseDelta(live.encodeState(), (body) => write(body, input.text))
      return delta.length > 0 ? delta : EMPTY_UPDATE
    })
  }

  applyProseEdit(chapterId: string, input: ProseEditInput): Promise<ChapterCommitAck> {
    const { expectedBodyRevision, deviceId: editingSessionId } = input
    return this.withLease(chapterId, async () => {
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
    return this.withLease(chapterId, async () => {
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
        this.liveDocument(chapterId)?.awaitCommit(edit.clientUpdateId, row.localSeq)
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
    // Whoever gave up here would report words as refused that the journal keeps, and they would be written twice.
    const stays = await withCommitRetry(
      async () => this.db.read((connection) => isJournaled(connection, edit.clientUpdateId)),
      this.env,
      () => this.db.getLifecycle() !== 'closed',
    )
    if (!stays) {
      this.liveDocument(chapterId)?.settleCommit(edit.clientUpdateId)
      return
    }
    await this.runOnQueue(chapterId, async (live) => {
      // Someone may have typed since the commit, in a paragraph that it takes away.
      const typedMeanwhile = this.#bringBack(live, [{ ...edit, source: 'ai' }])
      await this.#applyCommitted(live, edit, row.localSeq)
      this.liveDocument(chapterId)?.settleCommit(edit.clientUpdateId)
      this.#afterCommit(live, { ...edit, source: 'ai' }, row)
      if (typedMeanwhile.length === 0) return
      await this.#commitAll(this.liveDocument(chapterId) ?? live, typedMeanwhile).catch((error: unknown) =>
        warnErrorMetadata('[chapter-documents] words could not be brought back', error, {
          ids: { chapterId },
        }),
      )
    })
  }

  async #applyCommitted(
    live: LiveChapterDocument,
    { updateBytes, clientUpdateId }: Pick<ChapterMutation, 'updateBytes' | 'clientUpdateId'>,
    localSeq: number,
  ): Promise<void> {
    try {
      live.apply(updateBytes, localSeq)
    } catch (error) {
      // The journal holds the update, so the document that is built from it does too. Should that fail as well,
      // no checkpoint of this one may count the update, nor any that comes after it.
      live.awaitCommit(clientUpdateId, localSeq)
      warnErrorMetadata('[chapter-documents] a committed update could not be applied', error, {
        ids: { chapterId: live.chapterId },
      })
      await this.reloadLiveDoc(live.chapterId)
    }
  }

  /** Hands an update that is in the document to the editors that have the chapter open. */
  broadcastDocEvent(live: LiveChapterDocument, updateBytes: Uint8Array, skipWindowId?: string): void {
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
    { source, updateBytes, editingSessionId, windowId, isForEveryone }: Omit<OwnMutation, 'clientUpdateId'>,
    row: ChapterCommitRow,
  ): void {
    const { chapterId } = live
    this.noteCommit(chapterId, row, { source, editingSessionId })
    if (!row.inserted) return
    try {
      if (source === 'local') this.#editors.noteTyping(chapterId, editingSessionId)
      if (source !== 'local' || isForEveryone) {
        this.broadcastDocEvent(this.liveDocument(chapterId) ?? live, updateBytes, windowId)
      }
      if (source !== 'remote') this.#signalPushDrainer()
    } catch (error) {
      warnErrorMetadata('[chapter-documents] an update could not be announced', error, { ids: { chapterId } })
    }
  }
}
