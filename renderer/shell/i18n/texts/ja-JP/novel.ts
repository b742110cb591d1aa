/*
 * Japanese texts for the form that creates a work and the prompt that deletes one, with keys held
 * to the zh-CN table.
 */
import type { novel as source } from '../zh-CN/novel.ts'

/**
 * Deletion has two confirm labels, one for the work alone and one for the work with its reference
 * material. The title slot already stands inside 『』.
 */
export const novel = {
  'dashboard.createNovel.title': '新しい作品',
  'dashboard.createNovel.subtitle': 'どれもあとから変えられます。',
  'dashboard.createNovel.close': '閉じる',
  'dashboard.createNovel.titleLabel': 'タイトル',
  'dashboard.createNovel.titlePlaceholder': '仮のタイトルでもかまいません',
  'dashboard.createNovel.genreLabel': 'ジャンル',
  'dashboard.createNovel.languageLabel': '執筆する言語',
  'dashboard.createNovel.wordCountLabel': '予定の文字数',
  'dashboard.createNovel.ideaLabel': '思いつき',
  'dashboard.createNovel.submit': '作成',
  'dashboard.createNovel.createFailed': '作品を作成できませんでした。もう一度お試しください。',
  'project.delete.title': 'この作品を削除しますか？',
  'project.delete.message': '『{title}』は章ごとゴミ箱に移ります。',
  'project.delete.withAssetsLabel': '資料も削除する',
  'project.delete.withAssetsDescription': 'ほかの作品でも使っている資料は残ります。',
  'project.delete.confirm': '削除',
  'project.delete.confirmWithAssets': 'まとめて削除',
} satisfies Record<keyof typeof source, string>
