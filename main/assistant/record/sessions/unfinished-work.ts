import { UNSENT_KEYS } from '../../../../shared/assistant/unsent-keys.ts'
import type { Connection } from '../../../runtime/index.ts'
import { listSessionIdsCarryingUnconsumedPitchBrief } from '../pitch/briefs.ts'

/**
 * Conversations that no limit may take from their author: a message is written and not sent, a report or a template is half
 * written, a plan waits for a decision, or a novel takes shape. All of it would go with them.
 */
export function listSessionIdsWithUnfinishedWork(connection: Connection): Set<string> {
  const found = connection
    .prepare(
      // A window that has found another one's words under the key keeps its own behind " @".
      `SELECT substr(key, instr(key, ':') + 1, instr(key || ' @', ' @') - instr(key, ':') - 1) FROM unsaved_texts
         WHERE json IS NOT NULL AND substr(key, 1, instr(key, ':')) IN (SELECT value FROM json_each(?))
       UNION SELECT session_id FROM research_analysis_drafts
       UNION SELECT session_id FROM agent_template_drafts WHERE status = 'editing'
       UNION SELECT session_id FROM template_applications WHERE plan_status = 'ready_for_review'`,
    )
    .pluck()
    .all(JSON.stringify(Object.values(UNSENT_KEYS))) as string[]
  return new Set([...found, ...listSessionIdsCarryingUnconsumedPitchBrief(connection)])
}
