/*
 * Japanese wording for the dialog that loads a manuscript and splits it into chapters, and for the
 * offer to add a sample work. The table maps flat message keys to text, and marks such as {count}
 * stay in the text as literal slots. The zh-CN table comes in as a type, so it sets which keys
 * must exist here and adds no import at run time.
 */
import type { importNovel as source } from '../zh-CN/import-novel.ts'

/**
 * The satisfies check rejects both a dropped key and an extra one, but it does not compare slots,
 * so a misspelt {encoding} still compiles. The pattern example ^第.+夜 matches a line such as 第十夜
 * and not 第十二章, the form for which the hint says to leave the field empty. The limits are plain
 * words (10 million characters, 10 MB for DOCX, 10,000 chapters) and have to be edited by hand if
 * the enforced limits change.
 */
export const importNovel = {
  'import.dialog.title': '原稿を読み込む',
  'import.dialog.pickFile': 'TXT、Markdown、DOCXのファイルを選ぶ',
  'import.dialog.changeFile': '変更',
  'import.dialog.encoding':
    '{encoding}として読み込みました。章の文字が正しくないときは、先にファイルをUTF-8で保存してください。',
  'import.dialog.lostCharacters': '読み取れない文字が{count}個あり、本文では「�」と表示されます。',
  'import.dialog.staysBehind': '斜体、リンク、画像は読み込まれません。',
  'import.dialog.titleLabel': 'タイトル',
  'import.dialog.titlePlaceholder': '仮のタイトルでもかまいません',
  'import.dialog.languageHint': '章の見つけ方が決まります。',
  'import.dialog.docxHint':
    'スタイル「見出し 1」の段落が章のタイトルになります。なければ、「第十二章」のような行がタイトルになります。',
  'import.dialog.patternLabel': '見出しの形式（正規表現）',
  'import.dialog.patternPlaceholder': '^第.+夜',
  'import.dialog.patternHint': '「第十二章」のような見出しなら空欄のままにします。',
  'import.dialog.detected': '{count}章が見つかりました',
  'import.dialog.chapterTitle': '第{index}章のタイトル',
  'import.dialog.longChapter': '長すぎて入力が遅くなります',
  'import.dialog.mergePrevious': '前の章につなげる',
  'import.dialog.leaveOut': '読み込まない',
  'import.dialog.untitledChapter': '第{index}章のタイトルを入力してください。',
  'import.dialog.cancel': 'キャンセル',
  'import.dialog.commit': '読み込む',
  'import.dialog.readFailed':
    'このファイルを読み込めませんでした。変更または移動された可能性があります。もう一度選んでください。',
  'import.dialog.unknownFormat':
    '読み込めるのはTXT、Markdown、DOCXのファイルだけです。先に原稿をそのどれかで保存してください。',
  'import.dialog.misnamed':
    'ファイルの中身が拡張子と合っていません。作成したアプリで開き、TXTかDOCXで保存し直してください。',
  'import.dialog.tooLarge':
    '原稿が大きすぎます。上限は1000万文字、DOCXファイルは10 MBです。分割するか、TXTで保存してください。',
  'import.dialog.damaged': 'ファイルが壊れていて、文章を読み取れません。壊れていないものを選んでください。',
  'import.dialog.badPattern': 'この正規表現は使えません。',
  'import.dialog.empty': 'このファイルには文章がありません。',
  'import.dialog.tooManyChapters':
    '1万を超える章が見つかりました。見出しの形式を確かめるか、原稿を分割してください。',
  'import.dialog.previewFailed': '章に分けられませんでした。しばらくしてからもう一度お試しください。',
  'import.dialog.error': '原稿を読み込めませんでした。しばらくしてからもう一度お試しください。',
  'product.sample.title': '作品の例を見る',
  'product.sample.description':
    '3章の短い作品が本棚に入ります。自由に書き換えて、いらなくなったら削除してください。',
  'product.sample.create': '作成',
} satisfies Record<keyof typeof source, string>
