import { answer } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { novelSnapshotInput, writingSnapshotInput } from '../inputs.ts'
import { getNovelWorkspaceSnapshot } from './novel-snapshot.ts'
import { getWritingWorkspaceSnapshot } from './writing-snapshot.ts'

export function registerSnapshotHandlers(getDatabase: DatabaseAccessor): void {
  const { read } = accessTo(getDatabase)
  answer('novelWorkspaceGetSnapshot', novelSnapshotInput, (wanted) =>
    read((db) => getNovelWorkspaceSnapshot(db, wanted)),
  )
  answer('writingGetSnapshot', writingSnapshotInput, (wanted) =>
    read((db) => getWritingWorkspaceSnapshot(db, wanted)),
  )
}
