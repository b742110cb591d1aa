/** A row of a novel as its author knows it. */
export interface NamedRow {
  id: string
  /** What it is called, or how it begins. */
  title: string
  /**
   * The column with a text by which to tell it from others of that name: an asset and each of its details are called alike.
   * "project_instructions" for the writing rules, of which a novel has one text.
   */
  part: string | null
  /** The novel that it belongs to, unless it is that novel. */
  novelTitle: string | null
  createdAt: number
}

/** One text that says different things on two computers. */
export interface ConflictingText {
  /** The column that holds it. */
  column: string
  mine: string
  theirs: string
  /** It can only be taken as it is from one of them. */
  isWhole: boolean
}

export interface SyncConflictView extends NamedRow {
  /** Names what is compared here: a decision holds for nothing else. */
  evidenceId: string
  texts: ConflictingText[]
}

export const CONFLICT_CHOICES = ['local', 'remote', 'merged', 'archive'] as const

interface ConflictDecision {
  id: string
  evidenceId: string
  choice: (typeof CONFLICT_CHOICES)[number]
  /** With "merged": the texts by their columns, as a JSON object. */
  mergedJson?: string
}

/** What sync has replaced or taken away. */
export interface SyncRecoveryEntry extends NamedRow {
  /** "recover-edited", "recover-ambiguous", "conflict-deleted" or "prior-dataset-deletion"; other versions may have other words. */
  reason: string
}

/** What sync has replaced, kept for its author to look at. */
export interface SyncRecoveryView {
  title: string
  texts: { column: string; text: string }[]
}

export interface ConflictRequests {
  syncConflictList: { input: { offset?: number } | void; result: { items: NamedRow[]; total: number } }
  /** Null when there is nothing left to decide. */
  syncConflictRead: { input: { id: string }; result: SyncConflictView | null }
  syncConflictResolve: { input: ConflictDecision; result: void }
  syncRecoveryList: { input: { offset?: number; limit?: number }; result: SyncRecoveryEntry[] }
  syncRecoveryPreview: { input: { id: string }; result: SyncRecoveryView | null }
  syncRecoveryExport: { input: { id: string }; result: { saved: boolean } }
}
