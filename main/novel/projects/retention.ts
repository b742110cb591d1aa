import { z } from 'zod'
import {
  type Connection,
  type Env,
  readSetting,
  SETTING_KEYS,
  systemEnv,
  writeSetting,
} from '../../runtime/index.ts'
import { isSyncPaused } from '../../sync/outbox/index.ts'
import { RETENTION_MS } from '../recovery/retention.ts'

// The trash keeps a novel for 30 days from the moment in which this computer first sees it there: word of a deletion may
// come from another one long after it. Pages from a computer that was away may come later still, and have their days, too.

const sighting = z.object({
  projectId: z.string(),
  /** Names the deletion: one that comes back and is deleted again has all its days. */
  deletedAt: z.number(),
  expiresAt: z.number(),
})
type Sighting = z.infer<typeof sighting>

const readSightings = (connection: Connection): Sighting[] =>
  z.array(sighting).catch([]).parse(readSetting(connection, SETTING_KEYS.novelsInTrash))

/** Begins the time of every novel that is new in the trash, and answers until when each of them stays. */
export function noteNovelsInTrash(connection: Connection, env: Env = systemEnv): Sighting[] {
  const before = readSightings(connection)
  // Nobody knows here whether the cloud still has them in its trash, too.
  const novels = isSyncPaused(connection)
    ? []
    : (connection
        .prepare('SELECT id AS projectId, deleted_at AS deletedAt FROM projects WHERE deleted_at IS NOT NULL')
        .all() as Pick<Sighting, 'projectId' | 'deletedAt'>[])
  const now = env.now()
  const sightings = novels.map((novel) => {
    const seen = findSighting(before, novel)
    const since = seen ? findLastWriting(connection, novel.projectId, now) : now
    return { ...novel, expiresAt: Math.max(seen?.expiresAt ?? 0, since + RETENTION_MS) }
  })
  if (JSON.stringify(sightings) !== JSON.stringify(before))
    writeSetting(connection, SETTING_KEYS.novelsInTrash, sightings, env)
  return sightings
}

/**
 * When the novel was last written in, or words of it last came from elsewhere: they may be old by then. A clock that was wrong
 * for a while may have seen it in the trash long before.
 */
function findLastWriting(connection: Connection, projectId: string, now: number): number {
  return connection
    .prepare(
      `SELECT coalesce(max(moment), 0) FROM (
         SELECT max(created_at, updated_at) AS moment FROM projects WHERE id = @projectId
         UNION ALL SELECT updated_at FROM chapters WHERE project_id = @projectId
         UNION ALL SELECT max(coalesce(last_remote_edit_at, 0), coalesce(last_pushed_at, 0))
           FROM chapter_yjs_sync_state WHERE chapter_id IN (SELECT id FROM chapters WHERE project_id = @projectId)
       ) WHERE moment <= @now`,
    )
    .pluck()
    .get({ projectId, now }) as number
}

const findSighting = (
  sightings: readonly Sighting[],
  { projectId, deletedAt }: Omit<Sighting, 'expiresAt'>,
) => sightings.find((seen) => seen.projectId === projectId && seen.deletedAt === deletedAt)

/** Until when novels stay in the trash, by id and deletion; null for as long as nothing expires. */
export function readExpiry(
  connection: Connection,
  env: Env = systemEnv,
): (projectId: string, deletedAt: number) => number | null {
  if (isSyncPaused(connection)) return () => null
  const sightings = readSightings(connection)
  return (projectId, deletedAt) =>
    findSighting(sightings, { projectId, deletedAt })?.expiresAt ?? env.now() + RETENTION_MS
}

const DAY_MS = 86_400_000
/** A clock that has moved further since the trash was last looked through may be wrong, or may have been. */
const LONGEST_STEP_MS = 7 * DAY_MS

/** Whether the time since the last look counts. If it doesn't, all that is in the trash stays as long as before, but for a day. */
export function countsDays(connection: Connection, env: Env = systemEnv): boolean {
  const now = env.now()
  const before = readSetting(connection, SETTING_KEYS.trashSweptAt)
  writeSetting(connection, SETTING_KEYS.trashSweptAt, now, env)
  const step = typeof before === 'number' ? now - before : 0
  if (Math.abs(step) < LONGEST_STEP_MS) return true
  const uncounted = step - DAY_MS
  const sightings = readSightings(connection).map((seen) => ({
    ...seen,
    expiresAt: seen.expiresAt + uncounted,
  }))
  writeSetting(connection, SETTING_KEYS.novelsInTrash, sightings, env)
  for (const table of ['chapter_recovery_packages', 'volume_recovery_packages'])
    connection.prepare(`UPDATE ${table} SET expires_at = expires_at + ?`).run(uncounted)
  return false
}
