/*
 * Answers two page requests about a chapter's earlier texts: listing is a plain read, restoring
 * goes through the chapter document service.
 */
import { answer } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { requireChapterDocumentService } from '../documents/index.ts'
import { chapterIdInput, restoreRevisionInput } from '../inputs.ts'
import { listChapterRevisions } from './copies.ts'
import { refuseRevisionRestore, restoreChapterRevision } from './restore.ts'

export function registerRevisionHandlers(getDatabase: DatabaseAccessor): void {
  const { read } = accessTo(getDatabase)
  answer('chapterListRevisions', chapterIdInput, ({ chapterId }) =>
    read((db) => listChapterRevisions(db, chapterId)),
  )
  // The catch sees only a rejected restore; a throw while its arguments are fetched goes past it.
  answer('chapterRestoreRevision', restoreRevisionInput, (input) =>
    restoreChapterRevision(getDatabase(), requireChapterDocumentService(), input).catch(
      refuseRevisionRestore,
    ),
  )
}
