// What a novel is about: its people, places, things, groups, rules and events.

import type { AssetTypedDetail, AssetTypedDetailPatch, EventDetail } from './asset-details.ts'
import type { RelationSummary, SourceChapter } from './ledger.ts'

export const ASSET_TYPES = ['character', 'location', 'item', 'faction', 'rule', 'event', 'custom'] as const
export type AssetType = (typeof ASSET_TYPES)[number]

/** As the models are told; pages have their own texts. */
export const ASSET_TYPE_LABELS: Record<AssetType, string> = {
  character: '人物',
  location: '地点',
  item: '道具',
  faction: '组织',
  rule: '法则',
  event: '事件',
  custom: '自定义',
}

/** Supporting, important background, core storyline. */
export const ASSET_IMPORTANCES = [1, 3, 5] as const
export type AssetImportance = (typeof ASSET_IMPORTANCES)[number]

export const ASSET_SCOPES = ['project', 'global'] as const
export type AssetScope = (typeof ASSET_SCOPES)[number]

/** Whether a novel has made an asset its own or only uses it. */
export const ASSET_LINK_TYPES = ['owned', 'linked'] as const
export type AssetLinkType = (typeof ASSET_LINK_TYPES)[number]

export interface AssetSummary {
  id: string
  /** Empty when the asset belongs to no novel. */
  projectId: string
  type: AssetType
  name: string
  tags: string[]
  relationCount: number
  /** Of the chapter that mentioned it last; empty when none does. */
  recentChapterTitle: string
  chapterMentionCount: number
  scope: AssetScope
  importance: AssetImportance
  updatedAt: number
  coverImage?: string
  /** Its first `MAX_LISTED_SETTING_CHARS` characters in lists, all of it in an `AssetDetail`. */
  coreSetting?: string
}

export interface AssetMention {
  id: string
  projectId: string
  chapterId: string
  chapterTitle: string
  mentionText: string | null
  textRangeStart: number | null
  textRangeEnd: number | null
  createdAt: number
}

export interface AssetStateChange {
  id: string
  projectId: string
  assetId: string
  facet: string
  action: 'set' | 'clear'
  value: string | null
  createdAt: number
  sourceChapter: SourceChapter | null
}

/** Whoever notes several names in one line sets them apart by one of these. */
export const ALIAS_SEPARATORS = /[,，、/|]/

export interface AssetDetail extends AssetSummary {
  coreSetting: string
  supplementarySettings: string
  metadata: Record<string, string>
  /** By what other names the chapters may call it. */
  aliases: string[]
  relations: RelationSummary[]
  mentions: AssetMention[]
  relatedAssets: AssetSummary[]
  typedDetail: AssetTypedDetail
  stateChanges: AssetStateChange[]
}

export type AssetMatchReason =
  | 'exact_name'
  | 'contained_in_text'
  | 'text_contained_in_name'
  | 'exact_alias'
  | 'tag_match'
  | 'already_mentioned'

/** An asset that a text seems to speak of. */
export interface AssetMatchCandidate {
  asset: AssetSummary
  score: number
  reasons: AssetMatchReason[]
  /** The words of the text that speak of it. Empty, without a range, when the chapter only mentions it elsewhere. */
  matchedText: string
  /** Places in the text as it was given. */
  textRangeStart: number | null
  textRangeEnd: number | null
}

export interface AssetGraphNode {
  id: string
  projectId: string
  type: AssetType
  name: string
  isCenter: boolean
  /** Steps from the centre. */
  depth: number
}

export interface AssetRelationshipGraph {
  centerAssetId: string
  depth: number
  nodes: AssetGraphNode[]
  edges: RelationSummary[]
  /** Whether there is more around the centre than the graph shows. */
  truncated: boolean
}

/** An event in the order of the story's own time, or in the order in which the chapters tell it. */
export interface TimelineEvent extends AssetSummary {
  eventDetail: EventDetail
}

export interface EventPlace {
  id: string
  occurredAtSort: number
}

export interface AssetRequests {
  assetList: { input: ListAssetsInput; result: AssetSummary[] }
  /** The ids of those that `assetList` would answer, for who has their rows already. */
  assetFind: { input: ListAssetsInput; result: string[] }
  /** `projectId` says from which novel one looks at an asset that belongs to none. */
  assetGet: { input: { id: string; projectId?: string }; result: AssetDetail | null }
  assetCreate: { input: CreateAssetInput; result: AssetDetail }
  assetUpdate: { input: UpdateAssetInput; result: AssetDetail }
  assetDelete: { input: { id: string }; result: { ok: true } }
  assetMentionCreate: { input: CreateAssetMentionInput; result: { id: string; created: boolean } }
  /** Of all that a novel can speak of, for whoever finds them in its text. */
  assetNameList: { input: { projectId: string }; result: AssetNames[] }
  assetMatchText: { input: MatchAssetsInput; result: AssetMatchCandidate[] }
  assetGraphGet: { input: AssetGraphInput; result: AssetRelationshipGraph }
  assetTimelineList: {
    input: { projectId: string; orderBy?: 'chronology' | 'reveal'; limit?: number; offset?: number }
    result: TimelineEvent[]
  }
  /** Gives events their places in the story's own time, all of them or none. */
  assetTimelineArrange: { input: { places: EventPlace[] }; result: { ok: true } }
  /** What a description speaks of, as drafts. The language is that of the instructions, not of the drafts. */
  aiAssetGenerate: {
    input: { prompt: string; projectId?: string; language?: string }
    result: { assets: AssetDraft[] }
  }
  /** One draft of what a passage says. */
  assetExtractDraft: {
    input: { projectId: string; text: string; assetType: AssetType; userInstruction?: string }
    result: AssetDraft
  }
}

/** An asset as texts speak of it. */
export interface AssetNames {
  id: string
  type: AssetType
  /** Its name, and its other names. */
  names: string[]
}

/** What a model proposes. The author changes and saves it. */
export interface AssetDraft {
  type: AssetType
  name: string
  coreSetting: string
  tags: string[]
  importance: AssetImportance
}

export interface ListAssetsInput {
  projectId?: string
  type?: AssetType
  query?: string
}

export interface CreateAssetInput {
  projectId?: string | null
  name: string
  type: AssetType
  tags?: string[]
  aliases?: string[]
  metadata?: Record<string, string>
  coreSetting?: string
  scope?: AssetScope
  linkedProjectId?: string | null
  linkType?: AssetLinkType
  importance?: AssetImportance
  coverImage?: string | null
  typedDetail?: AssetTypedDetailPatch
  initialRelations?: { targetAssetId: string; relationType: string; label?: string }[]
}

/** An absent field keeps what is stored. */
export interface UpdateAssetInput {
  id: string
  name?: string
  type?: AssetType
  tags?: string[]
  aliases?: string[]
  metadata?: Record<string, string>
  coreSetting?: string
  supplementarySettings?: string
  scope?: AssetScope
  importance?: AssetImportance
  coverImage?: string | null
  /** Also lets go of the picture itself. */
  removeCover?: boolean
  typedDetail?: AssetTypedDetailPatch
  /** The novel that the asset leaves, before it joins another one. */
  leaveProjectId?: string
  /** The novel that it joins; null takes it out of every novel. */
  linkedProjectId?: string | null
  linkType?: AssetLinkType
}

export interface CreateAssetMentionInput {
  projectId: string
  chapterId: string
  assetId: string
  mentionText?: string | null
  textRangeStart?: number | null
  textRangeEnd?: number | null
}

export interface MatchAssetsInput {
  projectId: string
  text: string
  chapterId?: string
  limit?: number
  ignoredAssetIds?: string[]
  assetTypes?: AssetType[]
}

export interface AssetGraphInput {
  centerAssetId: string
  projectId?: string
  depth?: number
  assetTypes?: AssetType[]
  relationTypes?: string[]
}
