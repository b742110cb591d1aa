import type { Article, Articles } from './articles/article.ts'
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
} satisfies Record<string, { articles: Articles; labels: Labels }>

export type GuideLocale = keyof typeof LOCALES
export const GUIDE_LOCALES = Object.keys(LOCALES) as [GuideLocale, ...GuideLocale[]]

export interface Guide {
  title: string
  pages: GuidePage[]
}

const guides = new Map<GuideLocale, Guide>()

export function guideIn(locale: GuideLocale): Guide {
  const known = guides.get(locale)
  if (known) return known
  const { articles, labels } = LOCALES[locale]
  const pages = articles.flatMap(({ title: category, sections }) =>
    sections.map((article): GuidePage => {
      const { id: path, title, intro } = article
      const content = named(rendered(article, labels), locale)
      return { path, title, category, intro: named(intro, locale), content }
    }),
  )
  const guide = { title: labels[0], pages }
  guides.set(locale, guide)
  return guide
}

function rendered(article: Article, [, stepLabel, tipsLabel, exampleLabel]: Labels): string {
  const { title, intro, stepsTitle = stepLabel, steps, tips, example } = article
  const blocks = [
    `# ${title}`,
    intro,
    `## ${stepsTitle}`,
    steps.map((step, index) => `${index + 1}. ${step}`).join('\n'),
    ...(tips ? [`## ${tipsLabel}`, tips] : []),
    ...(example ? [`## ${example.label ?? exampleLabel}`, example.body] : []),
  ]
  return `${blocks.join('\n\n')}\n`
}

function named(text: string, locale: GuideLocale): string {
  const names: Record<string, string> = screenNames[locale === 'en' ? 'en-US' : locale]
  return text.replace(/\{([\w.]+)\}/g, (_, key: string) => `**${names[key]}**`)
}
