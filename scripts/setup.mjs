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
  console.error(
    `Larkspindle needs Node 20.19 or newer, and this is ${process.version}. Get one at https://nodejs.org.`,
  )
  process.exit(1)
}

export const root = join(import.meta.dirname, '..')

const LONGEST_SET_UP_MS = 30 * 60_000
/** For what has to stand in the system's folder for temporary files, and belongs to this clone. */
const cloneId = createHash('sha256').update(root).digest('hex').slice(0, 16)

export function setUp() {
  alone(() => {
    installSystemPackages()
    installPackages()
    buildDatabaseAddon()
  })
}

/**
 * Runs `task` while no other process does anything to this clone; a second start waits for the first. The locks are
 * numbered files, and the latest counts: it names its process, so one that was killed holds up nobody.
 */
export function alone(task) {
  const name = `larkspindle-${cloneId}.lock`
  let lock = take(name)
  for (let waits = 0; !lock; waits++) {
    if (waits === 20) say('Waiting for another start that sets this clone up')
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 50)
    lock = take(name)
  }
  try {
    return task()
  } finally {
    leaveToOwner()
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
    writeFileSync(lock, `${process.pid} ${beginningOf(process.pid)}`, { flag: 'wx' })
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
    // Its maker is just about to write its name.
    if (!holder) return Date.now() - mtimeMs < 10_000
    if (Date.now() - mtimeMs > LONGEST_SET_UP_MS) return false
    const [pid, beginning] = holder.split(' ')
    // After a restart of the system or the container the id may be somebody else's.
    if (beginningOf(pid) !== beginning) return false
    process.kill(Number(pid), 0)
    return true
  } catch (error) {
    return error.code === 'EPERM'
  }
}

/** When a process began, as Linux counts it; empty where nobody can tell, or where there is no such process. */
function beginningOf(pid) {
  try {
    // The name of the program stands before it, in brackets, and may hold anything.
    const [, ...fields] = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ').at(-1).split(' ')
    return fields[18]
  } catch {
    return ''
  }
}

/** Whether anything was made in this clone. */
let hasRun = false

/** Started with sudo, the set-up leaves its folders to whoever owns the clone, or they could not build in them. */
function leaveToOwner() {
  const { uid, gid } = statSync(root)
  if (!hasRun || process.getuid?.() !== 0 || uid === 0) return
  const made = ['node_modules', 'dist'].map((name) => join(root, name)).filter((folder) => existsSync(folder))
  spawnSync('chown', ['-R', `${uid}:${gid}`, ...made])
}

function installPackages() {
  const lock = readFileSync(join(root, 'package-lock.json'))
  const wanted = createHash('sha256').update(lock).digest('hex')
  const mark = join(root, 'node_modules', '.larkspindle-lock')
  // npm writes it last, and without a network it may end as if all had gone well.
  const areThere = () => existsSync(join(root, 'node_modules', '.package-lock.json'))
  if (areThere() && existsSync(mark) && readFileSync(mark, 'utf8') === wanted) return
  say('Installing packages')
  run('npm', ['ci', '--ignore-scripts', '--no-audit', '--no-fund'], { env: environmentOfNpm() })
  if (!areThere())
    throw new SetUpError(
      'Not all packages could be fetched. Start again when the network is there; the log that npm names says more.',
    )
  writeFileSync(mark, wanted)
}

/** Where npm can't keep what it fetches, because the home folder takes nothing, the clone has a place for it. */
function environmentOfNpm() {
  // Whoever is started by npm always has one set.
  const usual = process.env.npm_config_cache ?? join(homedir(), '.npm')
  if (canBeMade(usual)) return process.env
  const folder = join(root, 'dist', 'npm')
  return { ...process.env, npm_config_cache: folder, npm_config_devdir: join(folder, 'headers') }
}

/** Whether a folder can be written in, or made. */
const canBeMade = (folder) =>
  existsSync(folder) ? isAllowed(folder, constants.W_OK) : canBeMade(dirname(folder))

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
  const name = `larkspindle-addon-${cloneId}-${process.getuid?.() ?? ''}`
  // A start that was killed has left its own behind, and perhaps a compiler that still writes there.
  for (const left of readdirSync(tmpdir()).filter((file) => file.startsWith(name)))
    try {
      rmSync(join(tmpdir(), left), { recursive: true, force: true })
    } catch {
      // The next one clears it up.
    }
  const folder = mkdtempSync(join(tmpdir(), `${name}-`))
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

/** Names what is being installed. A start that is killed meanwhile may leave all of it on the path, and none of it ready. */
const begunInstallation = join(root, 'dist', 'system-packages')

/**
 * Everything that the system lacks, at once and before anything else is done. On other systems the desktop host
 * looks for a browser in the usual places, and the compiler says itself what is missing.
 */
function installSystemPackages() {
  if (process.platform !== 'linux') return
  const hasAddon = canLoad(builtAddon) || canLoad(keptAddon())
  const missing = hasAddon ? [] : ['python3', 'make', 'g++'].filter((program) => !findOnPath(program))
  if (!process.env.LARKSPINDLE_BROWSER && !installedBrowsers().length) missing.push('chromium')
  if (process.getuid?.() === 0 && existsSync(begunInstallation)) {
    const begun = readFileSync(begunInstallation, 'utf8').split(', ')
    // Of what could not be had, the person at the terminal may have brought something else in its place.
    missing.push(...begun.filter((name) => name && findOnPath(name) && !missing.includes(name)))
  }
  if (!missing.length) return
  const names = missing.join(', ')
  // Where ordinary users may not open namespaces, Chromium needs it to start.
  if (missing.includes('chromium') && findOnPath('apt-get')) missing.push('chromium-sandbox')
  if (!findOnPath('apt-get') || process.getuid?.() !== 0) {
    const command = installCommand(missing)
    const advice = command
      ? `Install what is missing with:\n\n  ${command}\n`
      : 'Please install what is missing.'
    throw new SetUpError(`Larkspindle needs ${names}. ${advice}`)
  }
  say(`Installing ${names}`)
  mkdirSync(dirname(begunInstallation), { recursive: true })
  writeFileSync(begunInstallation, names)
  runApt(['update'])
  runApt(['install', '-y', '--no-install-recommends', ...missing])
  rmSync(begunInstallation)
}

/** By package manager: how it installs, and what it calls differently. */
const MANAGERS = {
  'apt-get': ['apt-get update && apt-get install -y --no-install-recommends'],
  dnf: ['dnf install -y', { 'g++': 'gcc-c++' }],
  zypper: ['zypper install -y', { 'g++': 'gcc-c++' }],
  pacman: ['pacman -S --needed', { 'g++': 'gcc', python3: 'python' }],
}

/** What somebody types to install them; undefined on a system that is not known here. */
function installCommand(packages) {
  const manager = Object.keys(MANAGERS).find((name) => findOnPath(name))
  if (!manager) return undefined
  const [install, names = {}] = MANAGERS[manager]
  const command = `${install} ${packages.map((name) => names[name] ?? name).join(' ')}`
  if (process.getuid?.() === 0) return command
  // A bare Debian has no sudo. With its own path, root finds what installs.
  return findOnPath('sudo') ? `sudo sh -c '${command}'` : `su - -c '${command}'`
}

const APT_PATIENCE_MS = 10 * 60_000
/** Nobody sits before a silent terminal for minutes only to hear that there is no network. */
const IN_HASTE = ['Acquire::Retries=0', 'Acquire::http::Timeout=10', 'Acquire::https::Timeout=10'].flatMap(
  (option) => ['-o', option],
)
const HAS_NO_NETWORK =
  /could not (?:resolve|connect)|temporary failure resolving|connection timed out|network is unreachable/i

/** An earlier start may have been interrupted here: what it left half done is finished, what still runs is waited for. */
function runApt(args) {
  const quietly = { ...QUIET, env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive', LC_ALL: 'C' } }
  for (const begunAt = Date.now(); ;) {
    const { status, stdout, stderr } = spawnSync('apt-get', [...args, ...IN_HASTE], quietly)
    // An update that has reached nobody still ends as if all had gone well. One that has reached somebody may be enough.
    if (HAS_NO_NETWORK.test(stderr) && !/^(?:Hit|Get):/m.test(stdout))
      throw new SetUpError('That needs a network, and none can be reached. Start again when there is one.')
    if (status === 0) return
    const isBusy = /could not get lock|unable to (?:acquire|lock)/i.test(stderr)
    if (/dpkg --configure -a/.test(stderr)) spawnSync('dpkg', ['--configure', '-a'], quietly)
    else if (!isBusy) return run('apt-get', args, quietly)
    if (Date.now() - begunAt > APT_PATIENCE_MS) return run('apt-get', args, quietly)
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000)
  }
}

/** A failure that the person at the terminal can mend; its message says how. */
export class SetUpError extends Error {}

/** For programs that have much to say when all goes well: what they said is shown when it does not. */
const QUIET = { stdio: ['ignore', 'pipe', 'pipe'], encoding: 'utf8', maxBuffer: 64 * 1024 * 1024 }

export function run(program, args, options = {}) {
  hasRun = true
  const windowsScript = process.platform === 'win32' && ['npm', 'npx'].includes(program)
  const result = spawnSync(windowsScript ? `${program}.cmd` : program, args, {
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
