import type { ChapterSyncStatus } from '../sync/chapter-sync-status.ts'

/** What an editor gets when it opens a chapter. */
export interface ChapterConnectHandshake {
  /** Names this connection in everything the editor sends. */
  connectionToken: string
  /** The whole document as one update. */
  stateUpdate: Uint8Array
}

/** The update is on the disk and in the document: it survives a crash, and every later read shows it. */
export interface ChapterCommitAck {
  bodyRevision: number
  journaledAt: number
}

interface FromEditor {
  chapterId: string
  connectionToken: string
}

/** An editor stages each update, commits it, and calls it saved only then. Both may be repeated. */
export interface ChapterDocumentRequests {
  chapterYjsConnect: { input: { chapterId: string }; result: ChapterConnectHandshake }
  chapterYjsStageUpdate: {
    input: FromEditor & { clientUpdateId: string; updateBytes: Uint8Array }
    result: { clientUpdateId: string }
  }
  chapterYjsCommitUpdate: { input: FromEditor & { clientUpdateId: string }; result: ChapterCommitAck }
  chapterYjsDisconnect: { input: FromEditor; result: void }
  chapterGetSyncStatus: { input: { chapterId: string }; result: ChapterSyncStatus }
}

/** Sent to open editors when the assistant or another device has written. */
export interface ChapterDocumentEvent {
  chapterId: string
  updateBytes: Uint8Array
}

/** Sent to open editors when there is nothing left to edit. */
export interface ChapterDocumentClosed {
  chapterId: string
  reason: 'deleted'
}
