import * as Y from 'yjs'
import {
  type ChapterCommitAck,
  type ChapterProjection,
  mendBody,
  proseOf,
  readBody,
} from '../../../../shared/document/index.ts'
import { type Connection, warnErrorMetadata } from '../../../runtime/index.ts'
import type { TextUse } from '../../ports.ts'
import { sha256 } from '../body/bytes.ts'
import { appendProse, applyProseDelta, replaceContent, replaceProse } from '../body/prose.ts'
import { documentOf, emptyChapterYjsState } from '../body/states.ts'
import { awaitChapterTexts } from '../cloud/awaited.ts'
import { type CloudPage, hasLostWords, takeInCloudPage } from '../cloud/page.ts'
import { holds, mayChange } from '../cloud/take-in.ts'
import {
  beginInCloud,
  EMPTY_UPDATE,
  findSettledCursor,
  forgetCloudTexts,
  keepSettledText,
  listUnsettled,
  mergeOwedUpdates,
  type UnsettledUpdate,
} from '../cloud/unsettled.ts'
import { isJournaled, isLiveChapter, listJournalAfter, noteProse } from '../journal/journal.ts'
import { getBodyRevision } from '../journal/revision.ts'
import { readStoredText } from '../journal/stored-text.ts'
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
  type ChapterDocuments,
  type ChapterMutation,
  type ChapterProse,
  type CloudTexts,
  EarlierUpdateMissingError,
  type LiveChapterBody,
  type OpenEditors,
  type ProseChange,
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

interface JournaledMutation {
  mutation: OwnMutation
  row: ChapterCommitRow
}

/**
 * The only way to write the body of a chapter. An update is journaled in one transaction, then applied to
 * the chapter's document, and only then acknowledged.
 */
export class ChapterDocumentService extends CheckpointedDocuments implements ChapterDocuments, CloudTexts {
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
    const journaled = await withCommitRetry(
      () => this.db.writeTransaction((connection) => this.#journal(connection, live, mutations)),
      this.env,
    ).catch((error: unknown) => {
      throw findProseBaselineConflict(error) ?? error
    })
    await this.#takeIn(live, journaled)
    return journaled
      .filter(({ mutation }) => mutations.includes(mutation))
      .map(({ row: { bodyRevision, journaledAt } }) => ({ bodyRevision, journaledAt }))
  }

  /**
   * Journals updates, and in the same transaction the words that they would lose. Another device keeps those of
   * its own authors.
   */
  #journal(
    connection: Connection,
    live: LiveChapterDocument,
    mutations: readonly ChapterMutation[],
  ): JournaledMutation[] {
    const { chapterId } = live
    const now = this.env.now()
    const doc = journaledDocument(connection, live)
    keepSettledText(connection, chapterId, doc)
    const own = (updateBytes: Uint8Array): OwnMutation => ({
      source: 'local',
      clientUpdateId: this.env.uuid(),
      updateBytes,
    })
    const written = [...standInsForLost(doc, mutations).map(own), ...mutations]
    const homeless = bringBackHomelessText(
      doc,
      written.filter(({ source }) => source !== 'remote').map(({ updateBytes }) => updateBytes),
    )
    const all: OwnMutation[] = homeless ? [{ ...own(homeless), isForEveryone: true }, ...written] : written
    // What an author types is told in their next pause.
    if (all.some(({ source, isForEveryone }) => source !== 'local' || isForEveryone))
      noteProse(connection, chapterId)
    return all.map((mutation) => {
      const commit = { ...mutation, chapterId, updateHash: sha256(mutation.updateBytes), now }
      return { mutation, row: commitChapterUpdateRows(connection, commit, this.env) }
    })
  }

  /**
   * What the document holds already changes nothing, so that the assistant's edits are not refused for it, and what others
   * wrote counts toward nobody's day here.
   */
  takeInCloudPage(chapterId: string, page: CloudPage, mayWrite: () => void): Promise<boolean> {
    return this.withLease(chapterId, () =>
      this.runOnQueue(chapterId, async (live) => {
        // The author's own words, before those of others come between them.
        if (this.isDirty(chapterId) && mayChange(live.doc, page.updates))
          await this.storeNow(live, { ...this.pendingCheckpointTags(chapterId), accounting: true })
        const journaled = await this.db.writeTransaction((connection) => {
          mayWrite()
          return this.#journalCloudPage(connection, live, page)
        }, 'streamed')
        await this.#takeIn(live, journaled)
        if (journaled.length > 0)
          await this.storeNow(this.liveDocument(chapterId) ?? live, { accounting: false })
        return journaled.length > 0
      }),
    )
  }

  addWordsOfOthers(chapterId: string, updates: readonly Uint8Array[]): Promise<void> {
    return this.withLease(chapterId, () =>
      this.runOnQueue(chapterId, async (live) => {
        if (this.isDirty(chapterId))
          await this.storeNow(live, { ...this.pendingCheckpointTags(chapterId), accounting: true })
        const news = updates.filter((update) => !holds(live.doc, update))
        if (news.length === 0) return
        const mutations = news.map((updateBytes): OwnMutation => ({
          source: 'local',
          isForEveryone: true,
          clientUpdateId: this.env.uuid(),
          updateBytes,
        }))
        await this.#commitAll(live, mutations)
        await this.storeNow(this.liveDocument(chapterId) ?? live, { accounting: false })
      }),
    )
  }

  #journalCloudPage(connection: Connection, live: LiveChapterDocument, page: CloudPage): JournaledMutation[] {
    const { chapterId } = live
    if (!isLiveChapter(connection, chapterId)) throw new ChapterDeletedError()
    const doc = journaledDocument(connection, live)
    if (hasLostWords(connection, chapterId, doc, page)) forgetCloudTexts(connection, chapterId, this.env)
    beginInCloud(connection, chapterId, doc, this.env)
    const changes = takeInCloudPage(connection, chapterId, doc, page, this.env)
    const now = this.env.now()
    return changes.map(({ bytes, isRescue }) => {
      const mutation: OwnMutation = {
        source: isRescue ? 'local' : 'remote',
        isForEveryone: true,
        clientUpdateId: this.env.uuid(),
        updateBytes: bytes,
      }
      const commit = { ...mutation, chapterId, updateHash: sha256(bytes), now }
      return { mutation, row: commitChapterUpdateRows(connection, commit, this.env) }
    })
  }

  readOwedToCloud(chapterId: string): Promise<UnsettledUpdate[]> {
    return this.withLease(chapterId, () =>
      this.runOnQueue(chapterId, (live) =>
        // Should a power cut take this back, the same words go once more under another key, and change nothing.
        this.db.writeTransaction((connection) => {
          if (!isLiveChapter(connection, chapterId)) throw new ChapterDeletedError()
          beginInCloud(connection, chapterId, journaledDocument(connection, live), this.env)
          mergeOwedUpdates(connection, chapterId, this.env)
          return listUnsettled(connection, chapterId)
        }, 'streamed'),
      ),
    )
  }

  readSnapshot(chapterId: string): Promise<{ bytes: Uint8Array; cursor: string } | undefined> {
    return this.withLease(chapterId, () =>
      this.runOnQueue(chapterId, (live) =>
        this.db.read((connection) => {
          const cursor = findSettledCursor(connection, chapterId)
          if (cursor === undefined || !isLiveChapter(connection, chapterId)) return undefined
          return { cursor, bytes: Y.encodeStateAsUpdate(journaledDocument(connection, live)) }
        }),
      ),
    )
  }

  /**
   * Answers the whole document for an editor that opens it, and calls `onReady` in the same moment: what was
   * written before is in the document, and what comes after has to reach the editor in another way.
   */
  async openOnQueue(live: LiveChapterDocument, onReady: () => void): Promise<Uint8Array> {
    if (!this.isLiveChapter(live.chapterId)) throw new ChapterDeletedError()
    const updateBytes = live.isBlank
      ? emptyChapterYjsState(live.chapterId)
      : !live.isWhole && applyProseDelta(live.encodeState(), mendBody)
    if (updateBytes)
      await this.commitOnQueue(live, { source: 'local', clientUpdateId: this.env.uuid(), updateBytes })
    onReady()
    return live.encodeState()
  }

  /** Whether the chapter is there and not deleted. */
  isLiveChapter(chapterId: string): boolean {
    return this.db.read((connection) => isLiveChapter(connection, chapterId))
  }

  /** Resolves when the chapter's text is here, and rejects when it cannot be had. */
  awaitText(chapterId: string, use?: TextUse): Promise<void> {
    return awaitChapterTexts(this.db, [chapterId], use)
  }

  async getLiveBody(chapterId: string): Promise<LiveChapterBody> {
    await this.awaitText(chapterId)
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

  async readProse(chapterId: string): Promise<ChapterProse> {
    await this.awaitText(chapterId)
    const { plainText, wordCount, bodyRevision } =
      this.db.read((connection) => readStoredText(connection, chapterId)) ??
      (await this.getLiveBody(chapterId))
    return { text: proseOf(plainText), wordCount, bodyRevision }
  }

  /** The revision of the text that the document holds. A commit whose update is still on its way does not count. */
  #revisionOf(live: LiveChapterDocument): number {
    return this.db.read((connection) => {
      const missing = live.awaitedUpdates.filter((id) => isJournaled(connection, id))
      return getBodyRevision(connection, live.chapterId) - missing.length
    })
  }

  storeLiveBody(chapterId: string): Promise<number> {
    return this.withLease(chapterId, async () => {
      const { bodyRevision } = await this.getLiveBody(chapterId)
      await this.checkpointOnQueue(chapterId, { ...this.pendingCheckpointTags(chapterId), accounting: true })
      return bodyRevision
    })
  }

  /** The update that a prose edit would be, and what the chapter says with it. Writes nothing. */
  prepareProseDelta(
    chapterId: string,
    input: ProseChange,
    guardRevision?: number,
  ): Promise<{ updateBytes: Uint8Array; written: ChapterProjection }> {
    return this.runOnQueue(chapterId, (live) => {
      if (guardRevision !== undefined) assertBodyRevision(chapterId, guardRevision, this.#revisionOf(live))
      let written: ChapterProjection | undefined
      const delta = applyProseDelta(live.encodeState(), (body) => {
        if ('content' in input) replaceContent(body, input.content)
        else if (input.mode === 'append') appendProse(body, input.text)
        else replaceProse(body, input.text)
        written = readBody(body)
      })
      return { updateBytes: delta.length > 0 ? delta : EMPTY_UPDATE, written: written! }
    })
  }

  applyProseEdit(chapterId: string, input: ProseEditInput): Promise<ChapterCommitAck> {
    return this.withLease(chapterId, async () =>
      this.mutateChapter(chapterId, (await this.#prepareProseEdit(chapterId, input)).edit),
    )
  }

  async #prepareProseEdit(chapterId: string, input: ProseEditInput) {
    await this.awaitText(chapterId)
    const { writer = 'assistant', expectedBodyRevision, deviceId: editingSessionId } = input
    const { updateBytes, written } = await this.prepareProseDelta(chapterId, input, expectedBodyRevision)
    const edit: OwnMutation = {
      source: writer === 'assistant' ? 'ai' : 'local',
      isForEveryone: true,
      clientUpdateId: this.env.uuid(),
      updateBytes,
      editingSessionId,
      expectedBodyRevision,
    }
    return { edit, written }
  }

  applyProseEditInTransaction<T>(
    chapterId: string,
    input: ProseEditInput,
    run: (committer: ProseCommitter) => Promise<T>,
  ): Promise<T> {
    return this.withLease(chapterId, async () => {
      const { edit, written: after } = await this.#prepareProseEdit(chapterId, input)
      let journaled: JournaledMutation[] | undefined
      const commit = (connection: Connection) => {
        if (journaled)
          throw new Error(`Prose edit for chapter ${chapterId} was committed twice by its caller.`)
        const live = this.liveDocument(chapterId)
        if (!live) throw new ChapterDeletedError()
        journaled = this.#journal(connection, live, [edit])
        // This commit is not on the chapter's queue: until the updates are applied, no checkpoint may count them.
        for (const { mutation, row } of journaled) live.awaitCommit(mutation.clientUpdateId, row.localSeq)
        const written = journaled.find(({ mutation }) => mutation === edit)
        if (!written) throw new Error('A commit answers every update.')
        return written.row
      }
      const outcome = await run({ commit, written: after }).then(
        (result) => ({ result }),
        (error: unknown) => ({ error }),
      )
      if (journaled) await this.#followCommit(chapterId, journaled)
      if ('error' in outcome) throw outcome.error
      if (!journaled)
        throw new Error(`Prose edit for chapter ${chapterId} was never committed by its caller.`)
      return outcome.result
    })
  }

  /** Brings the document to where the caller's transaction has left the journal, whichever way it ended. */
  async #followCommit(chapterId: string, journaled: readonly JournaledMutation[]): Promise<void> {
    const ids = journaled.map(({ mutation }) => mutation.clientUpdateId)
    // Whoever gave up here would report words as refused that the journal keeps, and they would be written twice.
    const stays = await withCommitRetry(
      async () => this.db.read((connection) => ids.every((id) => isJournaled(connection, id))),
      this.env,
      () => this.db.getLifecycle() !== 'closed',
    )
    if (!stays) {
      for (const id of ids) this.liveDocument(chapterId)?.settleCommit(id)
      return
    }
    await this.runOnQueue(chapterId, (live) => this.#takeIn(live, journaled))
  }

  /** Brings journaled updates into the document and to everyone who waits for them. */
  async #takeIn(live: LiveChapterDocument, journaled: readonly JournaledMutation[]): Promise<void> {
    for (const { mutation, row } of journaled) {
      await this.#applyCommitted(this.liveDocument(live.chapterId) ?? live, mutation, row.localSeq)
      this.#afterCommit(live, mutation, row)
    }
  }

  async #applyCommitted(
    live: LiveChapterDocument,
    { updateBytes, clientUpdateId }: Pick<ChapterMutation, 'updateBytes' | 'clientUpdateId'>,
    localSeq: number,
  ): Promise<void> {
    try {
      live.apply(updateBytes, localSeq)
      live.settleCommit(clientUpdateId)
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

/** The chapter as the journal has it: what another writer has just committed may still be on its way into `live`. */
function journaledDocument(connection: Connection, live: LiveChapterDocument): Y.Doc {
  const missing = listJournalAfter(connection, live.chapterId, live.lastAppliedLocalSeq)
  if (missing.length === 0) return live.doc
  return documentOf(live.encodeState(), ...missing.map(({ updateBytes }) => updateBytes))
}
