import type { SkillSyncStatus } from '../../../shared/skills/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { isSyncOn } from '../../sync/outbox/index.ts'
import { findLiveCopy, hasCompleteUserSkillManifest, REFERENCE_COPIES, SKILL_COPIES } from './record-copy.ts'

/** What stands in the way of an author's skill, the worst first; undefined once it is the same on all of their devices. */
export function getUserSkillSyncStatus(connection: Connection, skillId: string): SkillSyncStatus | undefined {
  if (!isSyncOn(connection)) return undefined
  const found = statement(
    connection,
    `WITH copies (entity_table, entity_id) AS (
       VALUES ('${SKILL_COPIES}', @skillId)
       UNION ALL SELECT '${REFERENCE_COPIES}', id FROM ${REFERENCE_COPIES} WHERE skill_id = @skillId
     ), unsent AS (
       SELECT dead_at, dead_reason, failure_code FROM copies JOIN sync_operations USING (entity_table, entity_id)
     )
     SELECT
       EXISTS (SELECT 1 FROM unsent WHERE dead_reason IN ('entity-wire-limit', 'payload-limit')) AS oversized,
       EXISTS (SELECT 1 FROM unsent WHERE dead_at IS NOT NULL OR failure_code LIKE '%-limit') AS blocked,
       EXISTS (SELECT 1 FROM copies JOIN sync_conflicts USING (entity_table, entity_id) WHERE resolved_at IS NULL)
         AS conflict,
       EXISTS (SELECT 1 FROM unsent) AS pending`,
  ).get({ skillId }) as Record<Exclude<SkillSyncStatus, 'waiting'>, number>
  if (found.oversized) return 'oversized'
  if (found.blocked) return 'blocked'
  if (found.conflict) return 'conflict'
  return readArrival(connection, skillId) ?? (found.pending ? 'pending' : undefined)
}

/** Of what another computer has written only a part is here, whatever else may be said of the skill. */
export const isUserSkillArriving = (connection: Connection, skillId: string): boolean =>
  isSyncOn(connection) && readArrival(connection, skillId) === 'waiting'

function readArrival(connection: Connection, skillId: string): 'waiting' | 'blocked' | undefined {
  const copy = findLiveCopy(connection, SKILL_COPIES, skillId)
  try {
    return copy && !hasCompleteUserSkillManifest(connection, copy) ? 'waiting' : undefined
  } catch {
    // It came in a form that this version can't read.
    return 'blocked'
  }
}
