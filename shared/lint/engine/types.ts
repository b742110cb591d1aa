import type { ProjectGenre, ProjectLanguage } from '../../novel/index.ts'
import type { LintSensitivity } from '../../preferences/index.ts'

// What the prose check judges by, and what it finds. A rule never changes once it was made: what was prepared for it is
// kept with it.

export type LintSeverity = 'info' | 'warning' | 'danger'

type Numbers<Name extends string> = Readonly<Partial<Record<Name, number>>>

interface RuleOf<Threshold extends string, Gate extends string> {
  id: string
  /** The lowest sensitivity at which it speaks up. */
  tier: LintSensitivity
  severity: LintSeverity
  /** Limits that sensitivity and genre move. */
  thresholds: Numbers<Threshold>
  /** Limits that stay. */
  gates: Numbers<Gate>
  sensitivityOverrides?: Partial<Record<LintSensitivity, Numbers<Threshold>>>
  /** What every threshold is multiplied by. */
  genreWeights?: Partial<Record<ProjectGenre, number>>
}

/** Words that are told of together. */
export interface LexiconGroup {
  id: string
  category: string
  messageKey: string
  /** Says that a whole chapter is full of them. */
  densityMessageKey?: string
  terms: readonly string[]
}

export interface LexiconRule extends RuleOf<
  'clusterMinHits' | 'densityPerThousand',
  'densityMinChars' | 'densityMinHits'
> {
  kind: 'lexicon'
  /** "each" tells of every word, "cluster" only where several stand together. */
  mode: 'each' | 'cluster'
  /** Terms of Chinese that don't count where their characters belong to different words. */
  areWords?: true
  groups: readonly LexiconGroup[]
}

export interface StructureRule extends RuleOf<
  'headRepeatMinRun' | 'equalLengthMinRun' | 'modifierMinCount',
  'headRepeatMinChars' | 'equalLengthMinChars' | 'equalLengthMaxChars' | 'endingTailSentences'
> {
  kind: 'structure'
  category: string
  messageKey: string
  detector: 'expository' | 'sentence-head-repetition' | 'adjective-stack' | 'sentimental-ending'
}

export type LintRule = LexiconRule | StructureRule

/** What an author wants to hear no more of. */
export interface SuppressionSnapshot {
  categories: string[]
  terms: { category: string; term: string }[]
}

export interface LintConfig {
  sensitivity: LintSensitivity
  language?: ProjectLanguage
  genre?: ProjectGenre | null
  suppressions: SuppressionSnapshot
  /** Rules beyond the built-in ones, in their order. */
  lexicons: readonly LexiconRule[]
}

export interface LintParagraphInput {
  /** Comes back with what was found. */
  key: string
  text: string
  /** Whether the chapter ends with it. */
  isChapterEnd: boolean
}

export interface LintParagraphResult {
  key: string
  violations: LintViolation[]
}

/** One hint. It begins and ends in its paragraph, or in the whole text when it is about that. */
export interface LintViolation {
  ruleId: string
  category: string
  severity: LintSeverity
  start: number
  end: number
  /** The words; of a whole chapter none. */
  excerpt: string
  messageKey: string
}
