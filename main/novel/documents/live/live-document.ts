import * as Y from 'yjs'
import { bodyOf, type ChapterProjection, isWhole, readBody } from '../../../../shared/document/index.ts'
import { localWordCount } from '../../../../shared/text/index.ts'

/**
 * The one copy of a chapter in memory that everyone shares. It holds the stored state and every journaled
 * update up to `lastAppliedLocalSeq`; whatever folds or uploads the document counts on that number.
 */
export class LiveChapterDocument {
  readonly chapterId: string
  readonly doc: Y.Doc
  /** The size of the whole state, as last seen and grown by every update since. */
  encodedBytes: number
  /** It was loaded with updates that the stored text does not show. */
  readonly isAheadOfStore: boolean
  #highestSeq: number
  /**
   * Committed by someone else's transaction and not in the document yet: numbers by the ids of the updates, since
   * a transaction that is taken back frees its number for another update.
   */
  readonly #awaited = new Map<string, number>()
  /** The words of each top-level block, as long as nobody changes it. */
  readonly #words = new WeakMap<Y.XmlText, number>()

  constructor(
    chapterId: string,
    doc: Y.Doc,
    loaded: { lastAppliedLocalSeq: number; encodedBytes: number; isAheadOfStore: boolean },
  ) {
    this.chapterId = chapterId
    this.doc = doc
    this.encodedBytes = loaded.encodedBytes
    this.isAheadOfStore = loaded.isAheadOfStore
    this.#highestSeq = loaded.lastAppliedLocalSeq
    const root = bodyOf(doc)
    doc.on('afterTransaction', ({ changed }: Y.Transaction) => {
      for (const type of changed.keys()) this.#forgetWords(root, type)
    })
  }

  get lastAppliedLocalSeq(): number {
    return this.#awaited.size === 0
      ? this.#highestSeq
      : Math.min(this.#highestSeq, Math.min(...this.#awaited.values()) - 1)
  }

  /** The ids of updates that may be committed and are not in the document yet. */
  get awaitedUpdates(): string[] {
    return [...this.#awaited.keys()]
  }

  /** Holds the number below an update whose commit is under way outside of the chapter's queue. */
  awaitCommit(clientUpdateId: string, localSeq: number): void {
    this.#awaited.set(clientUpdateId, localSeq)
  }

  /** That update is in the document now, or its commit came to nothing. */
  settleCommit(clientUpdateId: string): void {
    this.#awaited.delete(clientUpdateId)
  }

  /** Waits on for what the document before this one waited for, unless it was loaded. */
  takeAwaited(before: LiveChapterDocument): void {
    for (const [id, localSeq] of before.#awaited) {
      if (localSeq > this.#highestSeq) this.#awaited.set(id, localSeq)
    }
  }

  /** Takes in a journaled update. */
  apply(updateBytes: Uint8Array, localSeq: number): void {
    Y.applyUpdate(this.doc, updateBytes)
    this.encodedBytes += updateBytes.byteLength
    this.#highestSeq = Math.max(this.#highestSeq, localSeq)
  }

  /** Whether the document holds what the update continues. An update that came too early shows nothing. */
  holdsBaseOf(updateBytes: Uint8Array): boolean {
    const { structs, ds } = Y.decodeUpdate(updateBytes)
    const ends = new Map<number, number>()
    const endOf = (client: number) => ends.get(client) ?? Y.getState(this.doc.store, client)
    for (const { id, length } of structs) {
      const end = endOf(id.client)
      if (id.clock > end) return false
      ends.set(id.client, Math.max(end, id.clock + length))
    }
    for (const [client, deletions] of ds.clients) {
      if (deletions.some(({ clock, len }) => clock + len > endOf(client))) return false
    }
    return true
  }

  /** Whether there is not even an empty paragraph. */
  get isBlank(): boolean {
    return this.doc.store.clients.size === 0
  }

  /** Whether an editor may open the document as it is. */
  get isWhole(): boolean {
    return isWhole(bodyOf(this.doc))
  }

  encodeState(): Uint8Array {
    const state = Y.encodeStateAsUpdate(this.doc)
    this.encodedBytes = state.byteLength
    return state
  }

  /** What a replica lacks that held `stateVector` at some time. */
  changesSince(stateVector: Uint8Array): Uint8Array {
    return Y.encodeStateAsUpdate(this.doc, stateVector)
  }

  encodeStateVector(): Uint8Array {
    return Y.encodeStateVector(this.doc)
  }

  read(): ChapterProjection {
    return readBody(bodyOf(this.doc), (block, text) => {
      let words = this.#words.get(block)
      if (words === undefined) this.#words.set(block, (words = localWordCount(text)))
      return words
    })
  }

  #forgetWords(root: Y.XmlText, changed: unknown): void {
    let type = changed
    while (type instanceof Y.AbstractType && type.parent !== root) type = type.parent
    if (type instanceof Y.XmlText) this.#words.delete(type)
  }
}
