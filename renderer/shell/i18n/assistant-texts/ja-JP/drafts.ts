/*
 * Japanese texts for unfinished work: story record updates, half-written drafts and research notes
 * that can be continued or discarded.
 */
import type { drafts as source } from '../zh-CN/drafts.ts'

/**
 * `request`, `finish` and `finishBook` are worded as requests to the assistant, not as labels, so
 * they must stay complete instructions that make sense on their own.
 */
export const drafts = {
  'ai.assistant.drafts.title': '途中の物語の記録の更新',
  'ai.assistant.drafts.loadFailed': '未完了の更新を読み込めませんでした。',
  'ai.assistant.drafts.open': '{title}の物語の記録はまだ更新の途中です',
  'ai.assistant.drafts.askContinue': '続ける',
  'ai.assistant.drafts.request': 'この章の物語の記録の更新を終わらせてください。',
  'ai.assistant.drafts.discard': '破棄',
  'ai.assistant.drafts.confirmDiscard': '破棄する',
  'ai.assistant.drafts.discardFailed': '破棄できませんでした。もう一度お試しください。',
  'ai.assistant.drafts.showMore': 'ほか{count}件',
  'ai.assistant.drafts.showFewer': 'たたむ',
  'ai.assistant.drafts.leftTitle': '以前の途中のもの',
  'ai.assistant.drafts.left': '書きかけ：{title}',
  'ai.assistant.drafts.leftNotes': '{title}の研究ノート',
  'ai.assistant.drafts.finish': '書きかけの下書き「{title}」を読んで、仕上げてください。',
  'ai.assistant.drafts.finishBook': '「{title}」の研究ノートを読んで、本の続きを読み進めてください。',
} satisfies Record<keyof typeof source, string>
