import { setImmediate as nextTurn } from 'node:timers/promises'
import { type CloudTexts, forgetCloudTexts } from '../../novel/index.ts'
import { type Env, giveWay, type LocalDatabase, SerialQueue, systemEnv } from '../../runtime/index.ts'
import { AccountFenceCoordinator, againForAnotherDataset, isDatasetChange } from '../cloud/dataset.ts'
import type { PulledNews } from '../rows/news.ts'
import { beginRun } from '../runs/begin-run.ts'
import { createSyncWorkBudget, type SyncWorkBudget } from '../runs/budget.ts'
import { classifySyncFailure, isLineBroken } from '../runs/failures.ts'
import { recordSyncRunOutcome, type SyncScope } from '../runs/run-state.ts'
import type { CloudSyncSession } from '../session/session.ts'
import { checkAllBodies, checkBodies, isLossCheckDue } from './check-bodies.ts'
import { compactQuietStreams } from './compact.ts'
import { convergeChapter, pullChapter } from './converge-chapter.ts'
import { handOverCopies, readDeletedChapters } from './deleted-chapters.ts'
import { BODY_CHECK_CHAPTERS, BODY_CHECK_INTERVAL_MS, CHAPTERS_AT_ONCE, TARGETS } from './limits.ts'
import type { TextSync } from './parts.ts'
import {
  listChaptersToCheck,
  listConvergenceTargets,
  listGivenChapters,
  listHeldChapters,
  noteInLine,
  type TargetChapter,
} from './targets.ts'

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

  /** Brings chapters for which somebody waits. */
  async pull(session: CloudSyncSession, chapterIds: readonly string[]): Promise<void> {
    const sync = await this.#open(session, nextTurn)
    const chapters = sync.db.read((connection) => listGivenChapters(connection, chapterIds))
    const converge = () => sixAtOnce(chapters, ({ id, projectId }) => convergeChapter(sync, id, projectId))
    await againForAnotherDataset(converge, createSyncWorkBudget({}, sync.env))
    this.#parts.news.tellSoon()
  }

  /** Brings every chapter without sending anything, and answers how many could be had and how many could not. */
  async fetchAll(session: CloudSyncSession): Promise<{ fetched: number; failed: number }> {
    const sync = await this.#open(session)
    let count = { fetched: 0, failed: 0 }
    const fetch = async ({ id, projectId }: TargetChapter) => {
      try {
        await pullChapter(sync, id, projectId)
        count.fetched += 1
      } catch (error) {
        session.assertCurrent()
        if (isDatasetChange(error)) throw error
        count.failed += 1
      }
    }
    const fetchSome = async () => {
      count = { fetched: 0, failed: 0 }
      for (let after: string | undefined = ''; after !== undefined;) {
        const from: string = after
        const chapters = sync.db.read((connection) =>
          listChaptersToCheck(connection, from, BODY_CHECK_CHAPTERS),
        )
        await sixAtOnce(chapters, fetch)
        after = chapters.at(-1)?.id
      }
    }
    await againForAnotherDataset(fetchSome, createSyncWorkBudget({}, sync.env))
    return count
  }

  async run(session: CloudSyncSession): Promise<void> {
    const sync = await this.#open(session)
    try {
      await this.#converge(sync)
    } finally {
      this.#parts.news.tellSoon()
    }
  }

  async #open(session: CloudSyncSession, pause: () => Promise<void> = giveWay): Promise<TextSync> {
    const { db, documents, news, env = systemEnv } = this.#parts
    const fence = new AccountFenceCoordinator({
      db,
      identity: session,
      channel: 'yjs',
      forget: (connection) => forgetCloudTexts(connection, null),
      env,
    })
    const deviceId = await beginRun(db, session.userId, env)
    const queue = new SerialQueue()
    // Between two of them the rest of the program does its work.
    const inTurn = <T>(work: () => Promise<T>) => queue.run(() => pause().then(work))
    return { db, documents, session, fence, deviceId, news, inTurn, env }
  }

  #converge(sync: TextSync): Promise<void> {
    return againForAnotherDataset(
      async () => {
        const isWhole = await this.#check(sync)
        await this.#pullHeld(sync)
        // However long the look at all chapters took, there is time for what was typed.
        const budget = createSyncWorkBudget({}, sync.env)
        await convergeAll(sync, budget)
        if (!isWhole) return
        await handOverCopies(sync)
        await readDeletedChapters(sync)
        // What restored chapters have got from either goes on at once, or another computer with a copy would bring the same words
        // back beside these.
        await convergeAll(sync, budget)
        await compactQuietStreams(sync, budget)
      },
      createSyncWorkBudget({}, sync.env),
    )
  }

  /** An open chapter hears of others at once, any other within a minute. Answers whether all were checked. */
  async #check(sync: TextSync): Promise<boolean> {
    const now = sync.env.monotonic()
    if (now - this.#checkedAt >= BODY_CHECK_INTERVAL_MS || isLossCheckDue(sync)) {
      await checkAllBodies(sync)
      this.#checkedAt = now
      return true
    }
    const open = this.#parts.openChapterIds()
    await checkBodies(
      sync,
      sync.db.read((connection) => listGivenChapters(connection, open)),
    )
    return false
  }

  /** Whoever has a chapter open reads there what others write, even while the cloud does not take their own words. */
  async #pullHeld(sync: TextSync): Promise<void> {
    const { db, session, env } = sync
    const moment = { owner: session.userId, now: env.now() }
    const open = this.#parts.openChapterIds()
    const held = db.read((connection) => listHeldChapters(connection, open, moment))
    await sixAtOnce(held, async ({ id, projectId }) => {
      await pullChapter(sync, id, projectId).catch((error: unknown) => {
        session.assertCurrent()
        if (isDatasetChange(error)) throw error
        // It has its turn with the others, which says what is wrong.
      })
    })
  }
}

/** Gives every chapter that is not in line its turn, as far as the budget goes. */
async function convergeAll(sync: TextSync, budget: SyncWorkBudget): Promise<void> {
  const seen = new Set<string>()
  while (budget.canStart() && (await convergeSome(sync, seen, budget))) await budget.yield()
}

/** Answers whether there was anything to do, beside chapters that had their turn. */
async function convergeSome(sync: TextSync, seen: Set<string>, budget: SyncWorkBudget): Promise<boolean> {
  const { db, session, env } = sync
  const limit = TARGETS + seen.size
  const waiting = db
    .read((connection) =>
      listConvergenceTargets(connection, { owner: session.userId, now: env.now(), limit }),
    )
    .filter(({ id }) => !seen.has(id))
  const isDone = waiting.length === 0
  for (const { id } of waiting) seen.add(id)
  await sixAtOnce(waiting, async (chapter) => {
    if (budget.canStart()) await convergeOne(sync, chapter)
  })
  return !isDone
}

/** Works on a few at a time. What is under way ends before the first failure is told. */
async function sixAtOnce<Item>(items: readonly Item[], work: (item: Item) => Promise<void>): Promise<void> {
  const waiting = [...items]
  const worker = async () => {
    for (let item = waiting.shift(); item; item = waiting.shift()) await work(item)
  }
  const ended = await Promise.allSettled(Array.from({ length: CHAPTERS_AT_ONCE }, worker))
  const failure = ended.find((end) => end.status === 'rejected')
  if (failure) throw failure.reason
}

export const chapterText = (ownerUserId: string, chapterId: string): SyncScope => ({
  ownerUserId,
  channel: 'yjs',
  scopeId: chapterId,
})

/** One chapter that cannot go does not keep the others back; a line that is broken does. */
async function convergeOne(sync: TextSync, { id, projectId }: TargetChapter): Promise<void> {
  const { db, session, inTurn, env } = sync
  const record = (failure: ReturnType<typeof classifySyncFailure> | null) =>
    inTurn(() =>
      db.writeTransaction((connection) => {
        if (!session.isCurrent()) return
        recordSyncRunOutcome(connection, chapterText(session.userId, id), failure, failure ? 1 : 0, env)
        if (!failure) noteInLine(connection, id, env.now())
      }, 'streamed'),
    )
  try {
    await convergeChapter(sync, id, projectId)
    await record(null)
  } catch (error) {
    if (isDatasetChange(error)) throw error
    // Somebody has deleted it meanwhile.
    if (db.read((connection) => listGivenChapters(connection, [id])).length === 0) return
    const failure = classifySyncFailure(error)
    await record(failure)
    if (isLineBroken(error)) throw error
  }
}
