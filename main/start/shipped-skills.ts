import type { LocalDatabase, Slots } from '../runtime/index.ts'

/**
 * Brings the shipped skills into an account when they have changed. Whether they have is read, not queued: the first save
 * of an author who begins at once would wait for a write that has nothing to do.
 */
export async function bringShippedSkills(database: LocalDatabase, slots: Slots): Promise<void> {
  if (database.read(slots.hasShippedSkills)) return
  await database.enqueueWrite((connection) => slots.seedBundledAgentSkills(connection))
}
