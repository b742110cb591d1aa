import type { Language } from '../text/index.ts'
import type { SkillAgent, SkillReferenceText } from './records.ts'

/** A skill that somebody offers to others. */
export interface MarketplaceSkill {
  id: number
  slug: string
  language: Language
  category: 'official' | 'user'
  description: string
  authorLabel: string
  authorIsAnonymous: boolean
  downloadCount: number
  currentVersion: number
  targetAgents: SkillAgent[]
  canAutoTrigger: boolean
  canCommand: boolean
  publishedAt: number
  /** A way of writing that a novel can take on. */
  isStyle: boolean
}

export interface MarketplaceSkillDetail extends MarketplaceSkill {
  bodyMarkdown: string
  references: SkillReferenceText[]
}

export const MARKETPLACE_ORDERS = ['downloads', 'newest'] as const

/** Whatever is absent leaves nothing out. */
export interface MarketplaceSearch {
  category?: MarketplaceSkill['category']
  language?: Language
  search?: string
  sort?: (typeof MARKETPLACE_ORDERS)[number]
  /** From 1. */
  page?: number
  size?: number
}

export interface MarketplacePage {
  skills: MarketplaceSkill[]
  total: number
  page: number
  size: number
}

/** What an author shares, as it stands with the marketplace. */
export interface SharedSkill {
  skill: MarketplaceSkill
  latestReviewStatus: 'approved' | 'rejected' | 'pending'
  rejectReason: string
  hasPendingUpdate: boolean
}

/** What has become of an installed skill's listing. */
export interface SkillUpdateStatus {
  id: number
  currentVersion: number
  hasUpdate: boolean
  removed: boolean
  /** Null while it is offered. */
  takedownReason: 'taken_down' | 'unshared' | null
}

export interface SkillLabel {
  id: string
  name: string
  displayName: string | null
}

/** What withdrawn listings have done to the skills that were installed from them. */
export interface SkillTakedown {
  /** The marketplace has taken them down, and nothing uses them. */
  quarantined: SkillLabel[]
  /** Their authors have withdrawn them: they stay, as this author's own. */
  detached: SkillLabel[]
  /** They are offered again, and so they are used again. */
  released: SkillLabel[]
}
