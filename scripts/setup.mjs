// Makes a fresh clone ready: packages, the compiled SQLite addon, a browser. Uses only what Node itself
// brings, because it runs before anything is installed. Every step asks first whether it is still needed,
// so a later start passes through here in a few milliseconds.

import { spawnSync } from 'node:child_process'
import { createHash, randomUUID } from 'node:crypto'
import {
  accessSync,
  constants,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Larkspindle needs Node 20.19 or newer, and this is ${process.version}.`)
  process.exit(1)
}

export const root = join(import.meta.dirname, '..')

const LONGEST_SET_UP_MS = 30 * 60_000

export function setUp() {
  alone(() => {
    installSystemPackages()
    installPackages()
    buildDatabaseAddon()
  })
}

/**
 * Runs `task` while no other process does anything to this clone; a second start waits for the first. The locks are
 * numbered files, and the latest counts: it holds the id of its process, so one that was killed holds up nobody.
 */
export function alone(task) {
  const name = `larkspindle-${createHash('sha256').update(root).digest('hex').slice(0, 16)}.lock`
  let lock = take(name)
  for (let waits = 0; !lock; waits++) {
    if (waits === 20) say('Waiting for another start that sets this clone up')
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 50)
    lock = take(name)
  }
  try {
    return task()
  } finally {
    writeFileSync(lock, RELEASED)
  }
}

const RELEASED = 'released'

/** Nobody takes a lock from another: who finds the latest one free makes the next, and only one of them can. */
function take(name) {
  const latest = numbersOf(name).at(-1) ?? 0
  const pathOf = (number) => join(tmpdir(), `${name}.${number}`)
  if (latest && isHeld(pathOf(latest))) return undefined
  const lock = pathOf(latest + 1)
  try {
    writeFileSync(lock, String(process.pid), { flag: 'wx' })
  } catch (error) {
    if (error.code !== 'EEXIST') throw error
    return undefined
  }
  const numbers = numbersOf(name)
  if (numbers.at(-1) !== latest + 1) {
    // Others have been here since, and have cleared up behind them.
    rmSync(lock, { force: true })
    return undefined
  }
  for (const number of numbers.slice(0, -2)) {
    try {
      rmSync(pathOf(number), { force: true })
    } catch {
      // It is another user's.
    }
  }
  return lock
}

const numbersOf = (name) =>
  readdirSync(tmpdir())
    .filter((file) => file.startsWith(`${name}.`))
    .map((file) => Number(file.slice(name.length + 1)))
    .sort((a, b) => a - b)

function isHeld(lock) {
  try {
    const { mtimeMs } = statSync(lock)
    const holder = readFileSync(lock, 'utf8')
    if (holder === RELEASED) return false
    // Its maker is just about to write its id.
    if (!holder) return Date.now() - mtimeMs < 10_000
    // After a restart of the system the id may be somebody else's.
    if (Date.now() - mtimeMs > LONGEST_SET_UP_MS) return false
    process.kill(Number(holder), 0)
    return true
  } catch (error) {
    return error.code === 'EPERM'
  }
}

function installPackages() {
  const lock = readFileSync(join(root, 'package-lock.json'))
  const wanted = createHash('sha256').update(lock).digest('hex')
  const mark = join(root, 'node_modules', '.larkspindle-lock')
  if (existsSync(mark) && readFileSync(mark, 'utf8') === wanted) return
  say('Installing packages')
  run('npm', ['ci', '--ignore-scripts', '--no-audit', '--no-fund'], { env: environmentOfNpm() })
  writeFileSync(mark, wanted)
}

/** Where the home folder takes nothing, npm keeps elsewhere what it fetches. */
function environmentOfNpm() {
  if (isAllowed(homedir(), constants.W_OK)) return process.env
  const folder = join(tmpdir(), 'larkspindle-npm')
  return { npm_config_cache: folder, npm_config_devdir: join(folder, 'headers'), ...process.env }
}

const addonFolder = join(root, 'node_modules', 'better-sqlite3')
const builtAddon = join(addonFolder, 'build', 'Release', 'better_sqlite3.node')

/** Where the compiled addon is kept for every later clone. */
function keptAddon() {
  const { packages } = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8'))
  const { version } = packages['node_modules/better-sqlite3']
  const cache = process.env.NATIVE_CACHE ?? join(homedir(), '.cache', 'larkspindle', 'addons')
  const { platform, arch, versions } = process
  return join(cache, `better-sqlite3-${version}-abi${versions.modules}-${platform}-${arch}.node`)
}

/** The SQLite addon is compiled from the source inside its package. */
function buildDatabaseAddon() {
  if (canLoad(builtAddon)) return
  // Never written over: an older Node may be running a program on it.
  rmSync(builtAddon, { force: true })
  const kept = keptAddon()
  mkdirSync(dirname(builtAddon), { recursive: true })
  if (canLoad(kept)) {
    copyFileSync(kept, builtAddon)
    return
  }
  say('Compiling the SQLite addon (once, about two minutes)')
  compileAddon()
  try {
    mkdirSync(dirname(kept), { recursive: true })
    const temporary = `${kept}.${randomUUID()}`
    copyFileSync(builtAddon, temporary)
    renameSync(temporary, kept)
  } catch {
    say(`${dirname(kept)} cannot be written to, so the next clone will compile the addon again`)
  }
}

/** In a folder with a plain name: the makefile takes a blank or a quotation mark in a path for its own. */
function compileAddon() {
  const folder = mkdtempSync(join(tmpdir(), 'larkspindle-addon-'))
  try {
    const isSource = (path) => path !== join(addonFolder, 'build')
    cpSync(addonFolder, folder, { recursive: true, dereference: true, filter: isSource })
    // Most installations of Node bring their headers along; others are downloaded.
    const node = join(dirname(process.execPath), '..')
    const headers = existsSync(join(node, 'include', 'node', 'node.h')) ? { npm_config_nodedir: node } : {}
    run('npm', ['run', 'build-release'], {
      cwd: folder,
      ...QUIET,
      env: { ...environmentOfNpm(), ...headers },
    })
    copyFileSync(join(folder, 'build', 'Release', 'better_sqlite3.node'), builtAddon)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Another version of Node wants an addon of its own. */
function canLoad(addon) {
  if (!existsSync(addon)) return false
  try {
    process.dlopen({ exports: {} }, addon)
    return true
  } catch {
    return false
  }
}

function isAllowed(path, access) {
  try {
    accessSync(path, access)
    return true
  } catch {
    return false
  }
}

/** Paths of installed browsers, the one that the program would take first. */
export const installedBrowsers = () =>
  JSON.parse(readFileSync(join(root, 'desktop/browser/names-on-path.json'), 'utf8')).flatMap(
    (name) => findOnPath(name) ?? [],
  )

/**
 * Everything that the system lacks, at once and before anything else is done. On other systems the desktop host
 * looks for a browser in the usual places, and the compiler says itself what is missing.
 */
function installSystemPackages() {
  if (process.platform !== 'linux') return
  const hasAddon = canLoad(builtAddon) || canLoad(keptAddon())
  const missing = hasAddon ? [] : ['python3', 'make', 'g++'].filter((program) => !findOnPath(program))
  if (!process.env.LARKSPINDLE_BROWSER && !installedBrowsers().length) missing.push('chromium')
  if (!missing.length) return
  const names = missing.join(', ')
  if (!findOnPath('apt-get'))
    throw new SetUpError(`Larkspindle needs ${names}. Please install what is missing.`)
  const install = ['install', '-y', '--no-install-recommends', ...missing]
  if (process.getuid?.() !== 0) {
    throw new SetUpError(
      `Larkspindle needs ${names}. Install what is missing with:\n\n  sudo apt-get update && sudo apt-get ${install.join(' ')}\n`,
    )
  }
  say(`Installing ${names}`)
  const quietly = { ...QUIET, env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
  run('apt-get', ['update'], quietly)
  run('apt-get', install, quietly)
}

/** A failure that the person at the terminal can mend; its message says how. */
export class SetUpError extends Error {}

/** For programs that have much to say when all goes well: what they said is shown when it does not. */
const QUIET = { stdio: ['ignore', 'pipe', 'pipe'], encoding: 'utf8', maxBuffer: 64 * 1024 * 1024 }

export function run(program, args, options = {}) {
  const windowsScript = process.platform === 'win32' && program === 'npm'
  const result = spawnSync(windowsScript ? 'npm.cmd' : program, args, {
    cwd: root,
    stdio: ['ignore', 'inherit', 'inherit'],
    shell: windowsScript,
    ...options,
  })
  if (result.error) throw result.error
  if (result.status === 0) return
  for (const said of [result.stdout, result.stderr]) if (said) console.error(String(said))
  throw new SetUpError(`'${program} ${args.join(' ')}' failed.`)
}

function findOnPath(program) {
  const places = (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, program))
  return places.find((place) => isAllowed(place, constants.X_OK))
}

function say(line) {
  console.log(`[set-up] ${line}`)
}

/** Runs a command's main function; a mendable failure ends it with its message alone. */
export async function main(task) {
  try {
    await task()
  } catch (error) {
    if (!(error instanceof SetUpError)) throw error
    console.error(error.message)
    process.exitCode = 1
  }
}
