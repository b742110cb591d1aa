import type { ChapterDocumentClosed, ChapterDocumentEvent } from '../../../../shared/document/index.ts'
import type { PushKey } from '../../../../shared/requests/index.ts'

/** One editor that has a chapter open. */
export interface ChapterConnection {
  connectionToken: string
  windowId: string
  push(channel: PushKey, payload: unknown): void
}

export interface ConnectionKey {
  chapterId: string
  connectionToken: string
}

/** Knows which windows have which chapters open, and tells them what others write there. */
export class ChapterCollabRegistry {
  readonly #chapters = new Map<string, Map<string, ChapterConnection>>()

  register(chapterId: string, connection: ChapterConnection): void {
    const connections = this.#chapters.get(chapterId) ?? new Map<string, ChapterConnection>()
    this.#chapters.set(chapterId, connections.set(connection.connectionToken, connection))
  }

  unregister(chapterId: string, connectionToken: string): void {
    const connections = this.#chapters.get(chapterId)
    connections?.delete(connectionToken)
    if (connections?.size === 0) this.#chapters.delete(chapterId)
  }

  has(chapterId: string, connectionToken: string): boolean {
    return this.#chapters.get(chapterId)?.has(connectionToken) === true
  }

  connectedChapterIds(): string[] {
    return [...this.#chapters.keys()]
  }

  /** Hands an update to every editor of the chapter, except those of the window that made it. */
  broadcast(chapterId: string, updateBytes: Uint8Array, skipWindowId?: string): void {
    for (const connection of this.#chapters.get(chapterId)?.values() ?? []) {
      if (skipWindowId !== undefined && connection.windowId === skipWindowId) continue
      connection.push('chapterYjsDocEvent', { chapterId, updateBytes } satisfies ChapterDocumentEvent)
    }
  }

  /** Tells every editor of the chapter that its document has ended, and forgets them. */
  closeChapter(chapterId: string, reason: 'deleted'): ConnectionKey[] {
    const connections = [...(this.#chapters.get(chapterId)?.values() ?? [])]
    this.#chapters.delete(chapterId)
    for (const connection of connections) {
      connection.push('chapterYjsDocClosed', { chapterId, reason } satisfies ChapterDocumentClosed)
    }
    return connections.map(({ connectionToken }) => ({ chapterId, connectionToken }))
  }

  clear(): void {
    this.#chapters.clear()
  }
}
