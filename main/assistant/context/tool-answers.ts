import { toolRow } from '../../../shared/assistant/index.ts'
import { assistantRuntimeCopy } from '../../prompts/index.ts'
import type { NarrativeLanguage } from '../../runtime/index.ts'
import { type NeutralToolCall, projectToolResult } from '../record/index.ts'

/** What the model reads as the answer of a call: whether it took effect, what came of it, what was learnt later. */
export function formatToolAnswerText(call: NeutralToolCall, language: NarrativeLanguage): string {
  const { instanceId, toolName, verdict, isAuthorAnswer, refusal, correctionNote, hasResult, result } = call
  const { notes, refusalReason } = assistantRuntimeCopy[language]
  const source = { kind: 'ask_answer', referenceId: instanceId }
  return [
    isAuthorAnswer && `[author_answer ${JSON.stringify(source)}]`,
    verdict.note && notes[verdict.note],
    hasResult && projectToolResult(result, { budgetBytes: toolRow(toolName)?.resultBytes }),
    refusal && refusalReason + refusal,
    correctionNote,
  ]
    .filter(Boolean)
    .join('\n')
}
