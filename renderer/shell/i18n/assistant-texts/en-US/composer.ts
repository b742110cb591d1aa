/*
 * English texts of the message field and its buttons; the compiler demands the same keys as the
 * zh-CN table has.
 */
import type { composer as source } from '../zh-CN/composer.ts'

export const composer = {
  'ai.assistant.composer.label': 'Message to the assistant',
  'ai.assistant.composer.placeholder': 'Write a message',
  'ai.assistant.composer.send': 'Send',
  'ai.assistant.composer.stop': 'Stop',
  'ai.assistant.composer.sendFailed': 'The message was not sent. Try again.',
} satisfies Record<keyof typeof source, string>
