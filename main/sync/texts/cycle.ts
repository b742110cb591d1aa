import { type CloudTexts, forgetCloudTexts } from '../../novel/index.ts'
import { type Env, type LocalDatabase, systemEnv } from '../../runtime/index.ts'
import { AccountFenceCoordinator, isDatasetChange } from '../cloud/dataset.ts'
import { getOrCreateDeviceId } from '../outbox/index.ts'
import type { PulledNews } from '../rows/news.ts'
import { createSyncWorkBudget } from '../runs/budget.ts'
import { classifySyncFailure } from '../runs/failures.ts'
import { recordSyncRunOutcome, type SyncScope } from '../runs/run-state.ts'
import type { CloudSyncSession } from '../session/session.ts'
import { checkAllBodies, checkBodies } from './check-bodies.ts'
import { convergeChapter } from './converge-chapter.ts'
import { BODY_CHECK_INTERVAL_MS, CHAPTERS_AT_ONCE, TARGETS } from './limits.ts'
import type { TextSync } from './parts.ts'
import { listConvergenceTargets, listGivenChapters, type TargetChapter } from './targets.ts'

interface CycleParts {
  db: LocalDatabase
  documents: CloudTexts
  /** The chapters that somebody has before their eyes. */
  openChapterIds: () => string[]
  news: PulledNews
  env?: Env
}

/** Brings the texts of chapters here and in the cloud in line, as far as one stretch of work goes. */
export class ChapterTextCycle {
  readonly #parts: CycleParts
  #checkedAt = -Infinity

  constructor(parts: CycleParts) {
    this.#parts = parts
  }

  async run(session: CloudSyncSession): Promise<void> {
    const { db, documents, news, env = systemEnv } = this.#parts
    const fence = new AccountFenceCoordinator({
      db,
      identity: session,
      channel: 'yjs',
      forget: (connection) => forgetCloudTexts(connection, null),
      env,
    })
    const deviceId = await db.writeTransaction((connection) => getOrCreateDeviceId(connection, env))
    const sync: TextSync = { db, documents, session, fence, deviceId, news, env }
    try {
      await this.#converge(sync)
    } finally {
      news.tellSoon()
    }
  }

  async #converge(sync: TextSync): Promise<void> {
    const budget = createSyncWorkBudget({}, sync.env)
    for (;;) {
      try {
        await this.#check(sync)
        const seen = new Set<string>()
        while (budget.canStart() && (await convergeSome(sync, seen))) await budget.yield()
        return
      } catch (error) {
        // To another dataset every text is new, and it begins from the start.
        if (!isDatasetChange(error) || !budget.canStart()) throw error
        this.#checkedAt = -Infinity
      }
    }
  }

  /** An open chapter hears of others at once, any other within a minute. */
  async #check(sync: TextSync): Promise<void> {
    const now = sync.env.monotonic()
    if (now - this.#checkedAt >= BODY_CHECK_INTERVAL_MS) {
      await checkAllBodies(sync)
      this.#checkedAt = now
      return
    }
    const open = this.#parts.openChapterIds()
    await checkBodies(
      sync,
      sync.db.read((connection) => listGivenChapters(connection, open)),
    )
  }
}

/** Answers whether there was anything to do, beside chapters that had their turn. */
async function convergeSome(sync: TextSync, seen: Set<string>): Promise<boolean> {
  const { db, session, env } = sync
  const limit = TARGETS + seen.size
  const waiting = db
    .read((connection) =>
      listConvergenceTargets(connection, { owner: session.userId, now: env.now(), limit }),
    )
    .filter(({ id }) => !seen.has(id))
  const isDone = waiting.length === 0
  for (const { id } of waiting) seen.add(id)
  const worker = async () => {
    for (let chapter = waiting.shift(); chapter; chapter = waiting.shift()) await convergeOne(sync, chapter)
  }
  const ended = await Promise.allSettled(Array.from({ length: CHAPTERS_AT_ONCE }, worker))
  const failure = ended.find((end) => end.status === 'rejected')
  if (failure) throw failure.reason
  return !isDone
}

export const chapterText = (ownerUserId: string, chapterId: string): SyncScope => ({
  ownerUserId,
  channel: 'yjs',
  scopeId: chapterId,
})

/** One chapter that cannot go does not keep the others back; a line that is broken does. */
async function convergeOne(sync: TextSync, { id, projectId }: TargetChapter): Promise<void> {
  const { db, session, env } = sync
  const record = (failure: ReturnType<typeof classifySyncFailure> | null) =>
    db.writeTransaction((connection) => {
      if (session.isCurrent())
        recordSyncRunOutcome(connection, chapterText(session.userId, id), failure, failure ? 1 : 0, env)
    })
  try {
    await convergeChapter(sync, id, projectId)
    await record(null)
  } catch (error) {
    if (isDatasetChange(error)) throw error
    // Somebody has deleted it meanwhile.
    if (db.read((connection) => listGivenChapters(connection, [id])).length === 0) return
    const failure = classifySyncFailure(error)
    await record(failure)
    if (['network', 'timeout', 'cancelled', 'permission'].includes(failure)) throw error
  }
}
