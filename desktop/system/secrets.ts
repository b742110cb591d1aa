import { createHash, randomBytes } from 'node:crypto'
import {
  chmodSync,
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from 'node:fs'
import { join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { inFreshContext } from '../fresh-context.ts'
import type { Secrets } from '../host.ts'
import { decrypt, encrypt, KEY_BYTES } from './cipher.ts'
import type { KeyStore } from './key-store.ts'

/** The one file of the secrets' folder: the key itself, or where in the key store it is. */
type Place = { keptIn: 'file'; key: string } | { keptIn: 'key-store'; account: string }

/**
 * One random master key encrypts everything that the program keeps secret. Where it lies is decided once, at
 * the first start, and written down: a store that is out of reach later is waited for, never replaced by a
 * new key, under which nothing old could be read.
 */
export function openSecrets(
  folder: string,
  store: KeyStore,
  { mayUseStore = true, patienceMs = 3_000 } = {},
): Secrets {
  let place = readPlace(folder)
  let key = place?.keptIn === 'file' ? readKey(place.key) : undefined
  let reaching: Promise<void> | undefined
  let trouble: unknown

  const keepInFile = () => {
    key = randomBytes(KEY_BYTES)
    place = writePlace(folder, { keptIn: 'file', key: key.toString('base64') })
  }
  const keepInStore = async (account: string, signal?: AbortSignal) => {
    const kept = await store.read(account, signal)
    if (kept) key = readKey(kept)
    else {
      // A store that answers and has no key has lost it for good.
      const fresh = randomBytes(KEY_BYTES)
      await store.write(account, fresh.toString('base64'), signal)
      key = fresh
    }
  }
  const decide = async () => {
    // Named for the folder, so that the key is found again should the file be lost.
    const account = createHash('sha256').update(resolve(folder)).digest('hex').slice(0, 16)
    try {
      await keepInStore(account, AbortSignal.timeout(patienceMs))
      place = writePlace(folder, { keptIn: 'key-store', account })
    } catch {
      keepInFile()
    }
  }
  const reach = () => {
    reaching ??= inFreshContext(async () => {
      try {
        await (place?.keptIn === 'key-store' ? keepInStore(place.account) : decide())
      } catch (error) {
        trouble = error
      }
      reaching = undefined
    })
    return reaching
  }
  const present = () => {
    if (key) return key
    void reach() // the author may unlock the store now
    throw new Error('The master key is out of reach: the key store may be locked', { cause: trouble })
  }

  if (!place && !mayUseStore) keepInFile()
  return {
    opened: key ? Promise.resolve() : Promise.race([reach(), wait(patienceMs, undefined, { ref: false })]),
    get keptIn() {
      return place?.keptIn ?? 'key-store'
    },
    encrypt: (text) => encrypt(present(), text),
    decrypt: (bytes) => decrypt(present(), bytes),
  }
}

function readKey(text: string): Buffer {
  const key = Buffer.from(text, 'base64')
  if (key.length !== KEY_BYTES) throw new Error('The master key of the program is damaged')
  return key
}

const nameIn = (folder: string) => join(folder, 'master-key.json')

function readPlace(folder: string): Place | undefined {
  try {
    return JSON.parse(readFileSync(nameIn(folder), 'utf8')) as Place
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return undefined
    // A damaged file is not replaced either: it may be mended from a copy.
    throw new Error(`The master key in "${folder}" cannot be read`, { cause: error })
  }
}

/** Whole after any crash, and readable by the owner alone. */
function writePlace(folder: string, place: Place): Place {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  chmodSync(folder, 0o700)
  const temporary = `${nameIn(folder)}.tmp`
  writeFileSync(temporary, JSON.stringify(place), { mode: 0o600, flush: true })
  renameSync(temporary, nameIn(folder))
  if (process.platform !== 'win32') {
    const opened = openSync(folder, 'r')
    fsyncSync(opened)
    closeSync(opened)
  }
  return place
}
