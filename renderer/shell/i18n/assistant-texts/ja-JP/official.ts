/*
 * Japanese texts that separate official reports and templates from the user's own, including what
 * to show when the official ones cannot be loaded.
 */
import type { official as source } from '../zh-CN/official.ts'

/**
 * `partial` warns that some reports may be missing from a list that is still shown, whereas
 * `unavailable` means loading failed. Official templates are read-only, so `readOnly` sends the
 * user to `copy` first.
 */
export const official = {
  'official.origin': '提供元',
  'official.reports.all': 'すべてのレポート',
  'official.reports.mine': '自分のレポート',
  'official.reports.official': '公式レポート',
  'official.reports.one': '公式レポート',
  'official.reports.partial': '公式レポートの一部が表示されていない可能性があります。',
  'official.reports.unavailable':
    '公式レポートを読み込めませんでした。しばらくしてからもう一度お試しください。',
  'official.reports.openFailed':
    'この公式レポートを開けませんでした。しばらくしてからもう一度お試しください。',
  'official.templates.mine': '自分のテンプレート',
  'official.templates.official': '公式テンプレート',
  'official.templates.signIn': 'サインインすると公式テンプレートを見られます。',
  'official.templates.unavailable':
    '公式テンプレートを読み込めませんでした。しばらくしてからもう一度お試しください。',
  'official.templates.empty': '公式テンプレートはまだありません。',
  'official.templates.ofReport': 'このレポートから作った創作テンプレート',
  'official.templates.copy': '自分用にコピー',
  'official.templates.readOnly': '変更するには、先にコピーしてください。',
  'official.templates.copyFailed':
    'このテンプレートをコピーできませんでした。しばらくしてからもう一度お試しください。',
} satisfies Record<keyof typeof source, string>
