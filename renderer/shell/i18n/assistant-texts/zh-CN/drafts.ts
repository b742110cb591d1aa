/**
 * Chinese texts for story-note updates left unfinished. Discarding has two labels, the second
 * asking for confirmation, and request is worded as a message to the assistant.
 */
export const drafts = {
  'ai.assistant.drafts.title': '没有完成的故事记录更新',
  'ai.assistant.drafts.loadFailed': '没能读取未完成的更新。',
  'ai.assistant.drafts.open': '{title}的故事记录还没有更新完',
  'ai.assistant.drafts.askContinue': '继续',
  'ai.assistant.drafts.request': '把这一章的故事记录更新完。',
  'ai.assistant.drafts.discard': '丢弃',
  'ai.assistant.drafts.confirmDiscard': '确定丢弃',
  'ai.assistant.drafts.discardFailed': '没有丢弃成功。请再试一次。',
  'ai.assistant.drafts.showMore': '还有 {count} 份',
  'ai.assistant.drafts.showFewer': '收起',
}
