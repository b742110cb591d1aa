/*
 * Words the chapter editor in Japanese: opening and deleting chapters, trouble with the disk,
 * search, and continuing with AI.
 */
import type { editor as source } from '../zh-CN/editor.ts'

/**
 * The continue entry is a button label, while its request is a full sentence addressed to the
 * assistant, so the two are worded differently. For damaged data the advice is to copy the text
 * elsewhere, not merely to keep the window open. The counter 件 fits any number, so 1 and 5
 * replacements share one form. The 30 days must agree with the trash.
 */
export const editor = {
  'editor.prose': '章の本文',
  'editor.openFailed': 'この章を開けませんでした。',
  'editor.openAgain': '開き直す',
  'editor.chapter.deletedRemotely':
    'この章は別の場所で削除されました。ここの文章はもう保存されませんが、コピーはできます。',
  'editor.chapter.empty': 'この章にはまだ本文がありません。',
  'editor.chapter.deleteConfirm': '章「{title}」を削除しますか？',
  'editor.chapter.deleteNote': '30日間ゴミ箱に残ります。',
  'editor.chapter.deleteFailed': '章を削除できませんでした。しばらくしてからもう一度お試しください。',
  'editor.footer.recoveryRequired':
    'ディスクに書き込めません。最後に書いた文章はこのウィンドウに残っています。空き容量を増やし、ウィンドウは閉じないでください。',
  'editor.footer.diskFull':
    'ディスクがいっぱいです。最後に書いた文章はこのウィンドウに残っています。空き容量を増やし、ウィンドウは閉じないでください。',
  'editor.footer.diskReadOnly':
    'データフォルダーに書き込めません。最後に書いた文章はこのウィンドウに残っています。書き込みを許可し、ウィンドウは閉じないでください。',
  'editor.footer.dataDamaged':
    'このコンピューター上のデータが壊れています。最後に書いた文章はこのウィンドウに残っています。別の場所にコピーしてから、お問い合わせください。',
  'editor.tree.resizeSidebar': '章一覧の幅',
  'editor.continueWithAi': 'AIで続きを書く',
  'editor.continueWithAi.request': 'この章の続きを書いてください。',
  'editor.platformCopy.openButton': '投稿先用にコピー',
  'editor.platformCopy.authorNote': '作者コメント',
  'editor.find.title': '章の中を検索',
  'editor.find.replacement': '置換後の語句',
  'editor.find.previous': '前の該当箇所',
  'editor.find.next': '次の該当箇所',
  'editor.find.replace': '置換',
  'editor.find.replaceAll': 'すべて置換',
  'editor.find.wholeWords': '単語全体だけを検索',
  'editor.find.none': '見つかりません',
  'editor.find.replaced': '{count}件を置換しました',
} satisfies Record<keyof typeof source, string>
