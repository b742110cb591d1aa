import { spawn } from 'node:child_process'
import { createRequire } from 'node:module'
import { text } from 'node:stream/consumers'
import { inFreshContext } from '../fresh-context.ts'

/** The place where the system keeps passwords. It may be locked, and then waits for the author. */
export interface KeyStore {
  /**
   * Answers undefined when the store has no such entry; rejects when it cannot be reached or stays locked.
   */
  read(account: string, signal?: AbortSignal): Promise<string | undefined>
  write(account: string, secret: string, signal?: AbortSignal): Promise<void>
}

interface Asked {
  service: string
  account: string
  secret?: string
}

// Without the pin, a Linux without a key store would keep the key in the kernel, until the next restart.
const PROGRAM = `
const { AsyncEntry } = require(process.argv[1])
const answer = async ({ service, account, secret }) => {
  const entry = new AsyncEntry(service, account, { linux: { store: 'secret-service' } })
  if (secret !== undefined) await entry.setPassword(secret)
  return (await entry.getPassword()) ?? null
}
let asked = ''
process.stdin.on('data', (part) => (asked += part)).on('end', () =>
  answer(JSON.parse(asked)).then(
    (secret) => process.stdout.write(JSON.stringify({ secret })),
    (error) => process.stdout.write(JSON.stringify({ error: String(error.message ?? error) })),
  ),
)`

/** A process of its own asks the store, because a store that hangs would keep a thread of ours for ever. */
export function systemKeyStore(service: string): KeyStore {
  const ask = async (asked: Omit<Asked, 'service'>, signal?: AbortSignal): Promise<string | undefined> => {
    const library = createRequire(import.meta.url).resolve('@napi-rs/keyring')
    const child = inFreshContext(() =>
      spawn(process.execPath, ['-e', PROGRAM, library], { stdio: ['pipe', 'pipe', 'ignore'], signal }),
    )
    child.on('error', () => {}) // it gives no answer then
    child.stdin.on('error', () => {})
    child.stdin.end(JSON.stringify({ service, ...asked } satisfies Asked))
    const answer = await text(child.stdout)
    if (!answer) throw new Error('The key store of the system did not answer')
    const { secret, error } = JSON.parse(answer) as { secret?: string | null; error?: string }
    if (error !== undefined) throw new Error(`The key store of the system refused: ${error}`)
    return secret ?? undefined
  }
  return {
    read: (account, signal) => ask({ account }, signal),
    async write(account, secret, signal) {
      if ((await ask({ account, secret }, signal)) !== secret) {
        throw new Error('The key store of the system does not keep what it is given')
      }
    },
  }
}
