import { parseIpcInput, registerAllowedIpcHandler } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { novelSnapshotInput, writingSnapshotInput } from '../inputs.ts'
import { getNovelWorkspaceSnapshot } from './novel-snapshot.ts'
import { getWritingWorkspaceSnapshot } from './writing-snapshot.ts'

export function registerSnapshotHandlers(getDatabase: DatabaseAccessor): void {
  registerAllowedIpcHandler('novelWorkspaceGetSnapshot', (_event, input) => {
    const wanted = parseIpcInput(novelSnapshotInput, input)
    return getDatabase().read((connection) => getNovelWorkspaceSnapshot(connection, wanted))
  })
  registerAllowedIpcHandler('writingGetSnapshot', (_event, input) => {
    const wanted = parseIpcInput(writingSnapshotInput, input)
    return getDatabase().read((connection) => getWritingWorkspaceSnapshot(connection, wanted))
  })
}
