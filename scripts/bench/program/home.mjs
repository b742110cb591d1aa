// How soon the author's bookshelf stands on the screen: from the start of the program, beside the desktop host
// alone with a blank page, and from the moment at which the window opens.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { runnerImport } from 'vite'
import { compile } from '../../compile.mjs'
import { root } from '../../setup.mjs'

const ROUNDS = 9
const NOVELS = 24
const WINDOW_LIMIT_MS = 500
/** By then the shelf stands. A driver that is there before slows its pages down. */
const DRIVER_LATER_MS = 2000
const BLANK_PAGE = '<!doctype html><meta charset="utf-8"><title>Blank</title><p>.'

export async function run() {
  const { Computer } = (await runnerImport(join(root, 'e2e/program.ts'), { configFile: false })).module
  const blankProgram = await compile('scripts/bench/program/hosts/blank-page.ts')
  const computer = new Computer()
  try {
    await fillShelf(computer)
    const rounds = []
    // In turns, so that whatever else the computer does falls on both; the first of each warms up.
    for (let round = 0; round <= ROUNDS; round++) {
      const blank = await timeBlankPage(blankProgram, join(computer.folder, 'blank'))
      rounds.push({ blank, ...(await timeBookshelf(computer.dataFolder)) })
    }
    const median = (figureOf) =>
      rounds
        .slice(1)
        .map(figureOf)
        .sort((one, other) => one - other)[ROUNDS >> 1]
    if (process.env.VERBOSE) console.error(rounds)
    return [
      {
        name: 'home: start to bookshelf',
        ratio: median(({ bookshelf, blank }) => bookshelf / blank),
        target: 2,
      },
      {
        name: 'home: window to bookshelf',
        ratio: median(({ afterWindow }) => afterWindow / WINDOW_LIMIT_MS),
        target: 1,
      },
    ]
  } finally {
    await computer.dispose()
  }
}

async function fillShelf(computer) {
  const program = await computer.start()
  await program.signIn('lin')
  await program.ask(async (api, count) => {
    for (let number = 1; number <= count; number++) {
      await api.createProject({
        title: `Letters from the Tide ${number}`,
        genre: '悬疑惊悚',
        language: 'en-US',
      })
    }
  }, NOVELS)
  await program.quit()
}

async function timeBlankPage(program, folder) {
  const startedAt = Date.now()
  const host = spawn(process.execPath, [program, folder, BLANK_PAGE], { stdio: ['ignore', 'pipe', 'ignore'] })
  const ended = once(host, 'exit')
  await once(host.stdout, 'data')
  const time = Date.now() - startedAt
  await ended
  return time
}

async function timeBookshelf(dataFolder) {
  const startedAt = Date.now()
  const program = spawn(
    process.execPath,
    [join(root, 'dist/main/index.js'), '--headless', '--devtools-port=0', `--data-dir=${dataFolder}`],
    // The session is known; nothing that the shelf shows waits for a backend.
    {
      stdio: ['ignore', 'pipe', 'ignore'],
      env: { ...process.env, LARKSPINDLE_API_URL: 'http://127.0.0.1:9' },
    },
  )
  const ended = once(program, 'exit')
  const address = await new Promise((resolve) => {
    createInterface(program.stdout).on('line', (line) => {
      const [, found] = /^devtools (\S+)$/.exec(line) ?? []
      if (found) resolve(found)
    })
  })
  await wait(DRIVER_LATER_MS)
  const browser = await chromium.connectOverCDP(address)
  const [page] = browser.contexts()[0].pages()
  const { openedAt, paintedAt } = await page.evaluate(bookshelfPaint)
  program.kill('SIGTERM')
  await ended
  return { bookshelf: paintedAt - startedAt, afterWindow: paintedAt - openedAt }
}

/** Runs in the page. Before the novels are there, the main area holds no text that could be painted. */
function bookshelfPaint() {
  return new Promise((resolve) => {
    new PerformanceObserver((list) => {
      const shelf = list.getEntries().find(({ element }) => element?.closest('main'))
      const openedAt = performance.timeOrigin
      if (shelf) resolve({ openedAt, paintedAt: openedAt + shelf.startTime })
    }).observe({ type: 'largest-contentful-paint', buffered: true })
  })
}
