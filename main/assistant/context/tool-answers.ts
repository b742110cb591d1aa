import { toolRow } from '../../../shared/assistant/index.ts'
import { type NeutralToolCall, projectToolResult } from '../record/index.ts'
import { NOTES } from './notices.ts'

/** What the model reads as the answer of a call: whether it took effect, what came of it, what was learnt later. */
export function formatToolAnswerText(call: NeutralToolCall, language: 'zh-CN' | 'en-US'): string {
  const { instanceId, toolName, verdict, isAuthorAnswer, refusal, correctionNote, hasResult, result } = call
  const source = { kind: 'ask_answer', referenceId: instanceId }
  return [
    isAuthorAnswer && `[author_answer ${JSON.stringify(source)}]`,
    verdict.note && NOTES[language][verdict.note],
    hasResult && projectToolResult(result, { budgetBytes: toolRow(toolName)?.resultBytes }),
    refusal && REFUSAL[language] + refusal,
    correctionNote,
  ]
    .filter(Boolean)
    .join('\n')
}

const REFUSAL = { 'zh-CN': '作者拒绝反馈：', 'en-US': 'The author said: ' }
