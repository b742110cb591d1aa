import {
  accountRuntime,
  type Connection,
  type DatabaseAccessor,
  type LocalDatabase,
  LocalDatabaseClosedError,
  statement,
} from '../../runtime/index.ts'
import { upsertEditActivity } from '../goals/activity-log.ts'
import { applyDailyWordDelta } from '../goals/daily-goals.ts'
import { signalChapterYjsPush } from './connections/cloud-slots.ts'
import { ChapterCollabRegistry } from './connections/registry.ts'
import { getBodyRevision } from './journal/revision.ts'
import { getSyncState } from './journal/sync-state.ts'
import type { ChapterDocuments, CloudTexts } from './live/contract.ts'
import { ChapterDocumentService, type ChapterDocumentServiceOptions } from './live/service.ts'
import { ChapterDurability } from './spool/durability.ts'

// What belongs to the mounted account. It is forgotten when that account's database has closed, so that the
// next one builds its own.
let service: ChapterDocumentService | undefined
let spool: ChapterDurability | undefined
const registry = new ChapterCollabRegistry()

export function getChapterDocumentService(
  db: LocalDatabase,
  options: Partial<ChapterDocumentServiceOptions> = {},
): ChapterDocumentService {
  accountRuntime.assertCurrent()
  return (service ??= new ChapterDocumentService({
    db: stillOpen(db),
    accounts: { applyDailyWordDelta, upsertEditActivity },
    editors: registry,
    signalPushDrainer: signalChapterYjsPush,
    ...options,
  }))
}

/** Work that outlives its account must leave nothing behind that the next one would take for its own. */
function stillOpen(db: LocalDatabase): LocalDatabase {
  if (db.getLifecycle() !== 'open') throw new LocalDatabaseClosedError()
  return db
}

/** The texts of the open account's chapters, for every other subject. */
export function requireChapterDocumentService(): ChapterDocuments {
  if (!service) throw new Error('No account is open whose chapters could be read.')
  return service
}

/** The same texts, for cloud sync. */
export function requireCloudTexts(): CloudTexts {
  if (!service) throw new Error('No account is open whose chapters could be synced.')
  return service
}

export const tryGetChapterDocumentService = (): ChapterDocumentService | undefined => service

/**
 * The door to what authors have written. Until the next pause the rows of `chapters` lack the latest words, and with them
 * all that follows from a text: its length, how far the book has come, who is named where. Who asks for any of that goes
 * through here, and finds the rows up to date.
 */
export function accessToWords(getDatabase: DatabaseAccessor) {
  const storeLatest = async () => {
    await service?.flushAll()
    return getDatabase()
  }
  return {
    read: async <T>(task: (connection: Connection) => T): Promise<T> => (await storeLatest()).read(task),
    write: async <T>(task: (connection: Connection) => T): Promise<T> =>
      (await storeLatest()).writeTransaction(task),
  }
}

export const getChapterCollabRegistry = (): ChapterCollabRegistry => registry

export function getChapterDurability(db: LocalDatabase, accountDataRoot: string): ChapterDurability {
  accountRuntime.assertCurrent()
  return (spool ??= createSpool(stillOpen(db), accountDataRoot))
}

const createSpool = (db: LocalDatabase, accountDataRoot: string) =>
  new ChapterDurability({
    accountDataRoot,
    resolveProjectId: (chapterId) => projectOfChapter(db, chapterId),
    commit: ({ chapterId, ...update }) =>
      getChapterDocumentService(db).mutateChapter(chapterId, { ...update, source: 'local' }),
    commitAtOnce: (chapterId, updates) =>
      getChapterDocumentService(db).mutateChapterAtOnce(
        chapterId,
        updates.map((update) => ({ ...update, source: 'local' as const })),
      ),
    isInCloud: (chapterId) =>
      db.read((connection) => getSyncState(connection, chapterId).serverCursor !== '0'),
    readCommittedAck: (chapterId, clientUpdateId) =>
      db.read((connection) => {
        const journaledAt = statement(
          connection,
          'SELECT created_at FROM chapter_yjs_journal WHERE id = ? AND chapter_id = ?',
        )
          .pluck()
          .get(clientUpdateId, chapterId) as number | undefined
        if (journaledAt === undefined) return undefined
        return { bodyRevision: getBodyRevision(connection, chapterId), journaledAt }
      }),
  })

export const tryGetChapterDurability = (): ChapterDurability | undefined => spool

/** The novel of a chapter, deleted or not. */
export function projectOfChapter(db: LocalDatabase, chapterId: string): string | undefined {
  return db.read((connection) =>
    statement(connection, 'SELECT project_id FROM chapters WHERE id = ?').pluck().get(chapterId),
  ) as string | undefined
}

export function disposeChapterDocumentServices(): void {
  service?.dispose()
  service = undefined
  spool = undefined
  registry.clear()
}
