import { z } from 'zod'
import {
  type Connection,
  type Env,
  noteChange,
  readSetting,
  SETTING_KEYS,
  systemEnv,
  writeSetting,
} from '../../runtime/index.ts'

const DAY_MS = 86_400_000
/** How long the trash keeps a novel, a chapter or a volume. */
export const RETENTION_MS = 30 * DAY_MS
/** A clock that has moved further since the last look may be wrong now, or may have been then. */
const LONGEST_STEP_MS = 7 * DAY_MS

/** When the trash was last looked through, by this computer's clock; whether the cloud's said the same. */
const look = z.object({ at: z.number(), isSure: z.boolean() })
const readLastLook = (connection: Connection) =>
  look.safeParse(readSetting(connection, SETTING_KEYS.lastLookAtTrash)).data

/** Until when the trash keeps what goes there now. Time never goes back, so a clock that does is wrong. */
export const keptUntil = (connection: Connection, env: Env): number =>
  Math.max(env.now(), readLastLook(connection)?.at ?? 0) + RETENTION_MS

/**
 * Notes that the trash is looked through, and answers by how much the clock has moved since the last time without anybody
 * knowing whether that time has passed: all dates of the trash move along.
 */
export function noteLook(connection: Connection, isSure: boolean, env: Env = systemEnv): number {
  const at = env.now()
  const last = readLastLook(connection)
  writeSetting(connection, SETTING_KEYS.lastLookAtTrash, { at, isSure }, env)
  const step = at - (last?.at ?? at)
  // A day passes all the same, or a program that is rarely started would keep everything for ever.
  const uncounted = Math.abs(step) < LONGEST_STEP_MS || (isSure && last?.isSure) ? 0 : step - DAY_MS
  for (const table of ['chapter_recovery_packages', 'volume_recovery_packages'])
    connection
      .prepare(`UPDATE ${table} SET expires_at = min(expires_at + @uncounted, @latest)`)
      .run({ uncounted, latest: at + RETENTION_MS })
  if (uncounted !== 0) noteChange(connection, null, 'outline')
  return uncounted
}
