import Database from 'better-sqlite3'
import type { ImportedNovel } from '../../../shared/novel/index.ts'
import { runInTransaction } from '../../runtime/index.ts'
import { importNovel, type ImportNovelInput } from './write-novel.ts'

/**
 * Writes a novel on a connection of the thread's own, so that the program goes on meanwhile. The caller holds
 * the account's write queue: SQLite lets nobody else write until this is done.
 */
export function writeFromThread(databasePath: string, novel: ImportNovelInput): ImportedNovel {
  const connection = new Database(databasePath, { timeout: 5000, fileMustExist: true })
  try {
    connection.pragma('foreign_keys = ON')
    connection.pragma('synchronous = FULL')
    const { projectId, chapterCount } = runInTransaction(connection, () => importNovel(connection, novel))
    return { projectId, chapterCount }
  } finally {
    connection.close()
  }
}
