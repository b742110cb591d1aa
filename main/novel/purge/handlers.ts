/*
 * Answers the two requests that delete novels for good, for one novel or for the whole recycle
 * bin. Each asks for confirmation in the window that sent the request before it purges, and passes
 * the state of sync along to the question. Because somebody has just agreed, purges from here
 * don't ask to keep unsent words.
 */
import { answer, noInput } from '../../ipc/index.ts'
import {
  type Connection,
  type DatabaseAccessor,
  type LocalDatabase,
  warnErrorMetadata,
} from '../../runtime/index.ts'
import { confirmDestructiveAction } from '../../shell/index.ts'
import { isSyncOn, isSyncPaused } from '../../sync/outbox/index.ts'
import { requiredProjectIdInput } from '../inputs.ts'
import { listDeletedProjects } from '../projects/index.ts'
import { purgeProject } from './purge-project.ts'

export function registerPurgeHandlers(getDatabase: DatabaseAccessor): void {
  answer('projectPurge', requiredProjectIdInput, async ({ projectId }, { page }) => {
    const database = getDatabase()
    const recycled = database.read(listDeletedProjects).find(({ id }) => id === projectId)
    const circumstances = { title: recycled?.title ?? '', sync: database.read(readSyncState) }
    // A novel that is not listed in the bin brings up no question; purgeProject then answers false
    // for a missing row and throws for a live one.
    if (recycled && !(await confirmDestructiveAction('purge_project', page.windowId, circumstances))) {
      return { purged: false }
    }
    return purgeProject(database, projectId)
  })
  answer('projectEmptyRecycleBin', noInput, async (_input, { page }) => {
    const circumstances = { sync: getDatabase().read(readSyncState) }
    if (!(await confirmDestructiveAction('empty_recycle_bin', page.windowId, circumstances)))
      return { purged: 0, failed: 0 }
    return emptyRecycleBin(getDatabase())
  })
}

/**
 * Paused is tested first and wins over on; undefined means neither.
 */
function readSyncState(connection: Connection): 'on' | 'paused' | undefined {
  if (isSyncPaused(connection)) return 'paused'
  return isSyncOn(connection) ? 'on' : undefined
}

/** One novel after the other; one that cannot be deleted now stays, and the others go. */
export async function emptyRecycleBin(database: LocalDatabase): Promise<{ purged: number; failed: number }> {
  const count = { purged: 0, failed: 0 }
  // The list is read once, so novels recycled during the loop wait. One that answers false counts
  // in neither number.
  for (const { id } of database.read(listDeletedProjects)) {
    try {
      if ((await purgeProject(database, id)).purged) count.purged += 1
    } catch (error) {
      warnErrorMetadata('[recycle-bin] A novel could not be purged', error, { ids: { projectId: id } })
      count.failed += 1
    }
  }
  return count
}
