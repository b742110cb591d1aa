/*
 * Japanese texts for importing a book to analyse and for referring to books and reports in a
 * message.
 */
import type { books as source } from '../zh-CN/books.ts'

/**
 * The book's text is not saved on the computer, so after a restart the file must be chosen again;
 * `bookHere` and `bookGone` tell these two situations apart. {count} in `length` includes
 * punctuation.
 */
export const books = {
  'ai.assistant.books.import': '本を読み込む',
  'ai.assistant.books.inMemory':
    '本文はアシスタントが読むだけで、このコンピューターには保存されません。次にアプリを開いたときは、もう一度ファイルを選んでください。',
  'ai.assistant.books.author': '著者',
  'ai.assistant.books.tooLong':
    '「{name}」は文章が長すぎて読み込めません。いくつかのファイルに分けてください。',
  'ai.assistant.books.known': 'この本は以前に読み込まれています。タイトルと著者はそのまま使います。',
  'ai.assistant.books.notInNovel': '作品についての会話では、本の分析はできません。',
  'ai.assistant.books.takeApartThere': '新しい会話で続ける',
  'ai.assistant.books.length': '{count}文字（記号込み）',
  'ai.assistant.books.several': '一度に分析できる本は1冊です。ファイルを1つだけ選んでください。',
  'ai.assistant.composer.refGroupBooks': '参考作品',
  'ai.assistant.composer.refTypeBook': '本',
  'ai.assistant.composer.refGroupReports': '研究レポート',
  'ai.assistant.composer.refTypeReport': 'レポート',
  'ai.assistant.reference.bookHere': '本文はまだあり、アシスタントは続きを読めます。',
  'ai.assistant.reference.bookGone': '本文はもうありません。もう一度ファイルを選ぶと、続きを読めます。',
} satisfies Record<keyof typeof source, string>
