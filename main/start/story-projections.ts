import { listLiveProjectIds, type NovelPorts } from '../novel/index.ts'
import { type LocalDatabase, warnMetadata } from '../runtime/index.ts'

/**
 * Rebuilds what the novels' ledgers say now. Each novel is a write of its own: one that cannot be rebuilt keeps
 * its old projections and does not take the others with it.
 */
export async function repairStoryProjections(
  database: LocalDatabase,
  rebuild: NovelPorts['rebuildStoryProjections'],
): Promise<{ projects: number; repaired: number; failed: number }> {
  const ids = database.read(listLiveProjectIds)
  const outcomes = await Promise.allSettled(
    ids.map((id) => database.writeTransaction((db) => rebuild(db, id), 'streamed')),
  )
  const failed = outcomes.filter(({ status }) => status === 'rejected').length
  const repaired = ids.length - failed
  if (failed > 0) {
    warnMetadata('[story-ledger] Projection repair skipped some projects', { numbers: { failed, repaired } })
  }
  return { projects: ids.length, repaired, failed }
}
