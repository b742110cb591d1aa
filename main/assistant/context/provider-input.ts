import type { ModelMessage } from '../../models/index.ts'
import type { TranscriptItem, TranscriptText, TranscriptToolStep } from '../record/index.ts'
import { MARKER_TEXT, RECOVERY_INSTRUCTION, runtimeNotice, UNFINISHED_PROSE } from './notices.ts'
import { formatToolAnswerText } from './tool-answers.ts'

type RuntimeLanguage = 'zh-CN' | 'en-US'

/**
 * The messages of one request. The same transcript gives the same bytes, and a longer one begins with them. Many
 * servers refuse two answers in a row and an answer as the last message: between and behind them stands a notice.
 */
export function compileProviderInput(
  items: readonly TranscriptItem[],
  language: RuntimeLanguage,
): ModelMessage[] {
  const messages: ModelMessage[] = []
  const goOn: ModelMessage = { role: 'user', content: runtimeNotice(RECOVERY_INSTRUCTION[language]) }
  for (const item of items) {
    const encoded = encode(item, language, goOn)
    const isSecondAnswer = encoded[0]?.role === 'assistant' && messages.at(-1)?.role === 'assistant'
    messages.push(...(isSecondAnswer ? [goOn] : []), ...encoded)
  }
  const last = messages.at(-1)
  // Calls without an answer are about to run.
  return last?.role === 'assistant' && !last.toolCalls ? [...messages, goOn] : messages
}

function encode(item: TranscriptItem, language: RuntimeLanguage, goOn: ModelMessage): ModelMessage[] {
  switch (item.kind) {
    case 'text':
      return [{ role: item.role, content: formatContextText(item) }]
    case 'tool_step':
      return toolStep(item, language)
    case 'turn_marker':
      if (item.isContinued) return [goOn]
      return [{ role: 'user', content: runtimeNotice(MARKER_TEXT[language][item.terminalKind]) }]
  }
}

/** Whatever the assistant has not said itself tells where it comes from. */
export function formatContextText(item: TranscriptText): string {
  const { role, origin, text, incompleteTerminalKind } = item
  const said = incompleteTerminalKind ? `${text}\n${UNFINISHED_PROSE}` : text
  if (role === 'assistant' && origin === 'assistant') return said
  return `[message_source ${JSON.stringify({ version: 1, origin })}]\n${said}`
}

/** One answer with all its calls, then what came of them. A call that is still open has no answer: it runs next. */
function toolStep({ assistantText, calls }: TranscriptToolStep, language: RuntimeLanguage): ModelMessage[] {
  const toolCalls = calls.map(({ providerCallId, toolName, argsText }) => ({
    id: providerCallId,
    type: 'function' as const,
    function: { name: toolName, arguments: argsText },
  }))
  const answers = calls
    .filter(({ verdict }) => verdict.category !== 'open')
    .map((call): ModelMessage => {
      return { role: 'tool', toolCallId: call.providerCallId, content: formatToolAnswerText(call, language) }
    })
  return [{ role: 'assistant', content: assistantText || null, toolCalls }, ...answers]
}
