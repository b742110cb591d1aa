/**
 * The local backend as a process: `node backend.js <folder>`. Its first line on standard output is a JSON
 * object with the environment in which the program reaches it, and says that it does. It ends when its standard input does, so it
 * never outlives the process that started it, however that one ended.
 */

import { readFileSync } from 'node:fs'
import type { GatewayScript } from './models/gateway.ts'
import { type OpenPort, startBackend } from './server.ts'

const [, , folder] = process.argv
if (!folder) throw new Error('Say where the accounts live: node backend.js <folder>')

// An interrupt at the terminal, or its end, reaches every process there; the program still needs its backend
// to finish.
for (const signal of ['SIGINT', 'SIGHUP']) process.on(signal, () => {})
// Nor may it end with whoever reads what it says.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

const {
  LARKSPINDLE_BACKEND_TOKEN_SECONDS: accessTokenSeconds,
  LARKSPINDLE_BACKEND_MODELS: script,
  LARKSPINDLE_BACKEND_UPDATES: updates,
  LARKSPINDLE_BACKEND_CATALOGUE: catalogue,
  LARKSPINDLE_BACKEND_PORTS: ports,
} = process.env
const backend = await startBackend({
  folder,
  accessTokenSeconds: accessTokenSeconds ? Number(accessTokenSeconds) : undefined,
  models: script ? (JSON.parse(readFileSync(script, 'utf8')) as GatewayScript) : undefined,
  updates,
  catalogue,
  ports: ports ? (JSON.parse(ports) as OpenPort[]) : undefined,
}).catch((error: unknown) => {
  console.error(
    `The accounts in ${folder} cannot be used: ${error instanceof Error ? error.message : String(error)}`,
  )
  return process.exit(1)
})
console.log(JSON.stringify(backend.addresses))

process.stdin.resume()
process.stdin.once('close', () => {
  void backend.close().then(() => process.exit())
})
