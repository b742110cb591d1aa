// Makes a fresh clone ready: packages, the compiled SQLite addon, a browser. Uses only what Node itself
// brings, because it runs before anything is installed. Every step asks first whether it is still needed,
// so a later start passes through here in a few milliseconds.
import { spawnSync } from 'node:child_process'
import { createHash, randomUUID } from 'node:crypto'
import {
  accessSync,
  constants,
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Larkspindle needs Node 20.19 or newer, and this is ${process.version}.`)
  process.exit(1)
}

export const root = join(import.meta.dirname, '..')

export function setUp() {
  installPackages()
  buildDatabaseAddon()
  installBrowser()
}

function installPackages() {
  const lock = readFileSync(join(root, 'package-lock.json'))
  const wanted = createHash('sha256').update(lock).digest('hex')
  const mark = join(root, 'node_modules', '.larkspindle-lock')
  if (existsSync(mark) && readFileSync(mark, 'utf8') === wanted) return
  say('Installing packages')
  run('npm', ['ci', '--ignore-scripts', '--no-audit', '--no-fund'])
  writeFileSync(mark, wanted)
}

/** The SQLite addon is compiled from the source inside its package and kept for every later clone. */
function buildDatabaseAddon() {
  const folder = join(root, 'node_modules', 'better-sqlite3')
  const built = join(folder, 'build', 'Release', 'better_sqlite3.node')
  if (existsSync(built) && canLoad(built)) return
  // Never written over: an older Node may be running a program on it.
  rmSync(built, { force: true })
  const { version } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  const cache = process.env.NATIVE_CACHE ?? join(homedir(), '.cache', 'larkspindle', 'addons')
  const name = `better-sqlite3-${version}-abi${process.versions.modules}-${process.platform}-${process.arch}.node`
  const kept = join(cache, name)
  if (existsSync(kept)) {
    mkdirSync(dirname(built), { recursive: true })
    copyFileSync(kept, built)
    return
  }
  if (process.platform === 'linux') {
    const missing = [
      ['python3', 'python3'],
      ['make', 'make'],
      ['g++', 'g++'],
    ].filter(([program]) => !findOnPath(program))
    if (missing.length) installDebianPackages(missing.map(([, debian]) => debian))
  }
  say('Compiling the SQLite addon (once, about two minutes)')
  // Most installations of Node bring their headers along; others are downloaded.
  const node = join(dirname(process.execPath), '..')
  const headers = existsSync(join(node, 'include', 'node', 'node.h')) ? { npm_config_nodedir: node } : {}
  run('npm', ['run', 'build-release'], { cwd: folder, ...QUIET, env: { ...process.env, ...headers } })
  mkdirSync(cache, { recursive: true })
  const temporary = `${kept}.${randomUUID()}`
  copyFileSync(built, temporary)
  renameSync(temporary, kept)
}

/** Another version of Node wants an addon of its own. */
function canLoad(addon) {
  try {
    process.dlopen({ exports: {} }, addon)
    return true
  } catch {
    return false
  }
}

/** On other systems the desktop host looks in the usual places and says what is missing. */
function installBrowser() {
  if (process.platform !== 'linux' || process.env.LARKSPINDLE_BROWSER) return
  const known = [
    'chromium',
    'chromium-browser',
    'google-chrome-stable',
    'google-chrome',
    'microsoft-edge-stable',
    'microsoft-edge',
    'brave-browser',
  ]
  if (!known.some(findOnPath)) installDebianPackages(['chromium'])
}

function installDebianPackages(packages) {
  const command = `apt-get install -y --no-install-recommends ${packages.join(' ')}`
  if (process.getuid?.() !== 0 || !findOnPath('apt-get')) {
    throw new SetUpError(`Larkspindle needs ${packages.join(', ')}. Install it with:\n\n  sudo ${command}\n`)
  }
  say(`Installing ${packages.join(', ')}`)
  const quietly = { ...QUIET, env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
  run('apt-get', ['update'], quietly)
  run('apt-get', command.split(' ').slice(1), quietly)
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
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, program), constants.X_OK)
      return true
    } catch {
      return false
    }
  })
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
