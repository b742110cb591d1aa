/*
 * Vietnamese texts for the assistant's message box; the type-only import of the Chinese table lets
 * the compiler compare the two key sets.
 */
import type { composer as source } from '../zh-CN/composer.ts'

export const composer = {
  'ai.assistant.composer.label': 'Tin nhắn cho trợ lý',
  'ai.assistant.composer.placeholder': 'Viết tin nhắn',
  'ai.assistant.composer.send': 'Gửi',
  'ai.assistant.composer.stop': 'Dừng',
  'ai.assistant.composer.sendFailed': 'Tin nhắn chưa gửi được. Hãy thử lại.',
} satisfies Record<keyof typeof source, string>
