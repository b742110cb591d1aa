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
// come from another one long after it.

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
  const expiresAt = env.now() + RETENTION_MS
  const sightings = novels.map((novel) => findSighting(before, novel) ?? { ...novel, expiresAt })
  if (JSON.stringify(sightings) !== JSON.stringify(before))
    writeSetting(connection, SETTING_KEYS.novelsInTrash, sightings, env)
  return sightings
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
