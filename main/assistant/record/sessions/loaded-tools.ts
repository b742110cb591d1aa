import type { ToolGroup } from '../../../../shared/assistant/index.ts'
import { parsedList } from '../../../../shared/json.ts'
import { type Connection, statement } from '../../../runtime/index.ts'

/** The groups of tools that a conversation has loaded, in that order. It keeps them, whatever of it is summed up. */
export const readLoadedToolGroups = (connection: Connection, sessionId: string): ToolGroup[] =>
  parsedList(
    statement(connection, "SELECT coalesce(tool_preload_json, '[]') FROM ai_assistant_sessions WHERE id = ?")
      .pluck()
      .get(sessionId) as string,
  ) as ToolGroup[]

export function loadToolGroups(
  connection: Connection,
  sessionId: string,
  groups: readonly (ToolGroup | undefined)[],
): void {
  const known = readLoadedToolGroups(connection, sessionId)
  const all = new Set([...known, ...groups.flatMap((group) => group ?? [])])
  if (all.size === known.length) return
  statement(connection, 'UPDATE ai_assistant_sessions SET tool_preload_json = ? WHERE id = ?').run(
    JSON.stringify([...all]),
    sessionId,
  )
}
