import * as Y from 'yjs'
import type { ChapterSpoolRecord } from './record.ts'

const REPLAY_BATCH = 50

/** An editor's updates continue one another, and one that comes before its predecessor has to wait in memory. */
export function inWritingOrder(updates: readonly ChapterSpoolRecord[]): ChapterSpoolRecord[] {
  const placed = updates.map((update) => {
    const [client = Infinity, clock = 0] = [...Y.parseUpdateMeta(update.updateBytes).from][0] ?? []
    return { update, client, clock }
  })
  placed.sort(
    (one, other) =>
      one.update.chapterId.localeCompare(other.update.chapterId) ||
      Math.sign(one.client - other.client) ||
      one.clock - other.clock,
  )
  return placed.map(({ update }) => update)
}

/** Runs of updates of one chapter, each of which is committed at once: a flush for every key would take minutes. */
export function inBatches(updates: readonly ChapterSpoolRecord[]): ChapterSpoolRecord[][] {
  const batches: ChapterSpoolRecord[][] = []
  for (const update of updates) {
    const last = batches.at(-1)
    if (last && last.length < REPLAY_BATCH && last[0]?.chapterId === update.chapterId) last.push(update)
    else batches.push([update])
  }
  return batches
}
