import type { editor as source } from '../zh-CN/editor.ts'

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
} satisfies Record<keyof typeof source, string>
