import type { Connection } from '../../runtime/index.ts'

/** They bring words of others, which the requests that follow repeat. */
export const BORROWING_TOOLS = ['read_research_source', 'web_fetch']

/** Earlier messages of the conversation have brought them: nothing that is said there is recorded any more. */
export const repeatsBorrowedWords = (connection: Connection, sessionId: string): boolean =>
  connection
    .prepare(
      `SELECT EXISTS (SELECT 1 FROM ai_assistant_message_parts
         WHERE session_id = ? AND tool_name IN (SELECT value FROM json_each(?)))`,
    )
    .pluck()
    .get(sessionId, JSON.stringify(BORROWING_TOOLS)) === 1
