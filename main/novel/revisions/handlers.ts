import { answer } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { requireChapterDocumentService } from '../documents/index.ts'
import { chapterIdInput, restoreRevisionInput } from '../inputs.ts'
import { refuseRevisionRestore, restoreChapterRevision } from './restore.ts'
import { listChapterRevisions } from './revisions.ts'

export function registerRevisionHandlers(getDatabase: DatabaseAccessor): void {
  answer('chapterListRevisions', chapterIdInput, ({ chapterId }) =>
    getDatabase().read((connection) => listChapterRevisions(connection, chapterId)),
  )
  answer('chapterRestoreRevision', restoreRevisionInput, (input) =>
    restoreChapterRevision(getDatabase(), requireChapterDocumentService(), input).catch(
      refuseRevisionRestore,
    ),
  )
}
