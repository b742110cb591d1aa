/*
 * Japanese texts for the author's note published beside a chapter and for the reminder of where to
 * resume writing.
 */
import type { notes as source } from '../zh-CN/notes.ts'

/**
 * The {text} slot sits inside 「」, so the value should come without quotes of its own.
 */
export const notes = {
  'editor.authorNote.label': '作者コメント',
  'editor.authorNote.placeholder': '読者に伝えたいこと',
  'editor.authorNote.hint': '章と一緒に公開され、本文には入りません。',
  'editor.authorNote.loadFailed': '作者コメントを読み込めませんでした。',
  'editor.authorNote.saveFailed': 'まだ章に保存されていません。ここに残してあります。',
  'editor.authorNote.other': 'ここにはこうも書かれていました：「{text}」',
  'product.resume.title': '次に書くところ',
  'product.resume.placeholder': '次はどこから書きますか？',
  'product.resume.scope': '作品全体で一つ。開くとすぐ目に入ります。',
  'product.resume.saved': '保存済み',
  'product.resume.save': '保存',
} satisfies Record<keyof typeof source, string>
