// The threads of a story, what each chapter does to them, and what they owe the reader.

import type { AssetType } from './assets.ts'
import type { SourceChapter } from './ledger.ts'

export const PLOTLINE_LIFECYCLES = ['planned', 'active', 'resolved', 'abandoned'] as const
export type PlotlineLifecycle = (typeof PLOTLINE_LIFECYCLES)[number]

/** In the order in which an author should look at them. */
export const FORESHADOW_STATUSES = ['overdue', 'advancing', 'planted', 'planned', 'resolved'] as const
export type ForeshadowStatus = (typeof FORESHADOW_STATUSES)[number]

/** Any of these tags says that a plotline is there to foreshadow, in whichever language its author tags. */
export const FORESHADOWING_TAGS = ['伏笔', 'foreshadowing', '伏線', '복선', 'phục bút', 'การปูเรื่อง']

export interface Plotline {
  id: string
  projectId: string
  name: string
  /** The higher, the more the story hangs on it. */
  priority: number
  tags: string[]
  intentSummary: string | null
  expectedResolutionOutlineNodeId: string | null
  revealNotBeforeOutlineNodeId: string | null
  agentGuidance: string | null
  abandoned: boolean
  createdAt: number
  updatedAt: number
  /** Given back with a change, so that nobody writes over what they have not seen. */
  version: number
}

/** A plotline as it stands at some chapter. */
export interface PlotlineWithState extends Plotline {
  lifecycleStatus: PlotlineLifecycle
  currentState: string | null
  /** The last chapter that moved it. */
  lastEntryChapter: SourceChapter | null
  /** How many chapters moved it. */
  entryCount: number
  /** Chapters since then; 0 unless the line is active. */
  stalledChapters: number
}

/** What a chapter does to a plotline, in one word. */
export type PlotlineEffectKind = 'resolve' | 'reopen' | 'payoff' | 'setup' | 'advance' | 'touch'

export interface PlotlineMark {
  chapterOrder: number
  kind: PlotlineEffectKind
}

/** With a mark for each chapter that moved it, in the order of the book. */
export interface ListedPlotline extends PlotlineWithState {
  marks: PlotlineMark[]
}

/** The weightiest thing that happens counts. */
export function plotlineEffectKind(effect: {
  lifecycleAction: 'resolve' | 'reopen' | null
  newCurrentState: string | null
  paysOff: boolean
  opens: boolean
}): PlotlineEffectKind {
  if (effect.lifecycleAction) return effect.lifecycleAction
  if (effect.paysOff) return 'payoff'
  if (effect.opens) return 'setup'
  return effect.newCurrentState ? 'advance' : 'touch'
}

export interface ForeshadowLensRow extends PlotlineWithState {
  foreshadowStatus: ForeshadowStatus
}

export interface TimelinePromise {
  promiseRef: string
  description: string
  /** 0 when another plotline made the promise. */
  plantedChapterOrder: number
  dueChapterOrder: number | null
  /** Also when a chapter after the one asked for pays it. */
  paid: boolean
}

/** What one chapter did to a plotline. */
export interface PlotlineTimelineItem {
  effectRef: string
  plotlineId: string
  chapterId: string
  chapterTitle: string
  chapterOrder: number
  meaning: string
  newCurrentState: string | null
  lifecycleAction: 'resolve' | 'reopen' | null
  opensPromises: TimelinePromise[]
  paysOffPromises: TimelinePromise[]
  events: { eventRef: string; name: string }[]
  supportingQuote: string | null
}

export interface PlotlineAssetLink {
  plotlineId: string
  assetId: string
  assetName: string
  assetType: AssetType
  linkRole: string | null
}

/** A plotline that the assistant has found in a chapter, and on which its author has not decided yet. */
export interface PlotlineProposal {
  id: string
  projectId: string
  sourceChapterId: string
  /** Null, like its place, once the chapter is deleted. */
  sourceChapterTitle: string | null
  sourceChapterOrderIndex: number | null
  suggestedName: string
  intentSummary: string | null
  /** What the chapter means for it. */
  entrySummary: string
  entryStateAfter: string | null
  supportingQuote: string | null
  createdAt: number
}

/** `gone`: somebody has decided already. */
export type ProposalDecision = { status: 'gone' } | { status: 'applied'; plotlineId: string; entryId: string }

export type PlotlineUpdateResult =
  | { status: 'applied'; plotline: Plotline }
  | { status: 'conflict'; current: Plotline }

export type PlotlineDeleteResult = { status: 'applied' } | { status: 'conflict'; current: Plotline }

interface PlotlineFields {
  priority?: number
  tags?: string[]
  intentSummary?: string | null
  expectedResolutionOutlineNodeId?: string | null
  revealNotBeforeOutlineNodeId?: string | null
  agentGuidance?: string | null
}

export interface CreatePlotlineInput extends PlotlineFields {
  projectId: string
  name: string
}

/** An absent field keeps what is stored. */
export interface UpdatePlotlineInput extends PlotlineFields {
  id: string
  expectedVersion: number
  name?: string
  abandoned?: boolean
}

/** Without an anchor a plotline is read at the last chapter with text. */
export interface PlotlineRequests {
  plotlineList: { input: { projectId: string }; result: ListedPlotline[] }
  plotlineTimeline: {
    input: { plotlineId: string; anchorChapterId?: string | null }
    result: PlotlineTimelineItem[]
  }
  plotlineForeshadowLens: {
    input: { projectId: string; anchorChapterId?: string | null }
    result: ForeshadowLensRow[]
  }
  plotlineCreate: { input: CreatePlotlineInput; result: Plotline }
  plotlineUpdate: { input: UpdatePlotlineInput; result: PlotlineUpdateResult }
  plotlineDelete: { input: { plotlineId: string; expectedVersion: number }; result: PlotlineDeleteResult }
  plotlineAssetLink: {
    input: { plotlineId: string; assetId: string; linkRole?: string | null }
    result: { ok: true }
  }
  plotlineAssetUnlink: { input: { plotlineId: string; assetId: string }; result: { ok: true } }
  plotlineAssetListForAsset: {
    input: { assetId: string }
    result: { plotlineId: string; plotlineName: string }[]
  }
  plotlineAssetListForProject: { input: { projectId: string }; result: PlotlineAssetLink[] }
  plotlineProposalList: { input: { projectId: string }; result: PlotlineProposal[] }
  plotlineProposalAcceptAsNew: { input: { proposalId: string }; result: ProposalDecision }
  plotlineProposalAttach: { input: { proposalId: string; plotlineId: string }; result: ProposalDecision }
  plotlineProposalDiscard: { input: { proposalId: string }; result: { status: 'gone' | 'discarded' } }
}
