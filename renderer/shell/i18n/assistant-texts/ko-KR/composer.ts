/*
 * Korean labels for writing, sending and stopping a message, plus the notice when sending fails.
 */
import type { composer as source } from '../zh-CN/composer.ts'

export const composer = {
  'ai.assistant.composer.label': 'AI 도우미에게 보낼 메시지',
  'ai.assistant.composer.placeholder': '메시지 쓰기',
  'ai.assistant.composer.send': '보내기',
  'ai.assistant.composer.stop': '멈추기',
  'ai.assistant.composer.sendFailed': '보내지 못했습니다. 다시 시도해 주세요.',
} satisfies Record<keyof typeof source, string>
