import { toolRow } from '../../../shared/assistant/index.ts'
import type { ModelMessage } from '../../models/index.ts'
import { isSettled, projectToolResult, type TranscriptCall, type TranscriptItem } from '../record/index.ts'
import { recoveryInstruction, UNSETTLED_CALL } from './notices.ts'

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
  for (const item of items) {
    const role = item.kind === 'text' ? item.role : 'assistant'
    if (role === 'assistant' && messages.at(-1)?.role === 'assistant') messages.push(goOn())
    if (item.kind === 'text') messages.push({ role, content: item.text })
    else messages.push(...toolStep(item.assistantText, item.calls, language))
  }
  const last = messages.at(-1)
  // Calls without an answer are about to run.
  if (last?.role === 'assistant' && !last.toolCalls) messages.push(goOn())
  return messages
}

function toolStep(
  text: string,
  calls: readonly TranscriptCall[],
  language: 'zh-CN' | 'en-US',
): ModelMessage[] {
  const toolCalls = calls.map(({ providerCallId, toolName, argsText }) => ({
    id: providerCallId,
    type: 'function' as const,
    function: { name: toolName, arguments: argsText },
  }))
  const answers = calls.filter(isSettled).map((call): ModelMessage => ({
    role: 'tool',
    toolCallId: call.providerCallId,
    content: answerText(call, language),
  }))
  return [{ role: 'assistant', content: text || null, toolCalls }, ...answers]
}

function answerText(call: TranscriptCall, language: 'zh-CN' | 'en-US'): string {
  if (call.hasResult)
    return projectToolResult(call.result, { budgetBytes: toolRow(call.toolName)?.resultBytes })
  const { executionOutcome: outcome } = call
  const notes = UNSETTLED_CALL[language]
  return outcome === 'committed'
    ? notes.committed
    : outcome === 'not_started'
      ? notes.notStarted
      : notes.unknown
}
