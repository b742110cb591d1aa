/**
 * Chinese texts for the chapter editor, from opening and deleting a chapter to finding and
 * replacing words in it. The footer warnings all say that the latest writing survives only in the
 * window, so they ask the author to keep it open or, with damaged data, to copy the text elsewhere
 * first.
 */
export const editor = {
  'editor.prose': '章节正文',
  'editor.openFailed': '无法打开这一章。',
  'editor.openAgain': '重新打开',
  'editor.chapter.deletedRemotely': '这一章已在别处删除。这里的文字不再保存，但仍可复制。',
  'editor.chapter.empty': '这一章还没有正文。',
  'editor.chapter.deleteConfirm': '要删除《{title}》吗？',
  'editor.chapter.deleteNote': '它会在回收站里保留 30 天。',
  'editor.chapter.deleteFailed': '无法删除章节，请稍后重试。',
  'editor.footer.recoveryRequired':
    '磁盘暂时无法写入，刚写的内容还留在这个窗口里。请腾出磁盘空间，不要关闭窗口。',
  'editor.footer.diskFull': '磁盘已满，刚写的内容还留在这个窗口里。请腾出磁盘空间，不要关闭窗口。',
  'editor.footer.diskReadOnly':
    '数据文件夹无法写入，刚写的内容还留在这个窗口里。请允许写入该文件夹，不要关闭窗口。',
  'editor.footer.dataDamaged':
    '这台电脑上的数据已损坏，刚写的内容还留在这个窗口里。请先把它复制到别处，再联系我们。',
  'editor.tree.resizeSidebar': '调整章节栏宽度',
  'editor.continueWithAi': 'AI 续写',
  'editor.continueWithAi.request': '接着写这一章。',
  'editor.find.title': '查找本章',
  'editor.find.replacement': '替换为',
  'editor.find.previous': '上一处',
  'editor.find.next': '下一处',
  'editor.find.replace': '替换',
  'editor.find.replaceAll': '全部替换',
  'editor.find.wholeWords': '只找整个单词',
  'editor.find.none': '没有找到',
  'editor.find.replaced': '已替换：{count} 处',
}
