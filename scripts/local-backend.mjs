// Starts the local backend, which lets a program that runs from its source sign an author in.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { root, SetUpError } from './setup.mjs'

/**
 * Resolves when the backend listens: `addresses` holds the three variables for the program's environment.
 * `folder` is where the accounts live. The backend ends with this process, or when `stop` is called.
 */
export async function startLocalBackend({ folder, env = process.env }) {
  const backend = spawn(process.execPath, [join(root, 'dist', 'main', 'backend.js'), folder], {
    stdio: ['pipe', 'pipe', 'inherit'],
    env,
  })
  const ended = once(backend, 'exit')
  const firstLine = once(createInterface(backend.stdout), 'line')
  const [line] = await Promise.race([firstLine, ended.then(() => [])])
  if (!line) throw new SetUpError('The local backend did not start.')
  return {
    addresses: JSON.parse(line),
    async stop() {
      backend.stdin.end()
      await ended
    },
  }
}
