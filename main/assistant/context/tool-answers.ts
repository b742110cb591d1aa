import { toolRow } from '../../../shared/assistant/index.ts'
import { assistantRuntimeCopy } from '../../prompts/index.ts'
import type { NarrativeLanguage } from '../../runtime/index.ts'
import { type NeutralToolCall, projectToolResult } from '../record/index.ts'
import type { ProjectionTarget } from './provider-input.ts'

const SHORTENED_RESULT_BYTES = 1024

/** What the model reads as the answer of a call: whether it took effect, what came of it, what was learnt later. */
export function formatToolAnswerText(
  call: NeutralToolCall,
  {
    language,
    canReadResults,
    shortened,
  }: Pick<ProjectionTarget, 'language' | 'canReadResults' | 'shortened'>,
): string {
  const { instanceId, toolName, isAuthorAnswer, refusal, correctionNote, hasResult, result } = call
  const { refusalReason } = assistantRuntimeCopy[language]
  const source = { kind: 'ask_answer', referenceId: instanceId }
  return [
    isAuthorAnswer && `[author_answer ${JSON.stringify(source)}]`,
    noteOn(call, language),
    hasResult &&
      projectToolResult(result, {
        instanceId: canReadResults ? instanceId : null,
        budgetBytes: shortened?.has(instanceId) ? SHORTENED_RESULT_BYTES : toolRow(toolName)?.resultBytes,
      }),
    refusal && refusalReason + refusal,
    correctionNote,
  ]
    .filter(Boolean)
    .join('\n')
}

function noteOn(
  { toolName, verdict, wasApproved, hasResult, result }: NeutralToolCall,
  language: NarrativeLanguage,
) {
  const { notes, obsoleteApproval, obsoleteDocumentApproval } = assistantRuntimeCopy[language]
  // A refusal says itself what has to be different; "call again" would speak against it.
  if (verdict.note === 'not_started' && (result as { ok?: unknown } | null | undefined)?.ok === false)
    return null
  // The program ended between the author's consent and the call, and much can have changed since.
  if (wasApproved && !hasResult && verdict.note === 'not_started')
    return toolRow(toolName)?.approval === 'by-document' ? obsoleteDocumentApproval : obsoleteApproval
  return verdict.note && notes[verdict.note]
}
