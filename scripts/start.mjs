// Starts Larkspindle from its source. Everything that a fresh clone lacks is set up first, and where no
// backend is configured a local one runs beside the program, for as long as the program runs.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { build } from './build.mjs'
import { startLocalBackend } from './local-backend.mjs'
import { main, root, setUp } from './setup.mjs'

const BACKEND_VARIABLES = ['LARKSPINDLE_API_URL', 'LARKSPINDLE_GRPC_URL', 'LARKSPINDLE_SYNC_GRPC_URL']
/** Names the backend that came with a program: one that starts anew inherits the address, and nobody answers there. */
const OWN_BACKEND = 'LARKSPINDLE_OWN_BACKEND'
/** The shell in which npm runs this command; a start by a link has another parent, which does not stay. */
const shellOfNpm = process.env.npm_lifecycle_event === 'start' ? process.ppid : undefined

await main(async () => {
  setUp()
  build()
  const [apiUrl] = BACKEND_VARIABLES
  const isInherited = process.env[OWN_BACKEND] && process.env[OWN_BACKEND] === process.env[apiUrl]
  const isChosen = !isInherited && BACKEND_VARIABLES.some((name) => process.env[name])
  const backend = isChosen ? undefined : await startLocalBackend({ folder: accountsFolder() })
  const program = spawn(
    process.execPath,
    [join(root, 'dist', 'main', 'index.js'), ...process.argv.slice(2)],
    {
      stdio: 'inherit',
      env: {
        ...withoutNpm(process.env),
        ...backend?.addresses,
        [OWN_BACKEND]: backend?.addresses[apiUrl] ?? '',
      },
    },
  )
  // The program ends in order by itself; whoever started it waits until it has.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => program.kill(signal))
  // A signal that npm alone gets ends its shell and reaches nobody else.
  const watch = setInterval(() => {
    if (shellOfNpm === undefined || process.ppid === shellOfNpm) return
    clearInterval(watch)
    program.kill('SIGTERM')
  }, 500)
  backend?.hasStarted.catch(() => program.kill('SIGTERM'))
  const [status, signal] = await once(program, 'exit')
  if (signal) console.error(`Larkspindle has ended all at once (${signal}). Start it again, and go on.`)
  clearInterval(watch)
  await backend?.hasStarted
  await backend?.stop()
  process.exitCode = status ?? 1
})

/** What the program starts, such as the author's browser, may start it again one day, and not through npm. */
function withoutNpm(env) {
  return Object.fromEntries(Object.entries(env).filter(([name]) => !name.startsWith('npm_')))
}

/** The local backend's accounts belong to this computer, not to one profile of the program. */
function accountsFolder() {
  if (process.env.LARKSPINDLE_BACKEND_FOLDER) return process.env.LARKSPINDLE_BACKEND_FOLDER
  const data =
    process.platform === 'win32'
      ? (process.env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local'))
      : process.platform === 'darwin'
        ? join(homedir(), 'Library', 'Application Support')
        : process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share')
  return join(data, 'lark-spindle-backend')
}
