/*
 * Supplies the Japanese wording for subagents, the helpers to which the assistant hands work. It
 * covers their running states and results, the messages sent to them, and the form that has one
 * write a chapter.
 */
import type { helpers as source } from '../zh-CN/helpers.ts'

/**
 * `messageClosed` differs from `messageAccepted` in that the subagent ended before reading, so the
 * message is no longer merely unread. `mayWrite` states what the user agrees to: this chapter is
 * written without asking each time, later continuations included, while other chapters and
 * settings are only read.
 */
export const helpers = {
  'ai.assistant.subagent.title': 'サブエージェント',
  'ai.assistant.subagent.open': '会話の横で作業内容を見る',
  'ai.assistant.subagent.directoryTitle': 'サブエージェント',
  'ai.assistant.subagent.statusRunning': '作業中',
  'ai.assistant.subagent.waitingParent': '回答待ち',
  'ai.assistant.subagent.resultCompleted': '完了',
  'ai.assistant.subagent.resultPartial': '一部完了',
  'ai.assistant.subagent.resultBlocked': '続行できません',
  'ai.assistant.subagent.resultFailed': '失敗',
  'ai.assistant.subagent.resultCancelled': '停止',
  'ai.assistant.subagent.statusInterrupted': '中断',
  'ai.assistant.subagent.leftBehind': '次のメッセージを送ると、AIアシスタントが続きを任せられます。',
  'ai.assistant.subagent.asksYou':
    'サブエージェントがAIアシスタントの回答を待っています。次のメッセージを送ると、AIアシスタントが先に回答します。',
  'ai.assistant.subagent.waitCollected': 'サブエージェントの結果：{count}件',
  'ai.assistant.subagent.notStopped': '停止できませんでした。もう一度お試しください。',
  'ai.assistant.subagent.messageAccepted': '未読',
  'ai.assistant.subagent.messageHandled': '確認済み',
  'ai.assistant.subagent.messageClosed': '読まれる前に終了しました',
  'ai.assistant.subagent.spawnTitle': '第{number}章をサブエージェントに書かせる',
  'ai.assistant.subagent.chapterField': '章',
  'ai.assistant.subagent.briefField': '指示',
  'ai.assistant.subagent.hasText': '{title}（本文あり）',
  'ai.assistant.subagent.hasNoText': '{title}（本文はまだありません）',
  'ai.assistant.subagent.mayWrite':
    'この章の本文を、毎回確認せずに直接書きます。後で続きを任せるときも同じです。ほかの章と設定は読むだけです。',
} satisfies Record<keyof typeof source, string>
