/*
 * Reads and changes how much a conversation may do without asking. The approval mode belongs to
 * one session row, while the tools allowed for good stand in a single row shared by all
 * conversations, as names joined by commas. Each change of that list reads it through readAllowed,
 * alters it and writes it back whole.
 */
import { type AgentSettings, TOOLS, type ToolRow } from '../../../../shared/assistant/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import { requireSession } from './sessions.ts'

/** Also of what an earlier version has stored, only this grants anything. */
const CAPABILITIES: ReadonlySet<string> = new Set(
  Object.values<ToolRow>(TOOLS).flatMap(({ capability }) => capability ?? []),
)

/** How much the author wants to decide: in this conversation, and in all of them. */
export function getAgentSettings(connection: Connection, sessionId: string): AgentSettings {
  requireSession(connection, sessionId)
  const approvalMode = connection
    .prepare('SELECT approval_mode FROM ai_assistant_sessions WHERE id = ?')
    .pluck()
    .get(sessionId) as AgentSettings['approvalMode']
  return { approvalMode, alwaysAllowTools: readAllowed(connection) }
}

/**
 * Both changes are optional. The mode touches this conversation alone; askAgain takes a capability
 * back in all of them.
 */
export function changeAgentSettings(
  connection: Connection,
  sessionId: string,
  { approvalMode, askAgain }: { approvalMode?: AgentSettings['approvalMode']; askAgain?: string },
): AgentSettings {
  requireSession(connection, sessionId)
  if (approvalMode)
    connection
      .prepare('UPDATE ai_assistant_sessions SET approval_mode = ? WHERE id = ?')
      .run(approvalMode, sessionId)
  if (askAgain)
    storeAllowed(
      connection,
      readAllowed(connection).filter((capability) => capability !== askAgain),
    )
  return getAgentSettings(connection, sessionId)
}

export function allowForGood(connection: Connection, capability: string): void {
  // The set keeps a capability that is allowed twice from being stored twice.
  storeAllowed(connection, [...new Set([...readAllowed(connection), capability])])
}

function readAllowed(connection: Connection): string[] {
  const stored = connection
    .prepare('SELECT always_allow_tools FROM agent_settings WHERE id = 1')
    .pluck()
    .get() as string | null | undefined
  // Names that no tool declares are dropped here, and so vanish from the row with the next write.
  // A capability with a comma in its name would come back in pieces.
  return (stored ?? '').split(',').filter((name) => CAPABILITIES.has(name))
}

const storeAllowed = (connection: Connection, capabilities: readonly string[]) =>
  connection
    .prepare(
      `INSERT INTO agent_settings (id, always_allow_tools) VALUES (1, ?)
       ON CONFLICT (id) DO UPDATE SET always_allow_tools = excluded.always_allow_tools`,
    )
    .run(capabilities.join(','))
