// How long a save waits when its author comes back while free pages are given back to the disk.

import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { type Connection, LocalDatabase, resolveLocalDataPaths } from '../../../main/runtime/index.ts'
import { maintainLocalStorage } from '../../../main/shell/storage/maintenance.ts'
import { type Line, timeOf } from '../figures.mjs'

/**
 * At so many moments, spread evenly over the maintenance, a save comes in, one in each round.
 */
const ROUNDS = 60
const LIMIT_MS = 150

export async function run(): Promise<Line[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-maintenance-'))
  // Bound, because `now` needs its `performance` when it is called as a plain function.
  const realNow = performance.now.bind(performance)
  let skippedMs = 0
  // From here on, whatever asks `performance.now` in this thread gets the skipped time on top. A
  // duration stays right as long as nothing is skipped between its start and its end.
  performance.now = () => realNow() + skippedMs
  try {
    const template = join(folder, 'template.sqlite')
    const first = new LocalDatabase(template)
    await first.enqueueWrite(deleteLongNovel)
    // Closed before it is copied, since the rounds take this one file and nothing that SQLite may
    // keep beside it.
    first.close()
    /** Everybody finds the same pages, and nobody has written for a while. */
    const maintain = async (account: string, meanwhile: (database: LocalDatabase) => Promise<unknown>) => {
      const paths = resolveLocalDataPaths(folder, account)
      mkdirSync(dirname(paths.databasePath), { recursive: true })
      copyFileSync(template, paths.databasePath)
      const database = new LocalDatabase(paths.databasePath)
      await database.writeTransaction(save)
      // The save just made now seems a minute old. This has to come before `timeOf` starts, or the
      // minute would be counted as maintenance.
      skippedMs += 60_000
      const pages = () => database.read((db) => Number(db.pragma('page_count', { simple: true })))
      const before = pages()
      // Both start together, and the time runs until the later of them is done.
      const takesMs = await timeOf(() =>
        Promise.all([maintainLocalStorage(database, paths, () => true), meanwhile(database)]),
      )
      const given = before - pages()
      database.close()
      // The account's folder goes as well, so the next round can use the same name and begin with
      // a new copy.
      rmSync(dirname(paths.databasePath), { recursive: true })
      return { given, takesMs }
    }
    const maintainAlone = () => maintain('nobody', async () => {})
    // The first thread takes longer to start, and then half the saves would come too late.
    await maintainAlone()
    const { given, takesMs } = await maintainAlone()
    // With too few pages given back a save would have nothing to wait for, and the figure would
    // look good without having measured anything.
    if (given < 2000) throw new Error(`Only ${given} pages were given back`)
    const waits: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      await maintain('author', async (database) => {
        // If the maintenance takes 600 ms by itself, the saves come after 0, 10, 20 and so on up
        // to 590 ms.
        await sleep((takesMs * round) / ROUNDS)
        waits.push(await timeOf(() => database.writeTransaction(save)))
      })
    }
    if (process.env.VERBOSE) console.error(takesMs, waits)
    // The longest wait counts and not the median, because a single long one is what an author
    // would notice: 75 ms give 0.5, and 150 just meet the target.
    const ratio = Math.max(...waits) / LIMIT_MS
    return [{ name: `the longest save while free pages are given back / ${LIMIT_MS} ms`, ratio, target: 1 }]
  } finally {
    // The clock belongs to the whole thread, so it is put back even when a round has failed.
    performance.now = realNow
    rmSync(folder, { recursive: true, force: true })
  }
}

/** What lies behind it in the file has to move, which takes longest. */
function deleteLongNovel(db: Connection): void {
  // `deleted` is filled first, so that its pages lie before those of `kept`. Dropping it leaves a
  // gap of some 24 MB with as much behind it.
  for (const novel of ['deleted', 'kept'])
    db.exec(`
      CREATE TABLE ${novel} (text BLOB);
      WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 6000)
      INSERT INTO ${novel} SELECT randomblob(4000) FROM n;
    `)
  db.exec('DROP TABLE deleted')
}

function save(db: Connection): void {
  // The key is fixed, so a repeated save replaces its one row and the table doesn't grow.
  db.exec("INSERT OR REPLACE INTO user_settings (key, value_json, updated_at) VALUES ('bench', '1', 0)")
}
