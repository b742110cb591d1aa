// The prose check itself. Editors have it in a worker: with the lists of words it is too large to begin a page with.
export { activeRules, analyzeChapterStats, analyzeParagraphs } from './analyze.ts'
export {
  analyzeChapterEnding,
  analyzeStructuralChapterEnding,
  type ChapterEndingShape,
  chapterSentences,
  type StructuralChapterEnding,
} from './chapter-ending.ts'
export { createLintEngine } from './create-engine.ts'
export { normalizeSuppressedTerm } from './lexicon.ts'
export { buildExcerpt, findQuoteSpans, findSpeech, type QuoteSpan } from './quotes.ts'
export { type LintRequest, type LintResponse, runLintRequest } from './run-request.ts'
export { isBannedLexiconSeedOnly } from '../words/platform-words.ts'
