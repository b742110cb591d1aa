/*
 * Answers three page requests with snapshots: zod checks the input, then `read` from
 * `accessToWords` lends a connection to the function that builds the answer.
 */
import { z } from 'zod'
import { answer } from '../../ipc/index.ts'
import { accessToWords, readChapter } from '../../novel/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { getNovelWorkspaceSnapshot } from './novel-snapshot.ts'
import { findRelatedAssets, getWritingWorkspaceSnapshot } from './writing-snapshot.ts'

const id = z.string().max(200)
const novelInput = z.object({ projectId: id, graphCenterAssetId: id.optional() })
const writingInput = z.object({ projectId: id, chapterId: id.optional() })

export function registerSnapshotHandlers(getDatabase: DatabaseAccessor): void {
  const { read } = accessToWords(getDatabase)
  answer('novelWorkspaceGetSnapshot', novelInput, (wanted) =>
    read((db) => getNovelWorkspaceSnapshot(db, wanted)),
  )
  // The page names only the chapter; its novel and text come from the record that `readChapter`
  // returns, so both lookups work on the same one.
  answer('chapterGetRelatedAssets', z.object({ id }), (wanted) =>
    read((db) => findRelatedAssets(db, readChapter(db, wanted.id))),
  )
  answer('writingGetSnapshot', writingInput, (wanted) =>
    read((db) => getWritingWorkspaceSnapshot(db, wanted)),
  )
}
