import { type AskQuestion, normalizeAskQuestions } from '../../../../shared/assistant/ask.ts'
import type { AssistantRunEvent } from '../../../../shared/assistant/index.ts'
import { isRecord, parsedJson } from '../../../../shared/json.ts'

type Told = Pick<AssistantRunEvent, 'eventType' | 'payload'>

/** What an earlier version has written down of a run, in today's words. */
export function readEarlierEvent({
  eventType,
  payload,
}: {
  eventType: string
  payload: Told['payload']
}): Told {
  if (eventType === 'task') return callOf(payload.event) ?? ({ eventType, payload } as unknown as Told)
  if (eventType === 'ask_requested' && payload.interactionId === undefined) {
    const interactionId = payload.interruptId ?? ''
    return { eventType, payload: { ...payload, interactionId, input: { questions: readQuestions(payload) } } }
  }
  if (eventType === 'ask_answered' && !Array.isArray(parsedJson(String(payload.answer)))) {
    // The author's words, without the question that they answer.
    return { eventType, payload: { ...payload, answer: JSON.stringify([{ answers: [payload.answer] }]) } }
  }
  return { eventType, payload } as Told
}

/** The first versions asked one question, and kept it beside the input. */
export function readQuestions(asked: Record<string, unknown>): AskQuestion[] {
  const questions = normalizeAskQuestions(asked.input)
  return questions.length > 0 ? questions : normalizeAskQuestions({ questions: [asked] })
}

/**
 * A text is written down once more at its end, perhaps behind calls that followed it. Where it began, the first versions told
 * by the time alone.
 */
export function placeText(
  event: AssistantRunEvent,
  _: number,
  journal: readonly AssistantRunEvent[],
): AssistantRunEvent {
  const { eventType, payload, sequence } = event
  const isPlaced = payload.startedSequence !== undefined || payload.stepSequence !== undefined
  if (eventType !== 'text_snapshot' || isPlaced) return event
  const next = journal.find(({ createdAt }) => createdAt > Number(payload.startedAt))
  if (!next || next.sequence >= sequence) return event
  return { ...event, payload: { ...payload, startedSequence: next.sequence - 1 } }
}

/** A call was told as a task with phases. */
function callOf(event: unknown): Told | null {
  if (!isRecord(event) || event.type !== 'tool_call') return null
  const { phase, toolCallId, toolName = '', toolInstanceId, delta, resultPreview } = event
  switch (phase) {
    case 'start':
      return { eventType: 'tool_call_started', payload: { toolCallId, toolName, orderIndex: 0 } }
    case 'args':
      return { eventType: 'tool_call_args', payload: { toolCallId, delta } }
    case 'end':
      return { eventType: 'tool_call_input_complete', payload: { toolCallId, toolInstanceId } }
    case 'executing':
      return { eventType: 'tool_call_execution_started', payload: { toolCallId, toolName, toolInstanceId } }
    case 'result': {
      const result = typeof resultPreview === 'string' ? (parsedJson(resultPreview) ?? resultPreview) : null
      return { eventType: 'tool_call_result', payload: { toolCallId, result } }
    }
    case 'error':
      return { eventType: 'tool_call_error', payload: { toolCallId, message: resultPreview ?? '' } }
    default:
      return null
  }
}
