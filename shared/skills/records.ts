/** Whom a skill serves: the assistant outside of novels, that of one novel, or both. */
export const SKILL_AGENTS = ['general', 'writing'] as const
export type SkillAgent = (typeof SKILL_AGENTS)[number]

/** Shipped with the program, written by its author or the assistant, or installed from the marketplace. */
export type SkillSource = 'built_in' | 'user' | 'marketplace'

/** Skills have texts in Chinese and, where somebody has written them, in English. Every other language reads the Chinese. */
export type SkillLocale = 'zh-CN' | 'en-US'

export const SHARE_STATUSES = ['pending', 'published', 'rejected', 'removed'] as const

export interface SkillSummary {
  id: string
  /** By this the assistant and the author call it. Several may share one, and at most one of them is on. */
  name: string
  displayName: string | null
  description: string
  targetAgents: SkillAgent[]
  defaultEnabled: boolean
  enabled: boolean
  source: SkillSource
  /** The assistant is told of it and may load it by itself. */
  canAutoTrigger: boolean
  /** The author starts it with a slash. */
  canCommand: boolean
  /** Always on, and nobody's to change. */
  protected: boolean
  /** "style" marks a way of writing that a novel can take on. */
  category: string | null
  bindable: boolean
  containsUserProse: boolean
  /** Withdrawn by the marketplace: it stays to be read, but nothing uses it. */
  quarantined: boolean
  marketplaceId?: number
  marketplaceOrigin?: 'official' | 'user'
  marketplaceVersion?: number
  marketplaceAuthorLabel?: string
  sharedMarketplaceId?: number
  sharedVersion?: number
  shareStatus?: (typeof SHARE_STATUSES)[number]
}

export interface SkillReferenceText {
  name: string
  description: string
  bodyMarkdown: string
}

export interface SkillReference extends SkillReferenceText {
  position: number
}

/** How far the texts of an author's skill are on their way to other devices; absent when nothing is left to do. */
export type SkillSyncStatus = 'oversized' | 'blocked' | 'conflict' | 'waiting' | 'pending'

export interface SkillDetail extends SkillSummary {
  bodyMarkdown: string
  references: SkillReference[]
  /** Says which texts these are; whoever saves names the ones that editing began with. */
  textHash: string
  contentSyncStatus?: SkillSyncStatus
}

export interface InvocableCommand {
  name: string
  displayName: string | null
  description: string
}

/** What a novel has taken on. The skill may be missing on this device. */
export interface SkillBindingView {
  id: string
  projectId: string
  skillRefKind: SkillSource
  skillRef: string
  createdAt: number
  contentSyncStatus?: SkillSyncStatus
  skill: SkillSummary | null
  /** What its author called a skill that is deleted, or has not arrived yet. */
  missingName?: string
  /** What all skills say of themselves is too long, and this one is left out. */
  truncated: boolean
  /** A style whose text no request has room for: the assistant has to read it first. */
  isTooLong: boolean
}

export type SkillBindingResult =
  | { ok: true; bindingId: string }
  | { ok: false; reason: 'not_found' | 'not_bindable' }
  | {
      ok: false
      reason: 'budget_blocked'
      blockedBy: 'l1'
      candidateChars: number
      usedChars: number
      budgetChars: number
    }
