/*
 * The Japanese name of the conversation transcript, kept under a single key.
 */
import type { transcript as source } from '../zh-CN/transcript.ts'

export const transcript = {
  'ai.assistant.transcript': '会話',
} satisfies Record<keyof typeof source, string>
