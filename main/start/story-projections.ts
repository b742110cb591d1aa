import { type Connection, runInTransaction, type Slots, warnMetadata } from '../runtime/index.ts'

/**
 * Rebuilds what the novels' ledgers say now. Each novel is a transaction of its own: one that cannot be
 * rebuilt keeps its old projections and does not take the others with it.
 */
export function repairStoryProjections(
  db: Connection,
  rebuild: Slots['rebuildStoryProjections'],
): { projects: number; repaired: number; failed: number } {
  const ids = db
    .prepare('SELECT id FROM projects WHERE deleted_at IS NULL ORDER BY id')
    .pluck()
    .all() as string[]
  let failed = 0
  for (const id of ids) {
    try {
      runInTransaction(db, () => rebuild(db, id))
    } catch {
      failed += 1
    }
  }
  const repaired = ids.length - failed
  if (failed > 0) {
    warnMetadata('[story-ledger] Projection repair skipped some projects', { numbers: { failed, repaired } })
  }
  return { projects: ids.length, repaired, failed }
}
