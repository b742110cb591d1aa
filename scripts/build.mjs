// Builds what changed since the last build: the pages, the main process with its workers, the bridge script.

import { existsSync, readdirSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { alone, main, root, run, setUp } from './setup.mjs'

const builds = [
  {
    config: 'vite.config.ts',
    made: 'dist/pages/index.html',
    from: ['renderer', 'shared', 'bridge'],
  },
  {
    config: 'vite.main.config.ts',
    made: 'dist/main/index.js',
    from: ['skills', 'main', 'desktop', 'shared', 'bridge', 'proto', 'backend', 'resources', 'templates'],
  },
  { config: 'vite.bridge.config.ts', made: 'dist/bridge/bridge.js', from: ['bridge', 'shared'] },
]

/** Whoever asks, a test run included, gets the program that authors get. */
const PRODUCTION = { ...process.env, NODE_ENV: 'production' }

export function build() {
  alone(buildWhatChanged)
}

function buildWhatChanged() {
  for (const { config, made, from } of builds) {
    // Comes last: a build that was killed, or for which the disk had no room, leaves files that look whole.
    const mark = `${join(root, made)}.built`
    if (!existsSync(join(root, made)) || !isCurrent(mark, ['package-lock.json', config, ...from])) {
      const begunAt = new Date()
      run('npx', ['vite', 'build', '--logLevel', 'warn', '-c', config], { env: PRODUCTION })
      if (made === 'dist/main/index.js') prepareEmptyDatabase()
      writeFileSync(mark, '')
      // What was saved meanwhile may not be in it.
      utimesSync(mark, begunAt, begunAt)
    }
  }
}

/** Whether a file is newer than everything it was made from. */
export function isCurrent(made, sources) {
  const builtAt = existsSync(made) ? statSync(made).mtimeMs : 0
  return sources.every((source) => newestChange(join(root, source)) <= builtAt)
}

/** A signed-out start copies this database instead of running every migration. */
function prepareEmptyDatabase() {
  const file = join(root, 'dist', 'main', 'empty-account.sqlite')
  run('node', ['dist/main/migrate.js', file], { stdio: ['ignore', 'ignore', 'inherit'] })
}

function newestChange(path) {
  const stat = statSync(path)
  if (!stat.isDirectory()) return stat.mtimeMs
  return readdirSync(path).reduce(
    (newest, name) => Math.max(newest, newestChange(join(path, name))),
    stat.mtimeMs,
  )
}

if (process.argv[1] === import.meta.filename) {
  await main(() => {
    setUp()
    build()
  })
}
