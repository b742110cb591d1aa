/*
 * Keeps the rankings preferences as one stored setting: reading checks it against a strict schema
 * and falls back to a default, and updating lays a patch over what was read and writes the whole
 * object back.
 */
import { z } from 'zod'
import { LIBRARY_FILTERS, type RankingsPreferences } from '../../../shared/research/index.ts'
import { type Connection, readSetting, SETTING_KEYS, writeSetting } from '../../runtime/index.ts'

export const rankingsPreferencesSchema = z.strictObject({
  libraryFilter: z.enum(LIBRARY_FILTERS),
}) satisfies z.ZodType<RankingsPreferences>

export const readRankingsPreferences = (connection: Connection): RankingsPreferences =>
  rankingsPreferencesSchema.safeParse(readSetting(connection, SETTING_KEYS.rankingsPreferences)).data ?? {
    libraryFilter: 'all',
  }

export function updateRankingsPreferences(
  connection: Connection,
  patch: Partial<RankingsPreferences>,
): RankingsPreferences {
  // A stored value that fails the schema counts as the default here, so this write replaces it.
  const preferences = { ...readRankingsPreferences(connection), ...patch }
  writeSetting(connection, SETTING_KEYS.rankingsPreferences, preferences)
  return preferences
}
