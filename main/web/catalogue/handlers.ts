/*
 * Connects the requests of pages about rankings, covers, official reports and preferences to the
 * functions that answer them. Each request is declared with a schema for its input, and the
 * handlers call getDatabase when they run, so they work on the database that is current then and
 * not on the one at registration.
 */
import { z } from 'zod'
import { RANKED_BOOKS } from '../../../shared/research/index.ts'
import { answer, noInput } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { readRanking, readRankingsList } from './charts.ts'
import { loadBookCovers } from './covers.ts'
import { openOfficialReport } from './pairs.ts'
import {
  rankingsPreferencesSchema,
  readRankingsPreferences,
  updateRankingsPreferences,
} from './preferences.ts'

/**
 * Strict objects refuse unknown keys instead of dropping them.
 */
const pairInput = z.strictObject({ bookId: z.uuid(), pairId: z.uuid() })
const snapshotInput = z.strictObject({ chartId: z.string().min(1).max(60), snapshotId: z.uuid() })

export function registerRankingsHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  answer('rankingsList', z.strictObject({ officialOnly: z.boolean() }), ({ officialOnly }) =>
    readRankingsList(getDatabase(), officialOnly),
  )
  answer('rankingsGet', snapshotInput, ({ chartId, snapshotId }) =>
    readRanking(getDatabase(), chartId, snapshotId),
  )
  // Duplicates count towards the limit, as loadBookCovers drops them later.
  answer('rankingsCovers', z.strictObject({ bookIds: z.array(z.uuid()).max(RANKED_BOOKS) }), ({ bookIds }) =>
    loadBookCovers(getDatabase(), bookIds),
  )
  answer('researchBooksOfficial', pairInput, (identity) => openOfficialReport(getDatabase(), identity))
  answer('rankingsPreferencesGet', noInput, () => read(readRankingsPreferences))
  answer('rankingsPreferencesUpdate', rankingsPreferencesSchema.partial(), (patch) =>
    write((connection) => updateRankingsPreferences(connection, patch)),
  )
}
