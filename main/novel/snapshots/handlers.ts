/*
 * Answers four requests for what the pages of a novel show, each checked against its input schema
 * first. The queries run inside the `read` that `accessToWords` makes from the database accessor.
 */
import { answer } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { readChapter } from '../chapters/index.ts'
import { accessToWords } from '../documents/index.ts'
import { idInput, novelContentsInput, novelSnapshotInput, writingSnapshotInput } from '../inputs.ts'
import { getNovelContents } from './novel-contents.ts'
import { getNovelWorkspaceSnapshot } from './novel-snapshot.ts'
import { findRelatedAssets, getWritingWorkspaceSnapshot } from './writing-snapshot.ts'

export function registerSnapshotHandlers(getDatabase: DatabaseAccessor): void {
  const { read } = accessToWords(getDatabase)
  answer('novelContentsGet', novelContentsInput, (wanted) => read((db) => getNovelContents(db, wanted)))
  answer('novelWorkspaceGetSnapshot', novelSnapshotInput, (wanted) =>
    read((db) => getNovelWorkspaceSnapshot(db, wanted)),
  )
  // The request brings only an id, so the chapter is looked up first, in the same read as its
  // assets.
  answer('chapterGetRelatedAssets', idInput, ({ id }) =>
    read((db) => findRelatedAssets(db, readChapter(db, id))),
  )
  answer('writingGetSnapshot', writingSnapshotInput, (wanted) =>
    read((db) => getWritingWorkspaceSnapshot(db, wanted)),
  )
}
