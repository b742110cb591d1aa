import type { AiAssistantSession } from '../../../shared/assistant/index.ts'
import { RECEIVED_NOTICE } from '../../../shared/research/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, type Env, type NarrativeLanguage, systemEnv } from '../../runtime/index.ts'
import { authorSessionClause, recordPorts, requireSession } from '../record/index.ts'

const MAX_TITLE_ATTEMPTS = 3

/** The right to name a conversation. It is lost when the author names it, or takes its first message back. */
export interface AssistantSessionTitleClaim {
  sessionId: string
  claimId: string
  /** What the author has said first. */
  authoredContent: string
}

/** Null: it has its title, or no model has found one often enough. */
export function claimAssistantSessionTitleGeneration(
  connection: Connection,
  { sessionId, language }: { sessionId: string; language: NarrativeLanguage },
  env: Env = systemEnv,
): AssistantSessionTitleClaim | null {
  const message = connection
    .prepare(
      `SELECT m.id, m.content_text AS content FROM ai_assistant_messages m JOIN ai_assistant_runs r ON r.user_message_id = m.id
       WHERE m.session_id = ? AND m.role = 'user' AND trim(m.content_text) <> '' ORDER BY m.sequence LIMIT 1`,
    )
    .get(sessionId) as { id: string; content: string } | undefined
  const said = message && (realText(sessionId, message.id) ?? message.content)
  // It stands in the place of words that are known no longer.
  const authoredContent = said?.replaceAll(RECEIVED_NOTICE, '').trim()
  if (!authoredContent) return null
  const claimId = env.uuid()
  const { changes } = connection
    .prepare(
      `UPDATE ai_assistant_sessions AS s SET title_generation_attempts = title_generation_attempts + 1,
         title_generation_claim_id = @claimId, title_generation_language = @language
       WHERE id = @sessionId AND title_provenance = 'provisional' AND title_generation_attempts < @most
         AND ${authorSessionClause('s')}`,
    )
    .run({ sessionId, claimId, language, most: MAX_TITLE_ATTEMPTS })
  return changes === 1 ? { sessionId, claimId, authoredContent } : null
}

const realText = (sessionId: string, messageId: string): string | undefined =>
  recordPorts.realValues(sessionId)?.get(messageId)?.text

/** The attempt doesn't count. The claim stays open, so that the next start knows of it. */
export function takeBackTitleAttempt(
  connection: Connection,
  { sessionId, claimId }: AssistantSessionTitleClaim,
): void {
  connection
    .prepare(
      `UPDATE ai_assistant_sessions SET title_generation_attempts = title_generation_attempts - 1
       WHERE id = ? AND title_generation_claim_id = ?`,
    )
    .run(sessionId, claimId)
}

/** Conversations that were to be named and have attempts left, each with its last run. */
export function listUnfinishedTitles(connection: Connection): { sessionId: string; runId: string }[] {
  return connection
    .prepare(
      `SELECT s.id AS sessionId, r.id AS runId FROM ai_assistant_sessions s
       JOIN ai_assistant_runs r ON r.id =
         (SELECT id FROM ai_assistant_runs WHERE session_id = s.id ORDER BY turn_sequence DESC LIMIT 1)
       WHERE s.title_provenance = 'provisional' AND s.title_generation_claim_id IS NOT NULL
         AND s.title_generation_attempts < ? AND ${authorSessionClause('s')}
       ORDER BY s.created_at`,
    )
    .all(MAX_TITLE_ATTEMPTS) as { sessionId: string; runId: string }[]
}

export function adoptAssistantSessionGeneratedTitle(
  connection: Connection,
  { sessionId, claimId }: AssistantSessionTitleClaim,
  title: string,
  env: Env = systemEnv,
): AiAssistantSession | null {
  const { changes } = connection
    .prepare(
      `UPDATE ai_assistant_sessions AS s SET title = @title, title_provenance = 'generated',
         title_generation_claim_id = NULL, title_generation_completed_at = @now
       WHERE id = @sessionId AND title_provenance = 'provisional' AND title_generation_claim_id = @claimId
         AND ${authorSessionClause('s')}`,
    )
    .run({ sessionId, claimId, title, now: env.now() })
  return changes === 1 ? requireSession(connection, sessionId) : null
}

/** What the author calls a conversation, no model changes any more. */
export function renameAiAssistantSession(
  connection: Connection,
  { sessionId, title }: { sessionId: string; title: string },
  env: Env = systemEnv,
): AiAssistantSession {
  const wanted = title.trim().replaceAll(/\s+/g, ' ')
  if (!wanted) throw new AppIpcError('VALIDATION_FAILED', 'Session title cannot be empty.')
  const { changes } = connection
    .prepare(
      `UPDATE ai_assistant_sessions AS s SET title = @wanted, title_provenance = 'manual',
         title_generation_claim_id = NULL, title_generation_completed_at = @now
       WHERE id = @sessionId AND ${authorSessionClause('s')}`,
    )
    .run({ sessionId, wanted, now: env.now() })
  if (changes === 0) throw new AppIpcError('NOT_FOUND', 'Assistant session does not exist.')
  return requireSession(connection, sessionId)
}
