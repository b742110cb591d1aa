import { type Connection, type Env, type LocalDatabase, statement } from '../../runtime/index.ts'
import type { CloudSyncSession } from '../session/session.ts'

/** From one look at all that the cloud has to the next. */
const CHECK_MS = 24 * 60 * 60_000

interface CheckParts {
  db: LocalDatabase
  session: CloudSyncSession
  env: Env
}

type Channel = 'media' | 'metadata' | 'yjs'

/** Once a day, and whenever the author says "Try again". */
export function isCheckDue({ db, session, env }: CheckParts, channel: Channel): boolean {
  const checkedAt = db.read((connection) =>
    statement(
      connection,
      'SELECT last_completed_at FROM sync_replica_scan_state WHERE owner_user_id = ? AND channel = ?',
    )
      .pluck()
      .get(session.userId, channel),
  ) as number | undefined
  // A clock that was wrong for a while must not put this off for as long.
  return Math.abs(env.now() - (checkedAt ?? 0)) >= CHECK_MS
}

/** The cloud has something other than what it was last known to have. */
export function askForCheck(connection: Connection, owner: string, channel: Channel): void {
  statement(connection, 'DELETE FROM sync_replica_scan_state WHERE owner_user_id = ? AND channel = ?').run(
    owner,
    channel,
  )
}

export function noteCheck({ db, session, env }: CheckParts, channel: Channel): Promise<void> {
  return db.writeTransaction((connection) => {
    session.assertCurrent()
    statement(
      connection,
      `INSERT INTO sync_replica_scan_state (owner_user_id, channel, last_completed_at) VALUES (?, ?, ?)
       ON CONFLICT (owner_user_id, channel) DO UPDATE SET last_completed_at = excluded.last_completed_at`,
    ).run(session.userId, channel, env.now())
  }, 'streamed')
}
