import type { ChapterCommitAck, ChapterProjection } from '../../../../shared/document/index.ts'
import type { Connection, Env } from '../../../runtime/index.ts'
import type { CloudPage } from '../cloud/page.ts'
import type { UnsettledUpdate } from '../cloud/unsettled.ts'
import type { CheckpointTags } from './checkpoint-scheduler.ts'
import type { ChapterCommitRow, ChapterUpdateSource } from './commit.ts'

/**
 * What other subjects may ask of a chapter's text: `requireChapterDocumentService()` answers it. The columns of
 * `chapters` lag behind what was written; these operations never do.
 */
export interface ChapterDocuments {
  /** The text as it is now, with everything that was acknowledged before. Fails when it cannot be loaded. */
  getLiveBody(chapterId: string): Promise<LiveChapterBody>
  /** The same text as the assistant reads it. A chapter whose row has the latest word stays closed for it. */
  readProse(chapterId: string): Promise<ChapterProse>
  /**
   * Writes prose; open editors show it at once. Resolves when the edit is on the disk. With an
   * `expectedBodyRevision` that is no longer the chapter's nothing is written: `findProseBaselineConflict` finds
   * that refusal in the error.
   */
  applyProseEdit(chapterId: string, edit: ProseEditInput): Promise<ChapterCommitAck>
  /**
   * The same edit, journaled by a transaction of the caller's, so that what else the caller writes in it stays or
   * goes together with the prose. `run` opens that transaction, calls `commit` in it exactly once, and its result
   * is the answer.
   */
  applyProseEditInTransaction<T>(
    chapterId: string,
    edit: ProseEditInput,
    run: (committer: ProseCommitter) => Promise<T>,
  ): Promise<T>
  /**
   * Brings the chapter's row up to the latest word. Whoever copies the row before writing over the text expects
   * the answered revision in that write: while it passes, nothing has been written that the copy lacks.
   */
  storeLiveBody(chapterId: string): Promise<number>
}

/** What cloud sync asks of a chapter's text. */
export interface CloudTexts {
  /**
   * Takes in a page of the chapter's stream in the cloud, together with how far that was read. `mayWrite` throws in that
   * write when the page belongs to nobody any more. Answers whether the text is another one now.
   */
  takeInCloudPage(chapterId: string, page: CloudPage, mayWrite: () => void): Promise<boolean>
  /** What the cloud is owed of a chapter's text, in the order in which it is to be sent. */
  readOwedToCloud(chapterId: string): Promise<UnsettledUpdate[]>
  /**
   * The whole text as one update, which may take the place of all that the cloud has up to the cursor. Undefined while
   * anything that was written here has not come back from there.
   */
  readSnapshot(chapterId: string): Promise<{ bytes: Uint8Array; cursor: string } | undefined>
  /** Writes in a restored chapter what it lacks of the one that was deleted. To the cloud these are two. */
  addWordsOfOthers(chapterId: string, updates: readonly Uint8Array[]): Promise<void>
}

export interface LiveChapterBody {
  readonly content: string
  readonly plainText: string
  readonly wordCount: number
  readonly bodyRevision: number
  readonly stateVector: Uint8Array
}

/** A chapter's text with a line for each paragraph, and the revision to expect when it is written over. */
export interface ChapterProse {
  text: string
  wordCount: number
  bodyRevision: number
}

/** What a prose edit writes: a paragraph per line, or a whole body in the editor's own form. */
export type ProseChange = { mode: 'append' | 'replace'; text: string } | { mode: 'replace'; content: string }

export type ProseEditInput = ProseChange & {
  /** Whose words these are; the assistant's when absent. Either way every open editor gets them. */
  writer?: 'author' | 'assistant'
  expectedBodyRevision?: number
  /** The session the words are counted to. */
  deviceId?: string
}

/** Journals a prepared prose edit inside a transaction of the caller's, who calls it exactly once. */
export interface ProseCommitter {
  commit: (connection: Connection) => ChapterCommitRow
  /** What the chapter says once that is done. */
  written: Pick<ChapterProjection, 'plainText' | 'wordCount'>
}

// What the service takes from editors and the cloud, and asks of others.

export interface CheckpointOptions extends CheckpointTags {
  /** Count the words that were gained or lost toward the day's goal, and note that the session edited. */
  accounting: boolean
  /**
   * Tell every window that the text has changed. Only the checkpoint in a pause does: a reader that asks for one would
   * be told of it, and read again for as long as somebody types.
   */
  isNews?: boolean
}

export interface ChapterMutation {
  source: ChapterUpdateSource
  /** The same id and bytes again change nothing and are acknowledged again. */
  clientUpdateId: string
  updateBytes: Uint8Array
  /** The editing session to which the words are counted. */
  editingSessionId?: string
  /** The window that made the update and so need not hear of it. */
  windowId?: string
  expectedBodyRevision?: number
  /** Refuses an update whose predecessor is missing, instead of keeping it unseen until that one comes. */
  needsBase?: boolean
  /** A predecessor that is missing was lost and will never come. */
  baseIsLost?: boolean
}

/** What a checkpoint tells about the author's work, inside its own transaction. */
export interface WritingAccounts {
  applyDailyWordDelta(connection: Connection, projectId: string, delta: number, env: Env): void
  upsertEditActivity(
    connection: Connection,
    edit: { projectId: string; chapterId: string; editingSessionId: string; aiTagged: boolean },
    env: Env,
  ): void
}

/** The open editors, as those hear of them who write. */
export interface OpenEditors {
  noteTyping(chapterId: string, editingSessionId?: string): void
  broadcast(
    chapterId: string,
    updateBytes: Uint8Array,
    changesSince: (stateVector: Uint8Array) => Uint8Array,
    skipWindowId?: string,
  ): void
}

/** The editor's update continues one that has not arrived yet. */
export class EarlierUpdateMissingError extends Error {
  override name = 'EarlierUpdateMissingError'
  constructor() {
    super('An earlier update of the chapter has not arrived yet.')
  }
}
