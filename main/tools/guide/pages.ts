/*
 * Builds the pages of the guide for a locale from structured articles. guideIn picks articles and
 * labels from LOCALES, rendered turns an article into Markdown blocks, and named then puts the
 * bold screen names of that locale in place of the keys in braces. Search and tools get the
 * finished pages, so what they match, cut and count is the text after that replacement.
 */
import type { Language } from '../../../shared/text/index.ts'
import type { Article, Articles, Comparison, OwnKeyGuide } from './articles/article.ts'
import { en } from './articles/en.ts'
import { zhCN } from './articles/zh-cn.ts'
import screenNames from './screen-names.json' with { type: 'json' }

export interface GuidePage {
  path: string
  title: string
  category: string
  intro: string
  content: string
}

/** The guide's own name, and the headings of steps, tips and examples. */
type Labels = readonly [title: string, steps: string, tips: string, example: string]

/**
 * Only a model reads the guide, and it answers in the author's language. So the prose stands in two languages; what counts
 * is that buttons have the names that the author sees.
 */
const LOCALES = {
  en: { articles: en, labels: ['User guide', 'Steps', 'Tips', 'Example'] },
  'zh-CN': { articles: zhCN, labels: ['使用指南', '操作步骤', '小贴士', '示例'] },
  'ja-JP': { articles: en, labels: ['使い方ガイド', '手順', 'ヒント', '例'] },
  'ko-KR': { articles: en, labels: ['사용자 가이드', '단계', '팁', '예시'] },
  'vi-VN': { articles: en, labels: ['Hướng dẫn sử dụng', 'Các bước', 'Mẹo', 'Ví dụ'] },
  'th-TH': { articles: en, labels: ['คู่มือใช้งาน', 'ขั้นตอน', 'เคล็ดลับ', 'ตัวอย่าง'] },
} satisfies Record<'en' | Exclude<Language, 'en-US'>, { articles: Articles; labels: Labels }>

export type GuideLocale = keyof typeof LOCALES
/**
 * The cast restores the literal names that Object.keys loses, and states that there is at least
 * one, which the table above ensures.
 */
export const GUIDE_LOCALES = Object.keys(LOCALES) as [GuideLocale, ...GuideLocale[]]

export interface Guide {
  title: string
  pages: GuidePage[]
}

/**
 * A guide is built at its first request and kept. Callers share the same object, so none of them
 * may change its pages.
 */
const guides = new Map<GuideLocale, Guide>()

export function guideIn(locale: GuideLocale): Guide {
  const known = guides.get(locale)
  if (known) return known
  const { articles, labels } = LOCALES[locale]
  // The pages leave as one flat list in the order of the articles, which is why each carries the
  // title of its category.
  const pages = articles.flatMap(({ title: category, sections }) =>
    sections.map((article): GuidePage => {
      // The title is not passed through named, so a key in braces would stay as it is here; titles
      // have to do without them.
      const { id: path, title, intro } = article
      // Names are filled in after rendering, so one pass covers steps, tables, tips and examples
      // alike.
      const content = named(rendered(article, labels), locale)
      return { path, title, category, intro: named(intro, locale), content }
    }),
  )
  const guide = { title: labels[0], pages }
  guides.set(locale, guide)
  return guide
}

function rendered(article: Article, [, stepLabel, tipsLabel, exampleLabel]: Labels): string {
  const { title, intro, stepsTitle = stepLabel, steps, comparison, byok, tips, example } = article
  // An optional part that is absent adds no entry at all, because an empty one would leave extra
  // blank lines in the join below.
  const blocks = [
    `# ${title}`,
    intro,
    `## ${stepsTitle}`,
    numbered(steps),
    ...(comparison ? comparisonBlocks(comparison) : []),
    ...(byok ? ownKeyBlocks(byok) : []),
    ...(tips ? [`## ${tipsLabel}`, tips] : []),
    ...(example ? [`## ${example.label ?? exampleLabel}`, example.body] : []),
  ]
  return `${blocks.join('\n\n')}\n`
}

const numbered = (steps: readonly string[]): string =>
  steps.map((step, index) => `${index + 1}. ${step}`).join('\n')

/**
 * The name of a row has become its heading, so only strength and tradeoff take a label, from
 * headings[1] and headings[2].
 */
const comparisonBlocks = ({ title, intro, headings, rows, sourceLabel = '' }: Comparison): string[] => [
  `## ${title}`,
  intro,
  ...rows.flatMap(({ name, models, strength, tradeoff, source }) => [
    `### ${name} (${models.join(', ')})`,
    `${headings[1]}: ${strength}`,
    `${headings[2]}: ${tradeoff}`,
    ...(source ? [`${sourceLabel}: ${source}`] : []),
  ]),
]

/**
 * In the quick start a link without a label of its own shows its address, and a step without href
 * stays plain text.
 */
const ownKeyBlocks = (guide: OwnKeyGuide): string[] => [
  `## ${guide.title}`,
  guide.intro,
  `### ${guide.quickStartTitle}`,
  numbered(
    guide.quickStart.map(({ text, href, linkLabel = href }) =>
      href ? `${text} [${linkLabel}](${href})` : text,
    ),
  ),
  `### ${guide.exampleTitle}`,
  guide.exampleIntro,
  guide.exampleRows.map(({ field, value, note }) => `- ${field}: ${value} — ${note}`).join('\n'),
  guide.exampleNote,
  `### ${guide.paramsTitle}`,
  guide.paramsIntro,
  guide.params.map(({ name, badge, desc }) => `- ${name}${badge ? ` (${badge})` : ''}: ${desc}`).join('\n'),
  `### ${guide.freeSourcesTitle}`,
  guide.freeSourcesIntro,
  guide.freeSources
    .map(({ name, tag, desc, linkLabel, href }) => `- ${name} (${tag}): ${desc} [${linkLabel}](${href})`)
    .join('\n'),
  `### ${guide.privacyTitle}`,
  guide.privacyNotice,
]

/**
 * A text with {a.b} gets the name stored under "a.b" between asterisks. The names for en are
 * stored as en-US. A missing name is not caught here but by the test that looks for "undefined".
 */
function named(text: string, locale: GuideLocale): string {
  const names: Record<string, string> = screenNames[locale === 'en' ? 'en-US' : locale]
  return text.replace(/\{([\w.]+)\}/g, (_, key: string) => `**${names[key]}**`)
}
