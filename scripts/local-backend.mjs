// Starts the local backend, which lets a program that runs from its source sign an author in.

import { spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { root, SetUpError } from './setup.mjs'

const VARIABLES = ['LARKSPINDLE_API_URL', 'LARKSPINDLE_GRPC_URL', 'LARKSPINDLE_SYNC_GRPC_URL']
/** The descriptors before it are the standard streams. */
const FIRST_PORT = 3

/**
 * `addresses` holds the three variables for the program's environment, which need not wait for `hasStarted`: whoever
 * comes earlier is answered then. `folder` is where the accounts live. The backend ends with this process, or when
 * `stop` is called.
 */
export async function startLocalBackend({ folder, env = process.env }) {
  // Windows hands no ports from one process to another.
  const open = process.platform === 'win32' ? undefined : await openPorts()
  const backend = spawn(process.execPath, [join(root, 'dist', 'main', 'backend.js'), folder], {
    // Node tells a descriptor in no other way.
    stdio: ['pipe', 'pipe', 'inherit', ...(open?.servers.map((server) => server._handle.fd) ?? [])],
    env: { ...env, ...(open && { LARKSPINDLE_BACKEND_PORTS: JSON.stringify(open.ports) }) },
  })
  // Before this process could take a connection itself.
  for (const server of open?.servers ?? []) server.close()

  const ended = once(backend, 'exit')
  const firstLine = once(createInterface(backend.stdout), 'line')
  const hasStarted = Promise.race([firstLine, ended.then(() => [])]).then(([line]) => {
    if (!line) {
      throw new SetUpError(
        'The local backend did not start. To keep its accounts in another folder, set LARKSPINDLE_BACKEND_FOLDER.',
      )
    }
    return JSON.parse(line)
  })
  return {
    addresses: open?.addresses ?? (await hasStarted),
    hasStarted,
    async stop() {
      backend.stdin.end()
      await ended
    },
  }
}

async function openPorts() {
  const servers = VARIABLES.map(() => createServer().listen(0, '127.0.0.1'))
  await Promise.all(servers.map((server) => once(server, 'listening')))
  // Only the program that is told of it can begin a sign-in; the page of the first address is the browser's.
  const prefixes = servers.map((_, index) => (index === 0 ? '' : `/${randomBytes(32).toString('base64url')}`))
  return {
    servers,
    ports: prefixes.map((prefix, index) => ({ fd: FIRST_PORT + index, prefix })),
    addresses: Object.fromEntries(
      servers.map((server, index) => [
        VARIABLES[index],
        `http://127.0.0.1:${server.address().port}${prefixes[index]}`,
      ]),
    ),
  }
}
