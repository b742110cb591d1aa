import type { ChapterDocumentClosed, ChapterDocumentEvent } from '../../../../shared/document/index.ts'
import type { PushKey } from '../../../../shared/requests/index.ts'
import { noteKey } from '../../../runtime/index.ts'

/** One editor that has a chapter open. */
interface ChapterConnection {
  connectionToken: string
  windowId: string
  /** What the document held when the editor opened it, as a state vector. */
  openedAt: Uint8Array
  push(channel: PushKey, payload: unknown): void
}

interface ConnectionKey {
  chapterId: string
  connectionToken: string
}

/** Knows which windows have which chapters open, and tells them what others write there. */
export class ChapterCollabRegistry {
  readonly #chapters = new Map<string, Map<string, ChapterConnection>>()
  /** The tokens of editors that lack what was typed in another one. */
  readonly #behind = new Set<string>()

  register(chapterId: string, connection: ChapterConnection): void {
    const connections = this.#chapters.get(chapterId) ?? new Map<string, ChapterConnection>()
    this.#chapters.set(chapterId, connections.set(connection.connectionToken, connection))
  }

  unregister(chapterId: string, connectionToken: string): void {
    const connections = this.#chapters.get(chapterId)
    connections?.delete(connectionToken)
    this.#behind.delete(connectionToken)
    if (connections?.size === 0) this.#chapters.delete(chapterId)
  }

  has(chapterId: string, connectionToken: string): boolean {
    return this.#chapters.get(chapterId)?.has(connectionToken) === true
  }

  connectedChapterIds(): string[] {
    return [...this.#chapters.keys()]
  }

  /** An author's own words are not pushed to other windows: those learn of them with the next push, or ask when they get the focus. */
  noteTyping(chapterId: string, connectionToken?: string): void {
    noteKey()
    for (const token of this.#chapters.get(chapterId)?.keys() ?? []) {
      if (token !== connectionToken) this.#behind.add(token)
    }
  }

  /**
   * Hands an update to every editor of the chapter, except those of the window that made it. It may continue
   * words that one of them lacks, and would then stay unseen there; such an editor gets those as well,
   * through `changesSince`.
   */
  broadcast(
    chapterId: string,
    updateBytes: Uint8Array,
    changesSince: (stateVector: Uint8Array) => Uint8Array,
    skipWindowId?: string,
  ): void {
    for (const connection of this.#chapters.get(chapterId)?.values() ?? []) {
      if (skipWindowId !== undefined && connection.windowId === skipWindowId) continue
      const isBehind = this.#behind.delete(connection.connectionToken)
      connection.push('chapterYjsDocEvent', {
        chapterId,
        updateBytes: isBehind ? changesSince(connection.openedAt) : updateBytes,
      } satisfies ChapterDocumentEvent)
    }
  }

  /** Tells every editor of the chapter that its document has ended, and forgets them. */
  closeChapter(chapterId: string, reason: 'deleted'): ConnectionKey[] {
    const connections = [...(this.#chapters.get(chapterId)?.values() ?? [])]
    this.#chapters.delete(chapterId)
    for (const connection of connections) {
      this.#behind.delete(connection.connectionToken)
      connection.push('chapterYjsDocClosed', { chapterId, reason } satisfies ChapterDocumentClosed)
    }
    return connections.map(({ connectionToken }) => ({ chapterId, connectionToken }))
  }

  clear(): void {
    this.#chapters.clear()
    this.#behind.clear()
  }
}
