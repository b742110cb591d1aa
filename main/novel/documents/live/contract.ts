import type { Connection, Env } from '../../../runtime/index.ts'
import type { CheckpointTags } from './checkpoint-scheduler.ts'
import type { ChapterCommitRow, ChapterUpdateSource } from './commit.ts'

// What the chapter document service takes, answers, and asks of others.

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

export interface LiveChapterBody {
  readonly content: string
  readonly plainText: string
  readonly wordCount: number
  readonly bodyRevision: number
  readonly stateVector: Uint8Array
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
}

export interface CheckpointOptions extends CheckpointTags {
  /** Count the words that were gained or lost toward the day's goal, and note that the session edited. */
  accounting: boolean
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
