/**
 * Chinese texts for two notes: one published with a chapter but outside its prose, and one per
 * work about where to resume.
 */
export const notes = {
  'editor.authorNote.label': '作者的话',
  'editor.authorNote.placeholder': '想对读者说的话',
  'editor.authorNote.hint': '和这一章一起发布，不进正文。',
  'editor.authorNote.loadFailed': '无法读取这段话。',
  'editor.authorNote.saveFailed': '还没存进这一章，先留在这里。',
  'editor.authorNote.other': '这里还写过：「{text}」',
  'product.resume.title': '下次接着写',
  'product.resume.placeholder': '下次从哪里写起？',
  'product.resume.scope': '整部作品一条，打开时就看得见。',
  'product.resume.saved': '已保存',
  'product.resume.save': '保存',
}
