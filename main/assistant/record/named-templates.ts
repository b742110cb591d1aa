import { type Connection, statement } from '../../runtime/index.ts'
import type { TemplateWish } from '../../templates/index.ts'

/** Commands with which an author asks for a novel of a template. */
const COMMANDS: ReadonlySet<unknown> = new Set(['create-novel', 'create-novel-from-template'])

interface Naming {
  messageId: string
  templateId: string | null
  command: string | null
}

/** The messages of a conversation that name a template or begin a novel by a command, the latest first. */
const listNamings = (connection: Connection, sessionId: string): Naming[] =>
  statement(
    connection,
    `SELECT r.user_message_id AS messageId, json_extract(named.value, '$.templateId') AS templateId,
       json_extract(r.turn_context_json, '$.commandInvocation.slug') AS command
     FROM ai_assistant_runs r
     LEFT JOIN json_each(r.turn_context_json, '$.references') named
       ON json_extract(named.value, '$.type') = 'template'
     WHERE r.session_id = ? AND r.user_message_id IS NOT NULL AND (templateId IS NOT NULL OR command IS NOT NULL)
     ORDER BY r.turn_sequence DESC, named.key DESC`,
  ).all(sessionId) as Naming[]

/** Every template that the author has named in a conversation: the assistant may go on reading it. */
export const listNamedTemplates = (connection: Connection, sessionId: string): string[] => [
  ...new Set(listNamings(connection, sessionId).flatMap(({ templateId }) => templateId ?? [])),
]

/** A novel of the template that was named last, since the message that asks for it. */
export function findTemplateWish(connection: Connection, sessionId: string): TemplateWish | null {
  const namings = listNamings(connection, sessionId)
  const named = namings.find(({ templateId }) => templateId !== null)
  const latest = namings.find((naming) => naming === named || COMMANDS.has(naming.command))
  if (!named || !latest) return null
  return {
    templateId: named.templateId!,
    messageId: latest.messageId,
    isCommand: COMMANDS.has(latest.command),
  }
}
