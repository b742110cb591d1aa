import { toolRow } from '../../../shared/assistant/index.ts'
import { estimateAssistantTokens, type ModelMessage } from '../../models/index.ts'
import { assistantRuntimeCopy } from '../../prompts/index.ts'
import { type NarrativeLanguage, pauseEvery } from '../../runtime/index.ts'
import { type NeutralToolCall, projectToolResult, type TranscriptItem } from '../record/index.ts'
import type { ProjectionTarget } from './provider-input.ts'

type AnswerForm = Pick<ProjectionTarget, 'language' | 'canReadResults' | 'shortened'>

interface Answers extends Pick<AnswerForm, 'language' | 'canReadResults'> {
  whole?: ModelMessage
  /** By how many bytes its result may have. */
  shortened: Map<number, ModelMessage>
}

/** What came of a settled call never changes, and stands in every request. */
const answers = new WeakMap<NeutralToolCall, Answers>()

/** What the model reads as the answer of a call: whether it took effect, what came of it, what was learnt later. */
export function toolAnswer(call: NeutralToolCall, form: AnswerForm): ModelMessage {
  const { language, canReadResults, shortened } = form
  let known = answers.get(call)
  if (known?.language !== language || known.canReadResults !== canReadResults) {
    known = { language, canReadResults, shortened: new Map() }
    answers.set(call, known)
  }
  const bytes = shortened?.get(call.instanceId)
  const message = (bytes === undefined ? known.whole : known.shortened.get(bytes)) ?? {
    role: 'tool',
    toolCallId: call.providerCallId,
    content: formatToolAnswerText(call, form),
  }
  if (bytes === undefined) known.whole = message
  else known.shortened.set(bytes, message)
  return message
}

/** Beyond this a key or a click of the author's is felt to wait; other work of the same turn comes on top. */
const MS_AT_ONCE = 10

/** Makes the answers of a long past in pieces, so that a request is then put together at once. */
export async function prepareToolAnswers(items: readonly TranscriptItem[], form: AnswerForm): Promise<void> {
  const pause = pauseEvery(MS_AT_ONCE)
  for (const item of items) {
    if (item.kind !== 'tool_step') continue
    for (const call of item.calls) estimateAssistantTokens(toolAnswer(call, form))
    await pause()
  }
}

export function formatToolAnswerText(
  call: NeutralToolCall,
  { language, canReadResults, shortened }: AnswerForm,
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
        budgetBytes: shortened?.get(instanceId) ?? toolRow(toolName)?.resultBytes,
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
