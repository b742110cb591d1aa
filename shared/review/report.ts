import type { RunErrorCode } from '../assistant/run-errors.ts'
import type { ChapterEndingShape, StructuralChapterEnding } from '../lint/engine/index.ts'
import type { SubmissionPlatform } from '../novel/index.ts'
import type { ConsistencyFinding } from './findings.ts'

/** "stale": the text or what the story has established is no longer what the review has read. */
export type ChapterReviewStatus = 'not_checked' | 'pending' | 'skipped' | 'failed' | 'stale' | 'completed'

/** Why a model has not reviewed a chapter, or found no beats in it. */
export type ReviewErrorCode = RunErrorCode | 'provider_response_time_limit'

export interface ChapterReviewState {
  consistencyStatus: ChapterReviewStatus
  /** Why a failed review failed; the same code as that of its notification. */
  failureReason: string | null
}

/** What a passage does to its reader. Stored: none is ever renamed. */
export const BEAT_TYPES = [
  'setup',
  'suppression',
  'payoff_facesmack',
  'payoff_reveal',
  'payoff_powerup',
  'payoff_revenge',
  'turn',
  'hook',
] as const
export type BeatType = (typeof BEAT_TYPES)[number]

export interface ChapterBeat {
  type: BeatType
  /** From 0. Empty lines count as none. */
  paragraphIndex: number
  /** The paragraph's own words. */
  quote: string
  /** One sentence, or empty. */
  note: string
}

/** A beat and where the middle of its paragraph stands in the chapter, from 0 to 1. */
export type PlacedBeat = ChapterBeat & { positionRatio: number | null }

export const DENSITY_MEASURES = [
  'dialogueRatio',
  'sentenceLengthMean',
  'paragraphLengthMean',
  'lexicalDiversityMattr',
] as const
export type DensityMeasure = (typeof DENSITY_MEASURES)[number]

/** Some paragraphs that follow each other, and how they are written. */
export interface DensityPoint extends Record<DensityMeasure, number> {
  index: number
  start: number
  end: number
  charCount: number
}

export interface DensityBand {
  mean: number
  low: number
  high: number
}

export interface NarrativeDensityCurve {
  windowChars: number
  totalChars: number
  /** None in a text that is shorter than one window. */
  points: DensityPoint[]
  /** What is usual in this chapter; null with fewer than two points. */
  bands: Record<DensityMeasure, DensityBand> | null
}

export interface LintSummary {
  total: number
  /** The most frequent first. */
  byCategory: { category: string; count: number }[]
}

type OpeningDetailKey =
  | 'hookAtChapterEnd.unannotated'
  | 'hookAtChapterEnd.unannotatedFlat'
  | 'hookAtChapterEnd.unannotatedShaped'
  | 'hookAtChapterEnd.present'
  | 'hookAtChapterEnd.elsewhere'
  | 'hookAtChapterEnd.absent'
  | 'firstTurnPosition.unannotated'
  | 'firstTurnPosition.none'
  | 'firstTurnPosition.found'
  | 'densityProfile.tooShort'
  | 'densityProfile.outside'
  | 'densityProfile.even'
  | 'totalLengthBand.neutral'
  | 'totalLengthBand.inside'
  | 'totalLengthBand.outside'

export interface OpeningCheckupItem {
  key: 'hookAtChapterEnd' | 'firstTurnPosition' | 'densityProfile' | 'totalLengthBand'
  /** Null where the whole opening is meant. */
  chapterId: string | null
  orderIndex: number | null
  status: 'info' | 'attention' | 'unavailable'
  /** A text of the page and the numbers in it. */
  detail: { key: OpeningDetailKey; params: Record<string, string> }
}

/** How the first chapters of a Chinese novel win their readers. */
export interface OpeningCheckup {
  platform: SubmissionPlatform | null
  chapterCount: number
  items: OpeningCheckupItem[]
}

/** How one chapter reads now, unsaved words included. */
export interface ChapterReport extends ChapterReviewState {
  chapterId: string
  wordCount: number
  /** The usual length, where there is one. */
  wordCountBand: { min: number; max: number } | null
  density: NarrativeDensityCurve
  /** Null for a chapter without words. */
  ending: ChapterEndingShape | StructuralChapterEnding | null
  lint: LintSummary
  /** The open ones, heaviest first. */
  findings: ConsistencyFinding[]
  /** Those of this very text. */
  beats: { model: { providerId: string; modelId: string } | null; beats: PlacedBeat[] } | null
  beatAnnotationMeta: {
    /** How much a model would read to find the beats. */
    estimatedTokens: number
    /** There are beats, but of an earlier text. */
    hasStaleAnnotation: boolean
    isTooShort: boolean
  }
  /** Only of the first chapters of a Chinese novel. */
  openingCheckup?: OpeningCheckup
}

export type BeatRefusal =
  | 'chapter_not_found'
  | 'too_short'
  | 'no_model_provider'
  | 'missing_credential'
  | 'model_failed'
  | 'persist_failed'

export type BeatAnnotationOutcome =
  | { status: 'ok'; fromCache: boolean; beatCount: number; proseHash: string }
  /** `failureReason` says why the model failed, in a code like that of a failed review. */
  | { status: 'refused'; reason: BeatRefusal; failureReason: string | null }
