/*
 * Holds the Thai label for the conversation transcript.
 */
import type { transcript as source } from '../zh-CN/transcript.ts'

/**
 * The key itself has no further suffix.
 */
export const transcript = {
  'ai.assistant.transcript': 'การสนทนา',
} satisfies Record<keyof typeof source, string>
