import { splitSentences } from '../../text/index.ts'
import { runLexiconOnChapter, runLexiconOnParagraph } from './lexicon.ts'
import { findQuoteSpans } from './quotes.ts'
import { AI_FLAVOR_RULES } from './rules.ts'
import { type LintContext, runStructureRule } from './structure.ts'
import { isRuleActive } from './thresholds.ts'
import type { LintConfig, LintParagraphInput, LintParagraphResult, LintRule, LintViolation } from './types.ts'

/** The rules that speak up under this configuration, in their order. The built-in ones know Chinese alone. */
export function activeRules(config: LintConfig): LintRule[] {
  const { language = 'zh-CN', lexicons, suppressions } = config
  const muted = new Set(suppressions.categories)
  return [...(language === 'zh-CN' ? AI_FLAVOR_RULES : []), ...lexicons].filter((rule) => {
    const categories = rule.kind === 'lexicon' ? rule.groups.map(({ category }) => category) : [rule.category]
    return isRuleActive(rule.tier, config) && categories.some((category) => !muted.has(category))
  })
}

/**
 * What there is to say about each paragraph. That depends on nothing but the paragraph, whether it ends the chapter, and
 * the configuration, so that only what has changed needs to be checked again.
 */
export function analyzeParagraphs(
  paragraphs: readonly LintParagraphInput[],
  config: LintConfig,
): LintParagraphResult[] {
  const rules = activeRules(config)
  return paragraphs.map((paragraph) => {
    const { key, text } = paragraph
    let context: LintContext | undefined
    const violations = rules.flatMap((rule) =>
      rule.kind === 'lexicon'
        ? runLexiconOnParagraph(rule, text, config)
        : runStructureRule(rule, (context ??= contextOf(paragraph)), config),
    )
    return { key, violations: violations.sort(byPosition) }
  })
}

const contextOf = ({ text, isChapterEnd }: LintParagraphInput): LintContext => ({
  text,
  isChapterEnd,
  sentences: splitSentences(text),
  quotes: findQuoteSpans(text),
})

/** What there is to say about a chapter as a whole. */
export const analyzeChapterStats = (fullText: string, config: LintConfig): LintViolation[] =>
  activeRules(config)
    .flatMap((rule) => (rule.kind === 'lexicon' ? runLexiconOnChapter(rule, fullText, config) : []))
    .sort(byPosition)

export const byPosition = (one: LintViolation, other: LintViolation): number =>
  one.start - other.start || one.end - other.end
