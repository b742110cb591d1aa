// What the frame around every subject costs: the start, a request, a push, a write, the opening of an account.

import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import Database from 'better-sqlite3'
import { chromium } from 'playwright-core'
import { createDesktopHost } from '../../../desktop/index.ts'
import {
  answerRequest,
  broadcastToAllWindows,
  answer,
  noInput,
  setPushTargets,
} from '../../../main/ipc/index.ts'
import { accountRuntime, createEmptyAccountDatabase, LocalDatabase } from '../../../main/runtime/index.ts'
import { runMigrations } from '../../../main/runtime/migrations/index.ts'
import { type Line, median } from '../figures.mjs'

/**
 * Has to hold main/index.js and bridge/bridge.js, which are read from here, so this module must
 * run from a direct subfolder of the built program.
 */
const built = join(import.meta.dirname, '..')
const ORIGIN = 'https://larkspindle.invalid'

export const programs = ['scripts/bench/program/hosts/bookshelf.ts']

/**
 * The measurements run one after another, so none disturbs the next, and those that need the disk
 * keep to their own subfolders of one temporary folder, which is removed even when one of them
 * throws.
 */
export async function run(bareHost: string): Promise<Line[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-frame-'))
  try {
    return [
      await firstPaint(folder, bareHost),
      ...(await messages(folder)),
      await writes(folder),
      await opening(folder),
      emptyAccount(),
    ]
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 })
  }
}

/** Node's start to the first paint, in turns; the first of each also creates its profile. */
async function firstPaint(folder: string, bareHost: string): Promise<Line> {
  // The clock stops at the first line of output that matches; ending the child comes later and is
  // not counted. Waiting for its exit frees the data folder, which the next round opens again.
  const time = async (args: string[], shows: RegExp) => {
    const startedAt = performance.now()
    const child = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'ignore'] })
    await line(child, shows)
    const elapsed = performance.now() - startedAt
    // A child that has already ended with a code is not waited for: its exit event may be over,
    // and the wait would then not end.
    if (child.exitCode === null) {
      child.kill('SIGTERM')
      await once(child, 'exit')
    }
    return elapsed
  }
  const program = [
    join(built, 'main', 'index.js'),
    '--headless',
    '--devtools-port=0',
    `--data-dir=${folder}/program`,
  ]
  const times: { ours: number[]; bare: number[] } = { ours: [], bare: [] }
  for (let round = 0; round <= 7; round++) {
    const bare = await time([bareHost, join(folder, 'bare'), built], /^painted/)
    const ours = await time(program, /^devtools/)
    if (round === 0) continue
    times.bare.push(bare)
    times.ours.push(ours)
  }
  return { name: 'start to first paint', ratio: median(times.ours) / median(times.bare), target: 1.3 }
}

/**
 * Leaving the loop at the first match also closes the reader. If the output ends without a match,
 * the error ends the whole benchmark instead of yielding a false time.
 */
async function line(child: ChildProcess, shows: RegExp): Promise<void> {
  for await (const text of createInterface(child.stdout!)) if (shows.test(text)) return
  throw new Error('The program ended too early')
}

/** The same page asks the host directly and through bridge and gateway; then it hears pushes both ways. */
async function messages(folder: string): Promise<Line[]> {
  // Serves one tiny page from memory. The line put before the bridge script keeps the raw
  // hostConnection as window.connection, so that the same page can also go around the bridge.
  const host = createDesktopHost({
    name: 'Bench',
    origin: ORIGIN,
    mediaScheme: 'quillvane-media',
    source: {
      page: async () => ({
        status: 200,
        headers: { 'Content-Type': 'text/html' },
        body: Buffer.from('<p>Bench'),
      }),
      media: async () => ({ status: 404 }),
    },
    bridgeScript: `window.connection = hostConnection;\n${readFileSync(join(built, 'bridge', 'bridge.js'), 'utf8')}`,
    dataFolder: join(folder, 'messages'),
    secretsFolder: join(folder, 'secrets'),
    headless: true,
    devtoolsPort: 0,
    background: { light: 'white', dark: 'black' },
    contentPolicy: "default-src 'none'; connect-src 'self'",
  })
  const size = { width: 800, height: 600 }
  const window = await host.openWindow({ path: '/', size, smallest: size })
  const page = { id: 'page', windowId: window.id, push: window.push.bind(window), onGone: () => () => {} }
  accountRuntime.select('bench')
  answer('projectListDeleted', noInput, () => [])
  // Both routes end in an empty list: 'bare' is answered on the spot, everything else goes through
  // answerRequest. The ratio thus shows the cost of the route, not of a query.
  window.onRequest((request) =>
    request.channel === 'bare' ? Promise.resolve([]) : answerRequest({ ...request, page }, ORIGIN),
  )
  setPushTargets(() => [page])
  await window.painted
  const browser = await chromium.connectOverCDP(host.devtoolsAddress!)
  const view = browser.contexts()[0]!.pages()[0]!
  const inPage = (script: string) => view.evaluate(script) as Promise<number>

  // Builds a script that makes 500 calls, each after the answer to the last, and reads the clock
  // inside the page, so that the devtools connection adds nothing to the figure.
  const asking = (call: string) => `(async () => {
    const startedAt = performance.now()
    for (let call = 0; call < 500; call++) await ${call}
    return performance.now() - startedAt
  })()`
  // The order matters: the page listens, raises window.ready, and only then do the pushes start.
  // One push sent too early would be lost, the count would stop short of 10,000 and the promise
  // would stay open. The clock starts with the first push heard.
  const hearing = (channel: string, listen: string, push: () => void) => async () => {
    const heard = inPage(`new Promise((resolve) => {
      let count = 0, startedAt
      ${listen}(() => {
        startedAt ??= performance.now()
        if (++count === 10000) resolve(performance.now() - startedAt)
      })
      window.ready = true
    })`)
    await view.waitForFunction('window.ready')
    for (let count = 0; count < 10_000; count++) push()
    const elapsed = await heard
    // Lowered again, or the next measurement would take the old flag for its own and push before
    // its listener is there.
    await inPage('window.ready = false')
    return elapsed
  }
  // The listen text is called with the counting function, so the raw connection needs an arrow
  // around it that adds the channel name. The payload is the same as in the other direction of the
  // comparison.
  const pushBare = hearing('bare', "((heard) => connection.listen('bare', heard))", () =>
    window.push('bare', { projectId: 'p', chapterId: 'c', reviewInputHash: 'h' }),
  )
  const pushOurs = hearing('ours', 'quillVane.onConsistencyFindingsUpdated', () =>
    broadcastToAllWindows('consistencyFindingsUpdated', {
      projectId: 'p',
      chapterId: 'c',
      reviewInputHash: 'h',
    }),
  )
  try {
    const requests = await inTurns(
      9,
      () => inPage(asking('quillVane.listDeletedProjects()')),
      () => inPage(asking("connection.request('bare', [{ accountGeneration: 0 }])")),
    )
    const pushes = await inTurns(5, pushOurs, pushBare)
    // Pushes are judged by speed, so the quotient of times is turned over: 1.25 times as long
    // gives 0.8, the lowest that the target allows.
    return [
      { name: 'gateway round trip', ratio: requests, target: 1.2 },
      { name: '10,000 pushes', ratio: 1 / pushes, target: 0.8, atLeast: true },
    ]
  } finally {
    await browser.close()
    await host.close()
  }
}

/**
 * Answers the median time of ours divided by that of bare, so above 1 means slower. The two never
 * overlap, as the object awaits bare before it starts ours. Round 0 is thrown away, so each side
 * runs once more than `rounds` says.
 */
async function inTurns(
  rounds: number,
  ours: () => Promise<number>,
  bare: () => Promise<number>,
): Promise<number> {
  const times: { ours: number[]; bare: number[] } = { ours: [], bare: [] }
  for (let round = 0; round <= rounds; round++) {
    const pair = { bare: await bare(), ours: await ours() }
    if (round === 0) continue
    times.ours.push(pair.ours)
    times.bare.push(pair.bare)
  }
  return median(times.ours) / median(times.bare)
}

/**
 * REPLACE lets every round write the same keys again; the table stops growing after the first one.
 */
const INSERT = "INSERT OR REPLACE INTO user_settings (key, value_json, updated_at) VALUES (?, '1', 0)"

async function writes(folder: string): Promise<Line> {
  // Comes before the raw connection, which can neither create the folder nor bring the
  // user_settings table.
  const database = new LocalDatabase(join(folder, 'writes', 'app.sqlite'))
  const raw = new Database(join(folder, 'writes', 'app.sqlite'))
  raw.pragma('synchronous = FULL')
  const ours = async () => {
    const startedAt = performance.now()
    for (let row = 0; row < 1000; row++) {
      await database.writeTransaction((db) => db.prepare(INSERT).run(`bench.${row}`))
    }
    return performance.now() - startedAt
  }
  // Prepares the statement anew for each row, as ours does, and commits each row by itself, so
  // that both sides do the same work in SQLite.
  const bare = async () => {
    const startedAt = performance.now()
    for (let row = 0; row < 1000; row++)
      raw.transaction(() => raw.prepare(INSERT).run(`bench.${row}`)).immediate()
    return performance.now() - startedAt
  }
  // Ten rounds of a thousand, so that a disk with moods is shared fairly.
  const ratio = await inTurns(10, ours, bare)
  raw.close()
  database.close()
  return { name: '10,000 awaited writes', ratio: 1 / ratio, target: 0.9, atLeast: true }
}

/** In milliseconds above a raw open and quick check of the same file. */
async function opening(folder: string): Promise<Line> {
  const path = join(folder, 'large', 'app.sqlite')
  const database = new LocalDatabase(path)
  const text = 'x'.repeat(100_000)
  // 4,000 rows of 100,000 one-byte characters make the 400 MB. The text takes the place of the '1'
  // in the statement, and one transaction holds all rows, which spares a commit for each.
  await database.writeTransaction((db) => {
    for (let row = 0; row < 4000; row++) db.prepare(INSERT.replace("'1'", `'${text}'`)).run(`large.${row}`)
  })
  database.close()
  const time = (open: () => { close(): void }) => {
    const startedAt = performance.now()
    const opened = open()
    const elapsed = performance.now() - startedAt
    opened.close()
    return elapsed
  }
  const times: number[] = []
  // Each round subtracts the raw time just taken from that of LocalDatabase, so a slow moment of
  // the disk weighs on both. Closing is not timed, and no round is dropped here.
  for (let round = 0; round < 9; round++) {
    const bare = time(() => {
      const raw = new Database(path)
      raw.pragma('journal_mode = WAL')
      raw.pragma('quick_check')
      return raw
    })
    times.push(time(() => new LocalDatabase(path)) - bare)
  }
  // The ratio is in milliseconds here, not a quotient: 530 ms against 500 ms raw gives 30.
  return { name: 'open a 400 MB account, ms above raw', ratio: median(times), target: 30 }
}

/** A signed-out start copies a prepared database; without it every migration would run. */
function emptyAccount(): Line {
  const time = (make: () => Database.Database) => {
    const startedAt = performance.now()
    make().close()
    return performance.now() - startedAt
  }
  const migrate = () => {
    const connection = new Database(':memory:')
    runMigrations(connection)
    return connection
  }
  // Its time is thrown away, so that whatever only the first copy has to prepare stays out of the
  // five rounds.
  time(createEmptyAccountDatabase)
  const rounds = Array.from({ length: 5 }, () => ({
    copied: time(createEmptyAccountDatabase),
    migrated: time(migrate),
  }))
  // Copying in 2 ms what takes 20 ms to migrate gives 0.1.
  const ratio = median(rounds.map(({ copied }) => copied)) / median(rounds.map(({ migrated }) => migrated))
  return { name: 'empty account, copied against migrated', ratio, target: 0.1 }
}
