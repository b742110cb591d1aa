import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { accountFolder } from '../storage.ts'

/** What comes before a picture counts: it was sent, but nobody has said that it is whole. */
const UNCONFIRMED = '.new'

/** The pictures of the accounts, each a file that is named by the digest of its bytes. */
export class Pictures {
  readonly #folder: string

  constructor(folder: string) {
    this.#folder = folder
  }

  /** Where an account's picture lies; undefined for a key that is not the account's. */
  #pathOf(accountId: string, key: string): string | undefined {
    const [, owner, name] = /^images\/([^/]+)\/([0-9a-f]{64}\.[a-z0-9]{1,5})$/.exec(key) ?? []
    return owner === accountId ? join(accountFolder(this.#folder, accountId), 'images', name!) : undefined
  }

  owns = (accountId: string, key: string): boolean => this.#pathOf(accountId, key) !== undefined

  stateOf(accountId: string, key: string): 'available' | 'missing' | 'pending' | 'unknown' {
    const path = this.#pathOf(accountId, key)
    if (!path) return 'unknown'
    if (existsSync(path)) return 'available'
    return existsSync(path + UNCONFIRMED) ? 'pending' : 'missing'
  }

  store(accountId: string, key: string, bytes: Uint8Array): void {
    const path = this.#pathOf(accountId, key)!
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path + UNCONFIRMED, bytes)
  }

  /** Answers whether all of the picture is there. */
  confirm(accountId: string, key: string): boolean {
    const path = this.#pathOf(accountId, key)
    if (!path) return false
    if (existsSync(path)) return true
    if (!existsSync(path + UNCONFIRMED)) return false
    const digest = createHash('sha256')
      .update(readFileSync(path + UNCONFIRMED))
      .digest('hex')
    if (!path.includes(digest)) return false
    renameSync(path + UNCONFIRMED, path)
    return true
  }

  read(accountId: string, key: string): Buffer | undefined {
    return this.stateOf(accountId, key) === 'available'
      ? readFileSync(this.#pathOf(accountId, key)!)
      : undefined
  }

  remove(accountId: string, key: string): void {
    const path = this.#pathOf(accountId, key)
    if (!path) return
    for (const file of [path, path + UNCONFIRMED]) rmSync(file, { force: true })
  }
}
