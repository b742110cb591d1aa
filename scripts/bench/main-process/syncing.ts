// What cloud sync costs an author who writes meanwhile: how soon a key is saved, and how many calls a day offline makes.

import { AsyncLocalStorage } from 'node:async_hooks'
import { type ChildProcess, fork } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { Replica } from '../../../main/novel/documents/novel-on-disk.ts'
import {
  createChapters,
  createProject,
  finishedBodyOf,
  getChapterCollabRegistry,
} from '../../../main/novel/index.ts'
import { readSyncHealth } from '../../../main/sync/health/health.ts'
import { recordEntityCreate } from '../../../main/sync/outbox/index.ts'
import { type SignedInAccount, SyncedComputer } from '../../../main/sync/synced-computer.ts'
import { paragraphOf } from '../../../shared/document/index.ts'
import { type Line, quantile } from '../figures.mjs'
import { moment } from './starts/page.ts'

const CHAPTERS = 400
const ASSETS = 6_000
const LINE = 'The keeper lights the lamp, and rain goes on over the harbour. '
/** The slowest twentieth of fewer keys is a matter of luck: the disk takes longer for some. */
const ROUNDS = 10
/**
 * Over ten rounds each side of a comparison gets 1,600 keys, so its slowest twentieth is 80 of
 * them.
 */
const KEYS = 160
/** From one that is saved to the next: faster than anybody types. */
const KEY_MS = 25
const OFFLINE_KEYS = 5_000

export const programs = [
  'scripts/bench/main-process/starts/cloud.ts',
  'scripts/bench/main-process/starts/page.ts',
]

export async function run(cloudProgram: string, pageProgram: string): Promise<Line[]> {
  // One after the other: the first cloud, which runs in this very process, has stopped before any
  // key is timed.
  return [await pushesAfterADay(), ...(await keysMeanwhile(cloudProgram, pageProgram))]
}

async function pushesAfterADay(): Promise<Line> {
  const cloud = await TestCloud.start()
  try {
    const computer = SyncedComputer.withSyncOn(cloud)
    const chapterId = await writeNovel(computer, { chapters: 1, assets: 0 })
    // The novel itself goes up first and the counts are cleared after it, so that only the calls
    // caused by the typing are left to count.
    await computer.syncRows()
    await computer.syncTexts()
    const { calls } = cloud.backend.cloud
    calls.clear()
    await typeKeys(computer, chapterId, OFFLINE_KEYS)
    await computer.syncTexts()
    // Adds up the counts of all calls whose name starts with Push. At the target of 0.03, 5,000
    // keys may cost 150 of them.
    const pushes = [...calls].reduce((sum, [name, count]) => sum + (name.startsWith('Push') ? count : 0), 0)
    // Without this, a sync that sent nothing would have a ratio of 0 and look perfect.
    if (pushes === 0) throw new Error('Nothing was sent.')
    return { name: 'pushes after a day offline / keys typed', ratio: pushes / OFFLINE_KEYS, target: 0.03 }
  } finally {
    await cloud.stop()
  }
}

async function keysMeanwhile(cloudProgram: string, pageProgram: string): Promise<Line[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-syncing-'))
  const cloud = fork(cloudProgram)
  const page = new Worker(pageProgram)
  try {
    // The first message of the cloud is the account. Nothing is awaited between the fork and this
    // line, so the listener is there before the message can arrive.
    const [account] = (await once(cloud, 'message')) as [SignedInAccount]
    const computer = SyncedComputer.withSyncOn(account, join(folder, 'app.sqlite'))
    const chapterId = await writeNovel(computer, { chapters: CHAPTERS, assets: ASSETS })
    // Has to come before the comparisons: without it no write would be timed, and the whole of
    // each key would be counted as hearing.
    timeWrites(computer)
    const syncAll = () => Promise.all([computer.syncRows(), computer.syncTexts()])
    // In each round the cloud is emptied first, so there is a whole novel to send again. The loop
    // asks isOver only between two syncs; one that is under way runs to its end.
    const first = await compare({ computer, chapterId, page }, async (isOver) => {
      await beginAnew(cloud)
      while (!isOver()) await syncAll()
    })
    const checks = await compare({ computer, chapterId, page }, async (isOver) => {
      // Runs beside the loop below and is awaited after it, so that no poll reaches into the next
      // quiet keys.
      const polling = pollHealth(computer, account.userId, isOver)
      while (!isOver()) {
        // As if a day had gone by since the last look at everything.
        await computer.do((db) => db.exec('DELETE FROM sync_replica_scan_state'))
        computer.checkAllTexts()
        await syncAll()
      }
      await polling
    })
    computer.documents.dispose()
    computer.db.close()
    return [
      { name: 'key to "saved" (p95), first sync running / not', ratio: first, target: 1.5 },
      {
        name: 'key to "saved" (p95), with checks and health polls running / without',
        ratio: checks,
        target: 1.2,
      },
    ]
  } finally {
    // The cloud's process takes the disconnect as its sign to stop.
    cloud.disconnect()
    await page.terminate()
    rmSync(folder, { recursive: true, force: true })
  }
}

async function beginAnew(cloud: ChildProcess): Promise<void> {
  // The cloud does not look at what the message says; any message empties it. Its next message is
  // taken as the answer, so two of these must not overlap.
  cloud.send('begin anew')
  await once(cloud, 'message')
}

async function pollHealth(
  { db }: SyncedComputer,
  currentUserId: string,
  isOver: () => boolean,
): Promise<void> {
  while (!isOver()) {
    db.read((connection) => readSyncHealth(connection, { currentUserId, enabled: true }))
    await delay(50)
  }
}

/** The keys while something goes on against those while nothing does, in turns. */
async function compare(
  { computer, chapterId, page }: { computer: SyncedComputer; chapterId: string; page: Worker },
  goesOn: (isOver: () => boolean) => Promise<void>,
): Promise<number> {
  const times = { quiet: [] as KeyTime[], busy: [] as KeyTime[] }
  for (let round = 0; round < ROUNDS; round++) {
    times.quiet.push(...(await typeKeys(computer, chapterId, KEYS, page)))
    let isOver = false
    // Not awaited here: it has to go on while the keys below are typed. It learns that they are
    // done through the variable that its callback reads.
    const going = goesOn(() => isOver)
    times.busy.push(...(await typeKeys(computer, chapterId, KEYS, page)))
    isOver = true
    // Waits until the work has really ended, or its rest would slow the quiet keys of the next
    // round.
    await going
  }
  // The keys of all rounds are put together before the quantile is taken, so a single bad round
  // does not decide it alone.
  const [quiet, busy] = [times.quiet, times.busy].map((keys) =>
    quantile(
      keys.map(({ saved }) => saved),
      0.95,
    ),
  )
  if (process.env.SHOW) console.log({ quiet: slowestOf(times.quiet), busy: slowestOf(times.busy) })
  return busy! / quiet!
}

/**
 * Milliseconds from a key in a page to the moment when its author hears that it is saved, and what they went into. It
 * waits also while the program is busy and has not even heard of it.
 */
interface KeyTime {
  saved: number
  /**
   * This and the two below add up to saved: from the key to the start of its write, the write
   * itself, and from its end until the author hears of it.
   */
  waiting: number
  writing: number
  hearing: number
}

/** The means of the slowest twentieth. */
function slowestOf(keys: readonly KeyTime[]): KeyTime {
  // Of 1,600 keys these are 80. Rounding up leaves at least one key for a short list; an empty one
  // would give NaN. Sorting a copy leaves the caller's order alone.
  const slowest = keys.toSorted((one, other) => other.saved - one.saved).slice(0, Math.ceil(keys.length / 20))
  const mean = (part: keyof KeyTime) => slowest.reduce((sum, key) => sum + key[part], 0) / slowest.length
  return {
    saved: mean('saved'),
    waiting: mean('waiting'),
    writing: mean('writing'),
    hearing: mean('hearing'),
  }
}

/** When the write of the key that is being saved has begun and ended. */
const writeOfKey = new AsyncLocalStorage<{ began: number; ended: number }>()

function timeWrites({ db }: SyncedComputer): void {
  const write = db.enqueueWrite.bind(db)
  // Replaces the method on this one database. Writes that do not come from a key, such as those of
  // the sync, pass through untimed.
  db.enqueueWrite = (task, writeClass) => {
    // Read when the write is queued, not when it runs: by then the task may be called from the
    // context of some other write.
    const key = writeOfKey.getStore()
    if (!key) return write(task, writeClass)
    return write((connection) => {
      // Should one key lead to several writes, the times of the last one stay.
      key.began = moment()
      const result = task(connection)
      key.ended = moment()
      return result
    }, writeClass)
  }
}

async function nextKey(page: Worker): Promise<number> {
  page.postMessage(KEY_MS)
  const [pressed] = (await once(page, 'message')) as [number]
  // The page's own clock reading, not the time of arrival: if the program is too busy to take the
  // message, that delay counts as waiting. Both threads read the same clock, so the times can be
  // subtracted.
  return pressed
}

async function typeKeys(
  { documents }: SyncedComputer,
  chapterId: string,
  count: number,
  page?: Worker,
): Promise<KeyTime[]> {
  const token = randomUUID()
  const { live } = await documents.acquire(chapterId, { kind: 'operation', token })
  // Starts from the state of the open chapter, so that the updates it makes build on text which
  // the chapter already has.
  const editor = new Replica(live.encodeState())
  const times: KeyTime[] = []
  for (let key = 0; key < count; key++) {
    // The update is made before the key is pressed, so the work of the editor is not in the times.
    const updateBytes = editor.type('m')
    const pressed = page ? await nextKey(page) : moment()
    // Both start at the key, so if no write is recorded, waiting and writing are 0 and everything
    // is hearing. That is so for the offline keys, whose times nobody reads.
    const write = { began: pressed, ended: pressed }
    await writeOfKey.run(write, () =>
      documents.mutateChapter(chapterId, {
        source: 'local',
        clientUpdateId: randomUUID(),
        updateBytes,
      }),
    )
    const heard = moment()
    // As for an open editor.
    getChapterCollabRegistry().noteTyping(chapterId)
    const { began, ended } = write
    times.push({
      saved: heard - pressed,
      waiting: began - pressed,
      writing: ended - began,
      hearing: heard - ended,
    })
  }
  // The same token as for acquire gives up just this hold on the chapter.
  documents.release(chapterId, token)
  return times
}

/** Answers the chapter that is written in. */
function writeNovel(
  computer: SyncedComputer,
  { chapters, assets }: { chapters: number; assets: number },
): Promise<string> {
  return computer.do((db) => {
    const { id: projectId } = createProject(db, { title: 'Tides', language: 'en-US' })
    // 20 paragraphs of four times twelve words make 960 words a chapter.
    const body = () => finishedBodyOf(Array.from({ length: 20 }, () => paragraphOf(LINE.repeat(4))))
    const written = Array.from({ length: chapters }, (_, at) => ({ title: `${at}`, body: body() }))
    const insert = db.prepare(
      `INSERT INTO assets (id, project_id, type, name, core_setting, created_at, updated_at)
       VALUES (?, ?, 'character', ?, ?, 0, 0)`,
    )
    for (let at = 0; at < assets; at++) {
      insert.run(`asset ${at}`, projectId, `Somebody ${at}`, LINE)
      // The insert is bare SQL, so the creation is recorded for the sync by hand, in the same task
      // as the row.
      recordEntityCreate(db, 'assets', `asset ${at}`)
    }
    // Needs at least one chapter; with none, this would be undefined.
    return createChapters(db, projectId, written)[0]!
  })
}
