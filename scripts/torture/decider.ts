import { LocalDatabase } from '../../main/runtime/index.ts'
import {
  listSyncConflicts,
  readSyncConflict,
  resolveSyncConflict,
} from '../../main/sync/conflicts/conflicts.ts'

/** An author who decides one conflict after the other, taking both texts, until the program is killed. */
const database = new LocalDatabase(process.argv[2]!)
for (;;) {
  const [next] = database.read((connection) => listSyncConflicts(connection)).items
  if (!next) break
  await database.writeTransaction((connection) => {
    const { id, evidenceId, texts } = readSyncConflict(connection, next.id)!
    const both = texts.map(({ column, mine, theirs }) => [column, `${mine} ${theirs}`])
    const mergedJson = JSON.stringify(Object.fromEntries(both))
    resolveSyncConflict(connection, { id, evidenceId, choice: 'merged', mergedJson })
  })
  process.send!('decided')
}
database.close()
