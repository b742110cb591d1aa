/*
 * Japanese labels for the message box, its send and stop buttons, and the notice after a failed
 * send.
 */
import type { composer as source } from '../zh-CN/composer.ts'

export const composer = {
  'ai.assistant.composer.label': 'アシスタントへのメッセージ',
  'ai.assistant.composer.placeholder': 'メッセージを書く',
  'ai.assistant.composer.send': '送信',
  'ai.assistant.composer.stop': '停止',
  'ai.assistant.composer.sendFailed': '送信できませんでした。もう一度お試しください。',
} satisfies Record<keyof typeof source, string>
