/*
 * Japanese texts for the template list, with separate messages for no templates, no search results
 * and a failed load.
 */
import type { templatePages as source } from '../zh-CN/template-pages.ts'

export const templatePages = {
  'templates.create': '新しいテンプレート',
  'templates.list.search': 'テンプレートを検索',
  'templates.list.empty':
    'テンプレートはまだありません。小説の設計を残しておけば、名前を変えるだけで次の作品が始められます。',
  'templates.list.noMatches': 'テンプレートが見つかりません。',
  'templates.list.failed': 'テンプレートを読み込めませんでした。',
} satisfies Record<keyof typeof source, string>
