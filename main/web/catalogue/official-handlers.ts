/*
 * Answers a page's request for one official report, which is named by the UUIDs of its book and
 * its pair.
 */
import { z } from 'zod'
import { answer } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { openOfficialReport } from './pairs.ts'

export const registerOfficialHandlers = (getDatabase: DatabaseAccessor): void =>
  answer('researchBooksOfficial', z.strictObject({ bookId: z.uuid(), pairId: z.uuid() }), (identity) =>
    openOfficialReport(getDatabase(), identity),
  )
