/*
 * Opens secrets over a temporary folder and a store in memory that can be open, locked or hanging.
 * Opening the same folder again plays a restart: only the file in the folder and the store's
 * contents carry over. By changing the store's state in between, the tests see where the key stays
 * and when it is out of reach.
 */
import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { KeyStore } from './key-store.ts'
import { openSecrets } from './secrets.ts'

let folder: string
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'secrets-'))))
afterEach(() => rmSync(folder, { recursive: true }))

class TestStore implements KeyStore {
  state: 'open' | 'locked' | 'hangs' = 'open'
  readonly kept = new Map<string, string>()

  async #answer(signal?: AbortSignal) {
    if (this.state === 'locked') throw new Error('locked')
    if (this.state === 'hangs') {
      // Nothing but the abort signal ends this wait, so a call without a signal would hang for
      // good.
      await new Promise((_, reject) => signal?.addEventListener('abort', () => reject(new Error('aborted'))))
    }
  }
  async read(account: string, signal?: AbortSignal) {
    await this.#answer(signal)
    return this.kept.get(account)
  }
  async write(account: string, secret: string, signal?: AbortSignal) {
    await this.#answer(signal)
    this.kept.set(account, secret)
  }
}

async function open(store: KeyStore) {
  const secrets = openSecrets(folder, store, { patienceMs: 30 })
  await secrets.opened
  return secrets
}

test.each(['locked', 'hangs'] as const)(
  'a store that %s at the first start leaves the key in an owner-only file',
  async (state) => {
    const store = new TestStore()
    store.state = state
    const first = await open(store)
    const bytes = first.encrypt('clé – 密钥')
    expect(first.keptIn).toBe('file')
    for (const name of readdirSync(folder)) expect(statSync(join(folder, name)).mode & 0o777).toBe(0o600)
    store.state = 'open' // from now on there are two places, and the key is still in the first
    // The recorded place is read first and holds the key itself, so the store is not asked
    // although it is open now.
    const second = await open(store)
    expect(second.decrypt(bytes)).toBe('clé – 密钥')
    expect(second.keptIn).toBe('file')
  },
)

test('a key in the store is waited for and never replaced', async () => {
  const store = new TestStore()
  const bytes = (await open(store)).encrypt('token')
  store.state = 'locked'
  const later = await open(store)
  expect(() => later.encrypt('x')).toThrow('out of reach')
  store.state = 'open'
  expect(() => later.decrypt(bytes)).toThrow('out of reach') // and asks once more
  // A call that throws also starts a new attempt in the background unless one is running, so the
  // polling itself brings the key back.
  await expect.poll(() => later.decrypt(bytes)).toBe('token')
  expect(later.keptIn).toBe('key-store')
  // A second entry would mean that a new key had been made under another account.
  expect(store.kept.size).toBe(1)
})

test('what was changed or encrypted under another key is refused', async () => {
  const secrets = await open(new TestStore())
  const bytes = secrets.encrypt('token')
  expect(Buffer.from(bytes).includes('token')).toBe(false)
  // Flips a single bit of the last byte; the length stays the same.
  const changed = Uint8Array.from(bytes, (byte, index) => (index === bytes.length - 1 ? byte ^ 1 : byte))
  expect(() => secrets.decrypt(changed)).toThrow()
  expect(() => secrets.decrypt(bytes.subarray(0, 20))).toThrow()
  // The folder still names the account, but this store answers that it has no key. Unlike a locked
  // store, that leads to a fresh key: old bytes are refused, new ones work.
  const other = await open(new TestStore()) // the store was emptied
  expect(() => other.decrypt(bytes)).toThrow()
  expect(other.decrypt(other.encrypt('anew'))).toBe('anew')
})
