import type { ToolName } from '../assistant/index.ts'
import type { Language } from '../text/index.ts'
import type {
  MarketplacePage,
  MarketplaceSearch,
  MarketplaceSkillDetail,
  SharedSkill,
  SkillUpdateStatus,
} from './marketplace.ts'
import type {
  InvocableCommand,
  SkillAgent,
  SkillBindingResult,
  SkillBindingView,
  SkillDetail,
  SkillLocale,
  SkillReferenceText,
  SkillSummary,
} from './records.ts'

export interface SkillDraft {
  name: string
  displayName?: string
  description: string
  bodyMarkdown: string
  targetAgents: SkillAgent[]
  /** On unless it says otherwise. */
  canAutoTrigger?: boolean
  canCommand?: boolean
  enabled?: boolean
  references?: SkillReferenceText[]
  category?: string
  containsUserProse?: boolean
}

/** An absent field keeps what is stored. */
export interface SkillChange {
  id: string
  enabled?: boolean
  targetAgents?: SkillAgent[]
  description?: string
  bodyMarkdown?: string
  displayName?: string
  containsUserProse?: boolean
  /** The whole set. */
  references?: SkillReferenceText[]
  /** Of the texts that editing began with: where others stand by now, nothing is written. */
  textHash?: string
  /** Of the texts that the author has seen. */
  locale?: SkillLocale
}

export interface InstalledSkill {
  installed: SkillDetail
  /** Too much is on, so this one is off. */
  budgetDeferred: boolean
}

export interface SkillRequests {
  agentSkillList: { input: { locale?: Language } | void; result: SkillSummary[] }
  agentSkillGet: { input: { id: string; locale?: Language }; result: SkillDetail | null }
  /** The page makes the id, so that the same request twice makes one skill. */
  agentSkillCreate: { input: SkillDraft & { id?: string }; result: SkillDetail }
  agentSkillUpdate: { input: SkillChange; result: SkillDetail }
  agentSkillDelete: { input: { id: string }; result: { deleted: true } }
  agentSkillRestore: { input: { id: string }; result: SkillDetail }
  agentSkillListInvocableCommands: {
    input: {
      scopeType?: 'global' | 'project'
      projectId?: string | null
      /** One outside of novels may have made a novel, and then it also has the commands to write that. */
      sessionId?: string
      locale?: Language
    } | void
    result: InvocableCommand[]
  }
  /** What a skill can ask of an assistant. */
  agentSkillListTools: { input: { agent: SkillAgent }; result: ToolName[] }
  agentSkillListBindings: { input: { projectId: string; locale?: Language }; result: SkillBindingView[] }
  agentSkillBindingCount: { input: { skillId: string }; result: { count: number } }
  agentSkillBind: {
    input: { projectId: string; skillId: string; replaceBindingIds?: string[] }
    result: SkillBindingResult
  }
  agentSkillUnbind: {
    input: { projectId: string; bindingId?: string; skillId?: string }
    result: SkillBindingResult
  }

  marketplaceList: { input: MarketplaceSearch | void; result: MarketplacePage }
  marketplaceGet: { input: { id: number }; result: MarketplaceSkillDetail }
  /** Adds a skill of the marketplace, or brings one that was added up to date. */
  marketplaceDownload: { input: { id: number }; result: InstalledSkill }
  /** The same request again shares nothing twice. */
  marketplaceShare: {
    input: { id: string; language: Language; anonymous: boolean; locale?: SkillLocale }
    result: SharedSkill
  }
  /** Sends the skill as it is by now. */
  marketplaceUpdateShare: {
    input: { sharedMarketplaceId: number; locale?: SkillLocale }
    result: SharedSkill
  }
  marketplaceUnshare: { input: { sharedMarketplaceId: number }; result: { ok: true } }
  marketplaceMySkills: { input: void; result: SharedSkill[] }
  /** Also does what they ask for: every window hears of skills that were withdrawn. */
  marketplaceCheckUpdates: { input: void; result: SkillUpdateStatus[] }
}
