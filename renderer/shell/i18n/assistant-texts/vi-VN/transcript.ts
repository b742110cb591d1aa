/*
 * The Vietnamese name of the conversation transcript, checked against the Chinese key.
 */
import type { transcript as source } from '../zh-CN/transcript.ts'

export const transcript = {
  'ai.assistant.transcript': 'Cuộc trò chuyện',
} satisfies Record<keyof typeof source, string>
