/*
 * Answers the requests to delete a book, the materials of a task or a report, and to show
 * beforehand what a book would take along. The three deletions have the same shape: a write that
 * notes the deletion, a wait for the runs concerned, and a write that removes the rows.
 */
import { z } from 'zod'
import { answer, AppIpcError } from '../../ipc/index.ts'
import {
  accessTo,
  type DatabaseAccessor,
  type LocalDatabase,
  runtimeAdmissionGate,
} from '../../runtime/index.ts'
import { drainResearchMaterialRuns } from './drain.ts'
import { fenceReferenceDeletion, finishReferenceDeletion, referenceDeleteImpact } from './sources.ts'
import {
  fenceReportDeletion,
  fenceTaskMaterials,
  finishReportDeletion,
  finishTaskMaterials,
} from './tasks.ts'

// Nothing is removed while a run may still write to it. So each deletion is noted first, which keeps runs out; then those at
// work end; then everything goes at once. What a crash interrupts, the next start finishes.

const id = z.string().min(1).max(200)

export function registerDeletionHandlers(getDatabase: DatabaseAccessor): void {
  const { read } = accessTo(getDatabase)
  // Only reads, so it needs no lease and works during shutdown too.
  answer('referenceSourceDeleteImpact', z.object({ sourceId: id }), ({ sourceId }) =>
    read((db) => referenceDeleteImpact(db, sourceId)),
  )
  answer(
    'referenceSourceDelete',
    z.object({ sourceId: id, deleteReports: z.boolean() }),
    ({ sourceId, deleteReports }) => whileOpen(() => deleteSource(getDatabase(), sourceId, deleteReports)),
  )
  answer('deconstructionClearMaterials', z.object({ id }), ({ id: taskId }) =>
    whileOpen(() => clearDeconstructionTaskMaterials(getDatabase(), taskId)),
  )
  answer('deconstructionDeleteReport', z.object({ id }), ({ id: reportId }) =>
    whileOpen(() => deleteResearchReport(getDatabase(), reportId)),
  )
}

/** The program doesn't end halfway. */
async function whileOpen(task: () => Promise<void>): Promise<void> {
  // No lease is given once shutdown has begun. The `finally` returns it also when the task fails;
  // a lease that is kept would count as work still going on.
  const lease = runtimeAdmissionGate.enter('assistant_run')
  if (!lease) throw new AppIpcError('CONFLICT', 'The application is shutting down.')
  try {
    await task()
  } finally {
    lease.release()
  }
}

/**
 * The first write has to be stored before the drain begins, so the steps can't share one
 * transaction. If the drain throws, the job stays pending, and the same request can be made again.
 */
export async function deleteSource(
  database: LocalDatabase,
  sourceId: string,
  deleteReports: boolean,
): Promise<void> {
  const tasks = await database.writeTransaction((db) => fenceReferenceDeletion(db, sourceId, deleteReports))
  await drainResearchMaterialRuns(database, tasks)
  await database.writeTransaction((db) => finishReferenceDeletion(db, sourceId))
}

export async function clearDeconstructionTaskMaterials(
  database: LocalDatabase,
  taskId: string,
): Promise<void> {
  await database.writeTransaction((db) => fenceTaskMaterials(db, taskId))
  await drainResearchMaterialRuns(database, [taskId])
  await database.writeTransaction((db) => finishTaskMaterials(db, taskId))
}

export async function deleteResearchReport(database: LocalDatabase, reportId: string): Promise<void> {
  const taskId = await database.writeTransaction((db) => fenceReportDeletion(db, reportId))
  // Null means that there is nothing to delete, so a repeated request succeeds.
  if (taskId === null) return
  await drainResearchMaterialRuns(database, [taskId])
  await database.writeTransaction((db) => finishReportDeletion(db, reportId))
}
