import { noteInStream } from '../../novel/index.ts'
import { isDatasetChange } from '../cloud/dataset.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { isLineBroken } from '../runs/failures.ts'
import { QUIET_MS } from './limits.ts'
import type { TextSync } from './parts.ts'
import { listLongStreams, type TargetChapter } from './targets.ts'

/** Makes long streams short, so that a new computer need not read every key that was ever typed. */
export async function compactQuietStreams(sync: TextSync, budget: SyncWorkBudget): Promise<void> {
  const { db, env } = sync
  for (const chapter of db.read((connection) => listLongStreams(connection, env.now() - QUIET_MS))) {
    if (!budget.canStart()) return
    try {
      await compactStream(sync, chapter)
    } catch (error) {
      if (isDatasetChange(error)) throw error
      if (isLineBroken(error)) return
      // Somebody else was faster, or there is no room: it waits for another quiet hour.
      await note(sync, chapter, {})
    }
  }
}

/** Puts the text in the place of the updates that made it, and of no later one. */
export async function compactStream(sync: TextSync, chapter: TargetChapter): Promise<void> {
  const { documents, session, fence, deviceId, env } = sync
  const snapshot = await documents.readSnapshot(chapter.id)
  if (!snapshot) return
  const { bytes, cursor } = snapshot
  const sent = { deviceId, chapterId: chapter.id, projectId: chapter.projectId, bytes }
  await fence.call((carried) =>
    session.texts.pushSnapshot({ ...sent, key: env.uuid(), createdAt: env.now() }, cursor, carried),
  )
  await note(sync, chapter, { snapshotBytes: bytes.length })
}

function note(
  { db, session, env }: TextSync,
  { id }: TargetChapter,
  { snapshotBytes }: { snapshotBytes?: number },
): Promise<void> {
  return db.writeTransaction((connection) => {
    if (session.isCurrent()) noteInStream(connection, id, { snapshotBytes, count: 0, bytes: 0 }, env)
  })
}
