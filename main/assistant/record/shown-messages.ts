/*
 * Reads stored messages back in the form pages show. listRecentMessages turns a page of questions
 * into a range of sequence numbers, and listMessages loads messages, parts and commands within
 * that range and joins them in memory. projectPart decides what of a stored part is shown. Nothing
 * is written here.
 */
import {
  type AssistantMessage,
  type AssistantMessagePart,
  type CommandInvocation,
  COMPOSER_SEGMENTS_PART_TYPE,
} from '../../../shared/assistant/index.ts'
import { parsedRecord } from '../../../shared/json.ts'
import { parseAssistantImages } from '../../../shared/media/index.ts'
import type { Connection } from '../../runtime/index.ts'

/** How many questions with their answers a page gets at once. */
const PAGE_TURNS = 20

/** The latest messages of a conversation, or those before the author's message that a page has as its first. */
export function listRecentMessages(
  connection: Connection,
  sessionId: string,
  before?: string,
): { messages: AssistantMessage[]; hasOlder: boolean } {
  // The id must belong to this conversation. If it isn't found, the page falls back to the latest
  // messages.
  const end = connection
    .prepare('SELECT sequence FROM ai_assistant_messages WHERE id = ? AND session_id = ?')
    .pluck()
    .get(before ?? '', sessionId) as number | undefined
  const to = end ?? Number.MAX_SAFE_INTEGER
  // Asks for one question more than a page holds; its presence alone tells that older ones exist.
  // The bound is exclusive, so the message a page already has isn't sent twice.
  const questions = connection
    .prepare(
      `SELECT sequence FROM ai_assistant_messages
       WHERE session_id = ? AND role = 'user' AND sequence < ? ORDER BY sequence DESC LIMIT ?`,
    )
    .pluck()
    .all(sessionId, to, PAGE_TURNS + 1) as number[]
  const hasOlder = questions.length > PAGE_TURNS
  // Questions run from the latest backwards: of 21 found, index 19 is the twentieth latest, and
  // the page starts there with its answers. With 20 or fewer it starts at 0, which takes in
  // whatever precedes the first question.
  const from = hasOlder ? questions[PAGE_TURNS - 1] : 0
  return { messages: listMessages(connection, sessionId, { from, to }), hasOlder }
}

/** The messages of a conversation as pages show them; reasoning and tools are drawn from the journal. */
export function listMessages(
  connection: Connection,
  sessionId: string,
  { from = 0, to = Number.MAX_SAFE_INTEGER } = {},
): AssistantMessage[] {
  // All three queries share this range, `from` included and `to` excluded. They must stay alike,
  // or messages would lose their parts or commands.
  const within = { sessionId, from, to }
  const messages = connection
    .prepare(
      `SELECT id, role, run_id AS runId, created_at AS createdAt FROM ai_assistant_messages
       WHERE session_id = @sessionId AND sequence >= @from AND sequence < @to ORDER BY sequence`,
    )
    .all(within) as { id: string; role: 'user' | 'assistant'; runId: string | null; createdAt: number }[]
  // Parts of different messages may come interleaved; the grouping below only needs the right
  // order within each message.
  const parts = connection
    .prepare(
      `SELECT p.message_id AS messageId, p.kind, p.payload_json AS payloadJson
       FROM ai_assistant_messages m JOIN ai_assistant_message_parts p ON p.message_id = m.id
       WHERE m.session_id = @sessionId AND m.sequence >= @from AND m.sequence < @to
         AND p.kind IN ('text', 'display')
       ORDER BY p.part_sequence, p.ordinal`,
    )
    .all(within) as { messageId: string; kind: string; payloadJson: string }[]
  // Maps the author's message to the command that started its run. json_extract returns an object
  // as JSON text, which is why it is parsed again below.
  const commands = new Map(
    connection
      .prepare(
        `SELECT user_message_id, json_extract(turn_context_json, '$.commandInvocation')
         FROM ai_assistant_runs
         WHERE session_id = @sessionId AND json_valid(turn_context_json)
           AND user_message_id IN (
             SELECT id FROM ai_assistant_messages
             WHERE session_id = @sessionId AND sequence >= @from AND sequence < @to)
           AND json_extract(turn_context_json, '$.commandInvocation') IS NOT NULL`,
      )
      .raw()
      .all(within) as [string, string][],
  )
  // One stored part can become none, one or several shown parts, so the projections are appended
  // as lists.
  const byMessage = new Map<string, AssistantMessagePart[]>()
  for (const { messageId, kind, payloadJson } of parts) {
    const projected = projectPart(kind, parsedRecord(payloadJson))
    byMessage.set(messageId, [...(byMessage.get(messageId) ?? []), ...projected])
  }
  // runId is taken out first and put back only when set, so messages without a run don't carry a
  // null.
  return messages.map(({ runId, ...message }) => {
    const command = commands.get(message.id)
    return {
      ...message,
      parts: byMessage.get(message.id) ?? [],
      ...(runId && { runId }),
      ...(command && { commandInvocation: JSON.parse(command) as CommandInvocation }),
    }
  })
}

/**
 * Of the display parts only composer segments pass. A text part gives its text first and then its
 * images; empty text gives no text part, so a message of images alone shows just those.
 */
function projectPart(kind: string, payload: Record<string, unknown>): AssistantMessagePart[] {
  if (kind === 'display')
    return payload.type === COMPOSER_SEGMENTS_PART_TYPE ? [payload as unknown as AssistantMessagePart] : []
  const images = parseAssistantImages(payload.images).map((assistantImage) => ({
    type: 'image' as const,
    source: { type: 'url' as const, value: assistantImage.url, mimeType: assistantImage.mimeType },
    assistantImage,
  }))
  const content = typeof payload.text === 'string' ? payload.text : ''
  return [...(content ? [{ type: 'text' as const, content }] : []), ...images]
}
