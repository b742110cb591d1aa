import type { ModelMessage } from '../../models/index.ts'
import type { TranscriptItem } from '../record/index.ts'
import { recoveryInstruction } from './notices.ts'

/**
 * The messages of one request. The same transcript gives the same bytes, and a longer one begins with them. Many
 * servers refuse two answers in a row and an answer as the last message: between and behind them stands a notice.
 */
export function compileProviderInput(
  items: readonly TranscriptItem[],
  language: 'zh-CN' | 'en-US',
): ModelMessage[] {
  const messages: ModelMessage[] = []
  const goOn = (): ModelMessage => ({ role: 'user', content: recoveryInstruction(language) })
  for (const { role, text } of items) {
    if (role === 'assistant' && messages.at(-1)?.role === 'assistant') messages.push(goOn())
    messages.push({ role, content: text })
  }
  if (messages.at(-1)?.role === 'assistant') messages.push(goOn())
  return messages
}
