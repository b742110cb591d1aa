// The story ledger: facts, each recorded from the chapter that made it so, or from none when it always held.

/** The relation from an event to each asset that took part in it. It is stored, so pages translate it. */
export const EVENT_INVOLVED_RELATION_TYPE = '参与'

/** Holds it true, holds it possible, holds it false, has lost or never had this knowledge. */
export const CLAIM_STANCES = ['believes', 'suspects', 'rejects', 'unknown'] as const
export type ClaimStance = (typeof CLAIM_STANCES)[number]
export const isClaimStance = (value: unknown): value is ClaimStance =>
  CLAIM_STANCES.some((stance) => stance === value)

export const EVENT_AWARENESS = ['aware', 'unknown'] as const
export type EventAwareness = (typeof EVENT_AWARENESS)[number]

/** `clear` says that something no longer holds from its chapter on. */
export const LEDGER_ACTIONS = ['set', 'clear'] as const
export type LedgerAction = (typeof LEDGER_ACTIONS)[number]

export interface SourceChapter {
  id: string
  title: string
  orderIndex: number
}

/** A relation as it holds at the end of the book. */
export interface RelationSummary {
  /** Stays with the relation, however often it changes. */
  id: string
  sourceAssetId: string
  targetAssetId: string
  sourceAssetName: string
  targetAssetName: string
  relationType: string
  label: string
  description: string
  /** The chapter whose record says so; null when it always held. */
  sourceChapterId: string | null
  weight: 1
  tags: string[]
  metadata: Record<string, string>
  createdAt: number
  updatedAt: number
}

export interface RelationChange {
  id: string
  projectId: string
  relationRef: string
  sourceAssetId: string
  targetAssetId: string
  relationType: string
  action: LedgerAction
  description: string | null
  sourceChapterId: string | null
  createdAt: number
  updatedAt: number
}

/** What is so about an asset now, for the form in which the author corrects it. */
export interface AssetStateProjection {
  assetId: string
  /** The last chapter with text; 0 when there is none. */
  anchorOrderIndex: number
  entries: {
    /** The record that gave the value. */
    deltaRef: string
    facet: string
    value: string
    sourceChapter: SourceChapter | null
  }[]
}

export interface AuthorStateEdit {
  facet: string
  /** Empty says that the state has ended. */
  value: string
  /** `record` tells of a change in the story, `revise` corrects what was recorded. */
  verb?: 'record' | 'revise'
  /** Where the change happens; the last chapter with text when absent. */
  sourceChapterId?: string | null
  /** The record whose value the author saw. A later one, which they have not seen, stays as it is. */
  deltaRef?: string
}

/** One thing that a character learned, suspected, rejected or forgot. */
export interface KnowledgeEntry {
  id: string
  knowerAssetId: string
  claimRef: string
  fact: string
  stance: ClaimStance
  learnedChapterId: string | null
  learnedChapterOrder: number | null
  createdAt: number
}

/** A refused write answers "VALIDATION_FAILED" with the reason as `cause` in its details. */
export interface LedgerRequests {
  assetStateProjection: { input: { projectId: string; assetId: string }; result: AssetStateProjection }
  assetStateApplyEdits: {
    input: { projectId: string; assetId: string; entries: AuthorStateEdit[] }
    result: AssetStateProjection
  }
  assetRelationRecordChange: { input: RecordRelationInput; result: RelationChange }
  /** `sourceChapterId` names the record that the author saw; absent, the latest one is corrected. */
  assetRelationRevise: {
    input: {
      projectId: string
      relationRef: string
      sourceChapterId?: string | null
      relationType?: string
      description?: string | null
    }
    result: RelationChange
  }
  /** Takes the relation back with its whole history, as if it had never been. */
  assetRelationRetractRef: { input: { projectId: string; relationRef: string }; result: { ok: true } }

  /** `projectId` leaves out what a character that several novels share knows in the others. */
  knowledgeList: { input: { assetId: string; projectId?: string }; result: KnowledgeEntry[] }
  knowledgeCreate: {
    input: {
      projectId: string
      knowerAssetId: string
      fact: string
      stance: ClaimStance
      learnedChapterId?: string | null
    }
    result: KnowledgeEntry
  }
  knowledgeUpdate: {
    input: { id: string; fact?: string; stance?: ClaimStance; learnedChapterId?: string | null }
    result: KnowledgeEntry
  }
  knowledgeDelete: { input: { id: string }; result: { ok: true } }
}

interface RecordRelationInput {
  projectId: string
  action: LedgerAction
  /** Absent for a new relation. */
  relationRef?: string | null
  /** The ends and the type are taken from the relation when it is cleared. */
  sourceAssetId?: string
  targetAssetId?: string
  relationType?: string
  description?: string | null
  sourceChapterId?: string | null
}
