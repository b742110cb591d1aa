import type { AiProposal } from '../../shared/novel/index.ts'
import type { FindingType } from '../../shared/review/index.ts'
import type { SyncRunStatus } from '../../shared/sync/chapter-sync-status.ts'
import { type Connection, definePorts, type LocalDatabase } from '../runtime/index.ts'

/**
 * What the texts of chapters are needed for: to read them, to write in them, or to delete them. Another computer may never send
 * one. It can't be read, but written where no words of it are known, and always deleted: whoever has its words keeps a copy.
 */
export type TextUse = 'reading' | 'writing' | 'deletion'

/**
 * What the novels ask of subjects that come after them. Until its subject connects, a port gives the neutral
 * answer below.
 */
export interface NovelPorts {
  /** Folds the present relations and states of a novel anew: all at each start, else those that a write has touched. */
  rebuildStoryProjections(connection: Connection, projectId: string, touched?: TouchedFacts): void
  /** Before a novel goes without its author having looked at it here: keeps what no other computer has of it. */
  keepUnsentWords(connection: Connection, projectId: string): void
  /** How the last cloud sync of a chapter failed; null when it did not. */
  readChapterSyncFailure(connection: Connection, chapterId: string): SyncRunStatus | null
  /** Brings the texts of chapters from the cloud. False when they cannot be had now, or when one that is needed was never sent there. */
  pullChapterTexts(chapterIds: readonly string[], use: TextUse): Promise<boolean>
  /** What the assistant suggests on the home page. */
  listAiProposals(connection: Connection): AiProposal[]
  /** The conversations of a novel that no other one started. */
  listProjectSessionRoots(connection: Connection, projectId: string): string[]
  /** Of these the ones that have not been ended. */
  listLivingSessionRoots(connection: Connection, projectId: string): string[]
  /** Ends a conversation and all that it started: nothing of theirs is written any more. */
  revokeAndDrainSessionTree(database: LocalDatabase, sessionId: string): Promise<unknown>
  /** Takes that back, as far as they are still there. */
  reviveSessionTrees(connection: Connection, sessionIds: readonly string[]): void
  /** In the transaction that deletes the novel; throws when one of its conversations was not ended before. */
  deleteRevokedProjectSessions(connection: Connection, projectId: string): void
  /** After that transaction: what its conversations had on the disk. */
  forgetAttachments(database: LocalDatabase): Promise<void>
  purgePitchBriefsForProject(connection: Connection, projectId: string): void
  /** Keeps what a review of one chapter has found, unless the same review was recorded before. */
  recordChapterFindings(connection: Connection, review: ChapterReview): void
}

export interface TouchedFacts {
  relationRefs: string[]
  states: { assetId: string; facet: string }[]
}

export interface ChapterReview {
  projectId: string
  chapterId: string
  chapterText: string
  chapterContentHash: string
  reviewedChapterOrder: number
  /** Names everything that the review has read. */
  reviewInputHash: string
  findings: ProposedFinding[]
}

export interface ProposedFinding {
  type: FindingType
  /** From 1 to 3. */
  severity: number
  /** The words of the chapter that contradict something. */
  quote: string
  /** What they contradict, and in which chapter it stands. */
  evidence: { chapterId: string | null; note: string }
  suggestion: string
}

export const { ports: novelPorts, connect: connectNovelPorts } = definePorts<NovelPorts>({
  rebuildStoryProjections: () => {},
  keepUnsentWords: () => {},
  readChapterSyncFailure: () => null,
  pullChapterTexts: async () => true,
  listAiProposals: () => [],
  listProjectSessionRoots: () => [],
  listLivingSessionRoots: () => [],
  revokeAndDrainSessionTree: async () => {},
  reviveSessionTrees: () => {},
  deleteRevokedProjectSessions: () => {},
  forgetAttachments: async () => {},
  purgePitchBriefsForProject: () => {},
  recordChapterFindings: () => {},
})
