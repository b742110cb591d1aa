import { type AssistantMessage, COMPOSER_SEGMENTS_PART_TYPE } from '../../../../shared/assistant/index.ts'
import { RECEIVED_NOTICE } from '../../../../shared/research/index.ts'
import { type ComposerPart, readSegments } from '../../message/index.ts'

/** In code points, so that no character is cut in half. */
const PREVIEW_LENGTH = 80

/** A message of the author's, as the way back to it. */
export interface AuthoredTurnAnchor {
  /** From 1. */
  ordinal: number
  userMessageId: string
  runId: string
  /** The element of the message. */
  targetId: string
  preview: string
}

export const authoredTurnTargetId = (messageId: string): string => `assistant-turn-${messageId}`

export const messageText = ({ parts }: AssistantMessage): string =>
  parts.flatMap((part) => (part.type === 'text' ? part.content : [])).join('\n\n')

/** What the author has written, with what it points at. */
export function authoredParts(message: AssistantMessage): ComposerPart[] {
  const stored = message.parts.find((part) => part.type === COMPOSER_SEGMENTS_PART_TYPE)
  return readSegments(stored?.segments) ?? [{ kind: 'text', text: messageText(message) }]
}

/** `forgotten` stands for words of which only a notice is kept. */
export function projectAuthoredTurnAnchors(
  messages: readonly AssistantMessage[],
  forgotten = RECEIVED_NOTICE,
): AuthoredTurnAnchor[] {
  const runs = new Set<string>()
  return messages
    .flatMap((message) => {
      const { id, role, runId } = message
      const text = messageText(message)
      const preview = previewOf(text.replaceAll(RECEIVED_NOTICE, forgotten))
      if (role !== 'user' || !runId || !preview || runs.has(runId)) return []
      runs.add(runId)
      return { userMessageId: id, runId, targetId: authoredTurnTargetId(id), preview }
    })
    .map((anchor, index) => ({ ordinal: index + 1, ...anchor }))
}

function previewOf(text: string): string {
  const characters = Array.from(text.replaceAll(/\s+/g, ' ').trim())
  return characters.length > PREVIEW_LENGTH
    ? `${characters.slice(0, PREVIEW_LENGTH).join('')}…`
    : characters.join('')
}

/** The turn that somebody reads whose eyes are at `readingLine`: the last one that begins above it. */
export function chooseActiveAuthoredTurnIndex(tops: readonly number[], readingLine: number): number {
  if (tops.length === 0) return -1
  return Math.max(
    0,
    tops.findLastIndex((top) => top <= readingLine),
  )
}

/** Where a key leads from one turn to the next; null when it leads nowhere. */
export function nextFocusIndex(index: number, key: string, count: number): number | null {
  const wanted: Partial<Record<string, number>> = {
    ArrowDown: index + 1,
    ArrowRight: index + 1,
    ArrowUp: index - 1,
    ArrowLeft: index - 1,
    Home: 0,
    End: count - 1,
  }
  const next = wanted[key]
  return next === undefined || next === index || next < 0 || next >= count ? null : next
}
