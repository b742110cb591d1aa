/*
 * Holds Japanese texts shared across the program: the crash page, common buttons, general errors
 * and paging.
 */
import type { common as source } from '../zh-CN/common.ts'

/**
 * The crash text vouches only for writing already saved, not for the last words typed. Errors are
 * grouped by cause, with server as the general one. Page 3 reads 3ページ.
 */
export const common = {
  'app.crash.title': 'ページで問題が発生しました',
  'app.crash.body': '保存済みの文章は無事です。再読み込みすると続きを書けます。',
  'app.crash.reload': '再読み込み',
  'common.loading': '読み込み中',
  'common.close': '閉じる',
  'common.cancel': 'キャンセル',
  'common.retry': 'もう一度試す',
  'common.error.auth': 'もう一度サインインしてください。',
  'common.error.network': 'サーバーに接続できません。通信環境を確認して、もう一度お試しください。',
  'common.error.rateLimited': 'リクエストが多すぎます。しばらくしてからお試しください。',
  'common.error.notFound': 'この項目は見つかりません。削除された可能性があります。',
  'common.error.conflict': '内容が変更されています。更新してからもう一度お試しください。',
  'common.error.validation': '入力内容に誤りがあります。ご確認ください。',
  'common.error.provider': 'モデルサービスから応答がありません。モデル設定を確認してください。',
  'common.error.server': '問題が発生しました。しばらくしてからお試しください。',
  'common.pagination': 'ページ',
  'common.pageNumber': '{page}ページ',
  'assets.batch.previousPage': '前のページ',
  'assets.batch.nextPage': '次のページ',
} satisfies Record<keyof typeof source, string>
