import type { ToolInstance } from '../../assistant/record/index.ts'
import { type LocalDatabase, statement } from '../../runtime/index.ts'

/**
 * Whether the run has read from the same report or template before. Its author has agreed to that, and is not asked again for
 * each further page.
 */
export const wasReadBefore = (
  database: LocalDatabase,
  { runId, toolName }: Pick<ToolInstance, 'runId' | 'toolName'>,
  id: string,
): boolean =>
  database.read(
    (connection) =>
      statement(
        connection,
        `SELECT 1 FROM agent_tool_intents i JOIN ai_assistant_message_parts p ON p.id = i.call_id
         WHERE i.run_id = ? AND i.tool_name = ? AND json_extract(i.resolved_json, '$.value.id') = ?
           AND p.lifecycle_status = 'completed'`,
      ).get(runId, toolName, id) !== undefined,
  )
