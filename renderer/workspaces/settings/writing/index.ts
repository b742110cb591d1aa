// What an author wants of their prose: the words they do without, and how much the prose check says.
export { ConsistencyReviewSettings } from './consistency-review.tsx'
export { MutedHintsSettings } from './muted-hints.tsx'
export { LintLensSettings } from './prose-check.tsx'
export { NegativeWordListSettings } from './words-to-avoid.tsx'
