import { open, readFile, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Secrets } from '../../../../desktop/index.ts'
import {
  flushFolder,
  isMissing,
  logErrorMetadata,
  warnMetadata,
  writeDurableFile,
} from '../../../runtime/index.ts'
import { isStoredSessionTokens, type StoredSessionTokens } from './session.ts'

export type TokenLoadResult =
  | { kind: 'absent' }
  /** There is a file, but it cannot be read now. */
  | { kind: 'unavailable' }
  /** Readable, and worth nothing: undecryptable or not one of ours. */
  | { kind: 'corrupt' }
  | { kind: 'ok'; tokens: StoredSessionTokens }

/** The one file, shared by all accounts of this device, that keeps the author signed in across restarts. */
export class TokenFile {
  readonly #path: string
  readonly #secrets: Pick<Secrets, 'encrypt' | 'decrypt'>

  constructor(path: string, secrets: Pick<Secrets, 'encrypt' | 'decrypt'>) {
    this.#path = path
    this.#secrets = secrets
  }

  async store(tokens: StoredSessionTokens): Promise<void> {
    if (!this.#canEncrypt()) throw new Error('Encryption is not available on this platform')
    await writeDurableFile(this.#path, this.#secrets.encrypt(JSON.stringify(tokens)))
  }

  /** Never fails. */
  async load(): Promise<TokenLoadResult> {
    let bytes: Buffer
    try {
      bytes = await readFile(this.#path)
    } catch (error) {
      if (isMissing(error)) return { kind: 'absent' }
      warnMetadata('[auth] Failed to read the persisted auth session file')
      return { kind: 'unavailable' }
    }
    // What `delete` leaves where a file cannot be removed.
    if (bytes.length === 0) return { kind: 'absent' }
    if (!this.#canEncrypt()) {
      warnMetadata('[auth] Cannot load auth session: encryption is unavailable on this platform')
      return { kind: 'unavailable' }
    }
    let tokens: unknown
    try {
      tokens = JSON.parse(this.#secrets.decrypt(bytes))
    } catch {
      warnMetadata('[auth] Persisted auth session is corrupt or undecryptable; ignoring it')
      return { kind: 'corrupt' }
    }
    if (isStoredSessionTokens(tokens)) return { kind: 'ok', tokens }
    warnMetadata('[auth] Persisted auth session has an invalid shape; treating it as corrupt')
    return { kind: 'corrupt' }
  }

  /**
   * Empties the file before it removes it: a file that the system will not let go of must still sign nobody
   * in at the next start. Rejects only when neither worked.
   */
  async delete(): Promise<void> {
    let isEmptied = true
    try {
      await this.#empty()
    } catch (error) {
      if (isMissing(error)) return
      isEmptied = false
    }
    try {
      await rm(this.#path, { force: true })
      await flushFolder(dirname(this.#path))
    } catch (error) {
      if (!isEmptied) throw error
      logErrorMetadata('[auth] The emptied auth session file could not be removed', error)
    }
  }

  /** A locked key store makes the file unreadable for now, not worthless. */
  #canEncrypt(): boolean {
    try {
      this.#secrets.encrypt('')
      return true
    } catch {
      return false
    }
  }

  async #empty(): Promise<void> {
    const file = await open(this.#path, 'r+')
    try {
      await file.truncate()
      await file.sync()
    } finally {
      await file.close()
    }
  }
}
