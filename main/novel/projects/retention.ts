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
import { noteLook, RETENTION_MS } from '../recovery/retention.ts'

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
    const expiresAt = Math.max(seen?.expiresAt ?? 0, since + RETENTION_MS)
    return { ...novel, expiresAt: Math.min(expiresAt, now + RETENTION_MS) }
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

/**
 * Whether the trash may be emptied of what has lain there for its time. It may not where the clock has made a leap, unless the
 * cloud's clock is sure of it.
 */
export function countsDays(connection: Connection, isSure: boolean, env: Env = systemEnv): boolean {
  const uncounted = noteLook(connection, isSure, env)
  if (uncounted === 0) return true
  const sightings = readSightings(connection).map((seen) => ({
    ...seen,
    expiresAt: seen.expiresAt + uncounted,
  }))
  writeSetting(connection, SETTING_KEYS.novelsInTrash, sightings, env)
  return false
}
