/*
 * Japanese texts for the assistant's web reading, covering fetch results, error messages and the
 * progress of a source in the report reader.
 */
import type { web as source } from '../zh-CN/web.ts'

/**
 * `pageCount` needs no word forms as in English: 1 and 4 give 1ページ and 4ページ. `errorBlocked` means
 * the address is not read at all, unlike `errorNetwork`, where connecting failed.
 */
export const web = {
  'ai.assistant.webSource.failed': '読めませんでした',
  'ai.assistant.tool.empty': '見つかりませんでした。',
  'ai.assistant.tool.webFetch.pageCount': '{count}ページ',
  'ai.assistant.tool.webFetch.errorAborted': '読み込みは中止されました。',
  'ai.assistant.tool.webFetch.errorTimeout': 'ページの応答に時間がかかりすぎました。',
  'ai.assistant.tool.webFetch.errorBlocked':
    '公開されたウェブのアドレスではないため、アシスタントは読みません。',
  'ai.assistant.tool.webFetch.errorUnsupported': 'ウェブページでもテキストでもありません。',
  'ai.assistant.tool.webFetch.errorNetwork': 'サイトに接続できませんでした。',
  'reportReader.fetch.queued': '待機中',
  'reportReader.fetch.fetching': '読み込み中',
  'reportReader.fetch.retrying': '再試行中',
  'reportReader.fetch.browser': 'ブラウザーで読み込み中',
  'reportReader.fetch.success': '読み終えました',
  'reportReader.fetch.error': '読めませんでした',
  'reportReader.fetch.cancelled': '中止しました',
} satisfies Record<keyof typeof source, string>
