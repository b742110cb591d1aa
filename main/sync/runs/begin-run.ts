import { type Connection, type Env, type LocalDatabase, statement } from '../../runtime/index.ts'
import { findDeviceId, getOrCreateDeviceId } from '../outbox/index.ts'
import { BACKOFF_MAX_MS } from './limits.ts'

/**
 * Called before each cycle; answers this device's id. One begins with every few words that somebody types, so it writes only
 * what has to be written.
 */
export async function beginRun(db: LocalDatabase, owner: string, env: Env): Promise<string> {
  const reach = { owner, far: env.now() + BACKOFF_MAX_MS }
  const known = db.read((connection) => (hasFarRetries(connection, reach) ? null : findDeviceId(connection)))
  if (known !== null) return known
  return db.writeTransaction((connection) => {
    forgetFarRetries(connection, reach, env.now())
    return getOrCreateDeviceId(connection, env)
  })
}

// Nothing waits longer than the longest pause. What seems to was put off while the clock was ahead, and would wait until that
// day comes.

interface Reach {
  owner: string
  far: number
}

// What is complete stays there for good.
const IS_FAR_DELETION = `owner_user_id = @owner AND cloud_stage <> 'complete' AND next_attempt_at > @far`

function hasFarRetries(connection: Connection, reach: Reach): boolean {
  const find = `SELECT 1 FROM sync_run_state WHERE retry_at > @far
    UNION ALL SELECT 1 FROM sync_operations
      WHERE (operation_type <> 'delete') IN (0, 1) AND next_attempt_at > @far AND dead_at IS NULL
    UNION ALL SELECT 1 FROM cloud_deletion_outbox WHERE ${IS_FAR_DELETION} LIMIT 1`
  return statement(connection, find).get(reach) !== undefined
}

function forgetFarRetries(connection: Connection, reach: Reach, now: number): void {
  statement(connection, 'UPDATE sync_run_state SET retry_at = ? WHERE retry_at > ?').run(now, reach.far)
  statement(connection, 'UPDATE sync_operations SET next_attempt_at = 0 WHERE next_attempt_at > ?').run(
    reach.far,
  )
  statement(connection, `UPDATE cloud_deletion_outbox SET next_attempt_at = 0 WHERE ${IS_FAR_DELETION}`).run(
    reach,
  )
}
