import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { accountFolder } from '../storage.ts'

/** What comes before a picture counts: it was sent, but nobody has said that it is whole. */
const UNCONFIRMED = '.new'

/** The pictures of the accounts, each a file that is named by the digest of its bytes. */
export class Pictures {
  readonly #folder: string
  /** The files of pictures that are on their way out, where that takes a while. */
  #leaving: Set<string> | undefined

  constructor(folder: string) {
    this.#folder = folder
  }

  /** Where an account's picture lies; undefined for a key that is not the account's. */
  #pathOf(accountId: string, key: string): string | undefined {
    const [, owner, name] = /^images\/([^/]+)\/([0-9a-f]{64}\.[a-z0-9]{1,5})$/.exec(key) ?? []
    return owner === accountId ? join(accountFolder(this.#folder, accountId), 'images', name!) : undefined
  }

  owns = (accountId: string, key: string): boolean => this.#pathOf(accountId, key) !== undefined

  stateOf(accountId: string, key: string): 'available' | 'missing' | 'pending' | 'deleting' | 'unknown' {
    const path = this.#pathOf(accountId, key)
    if (!path) return 'unknown'
    if (this.#leaving?.has(path)) return 'deleting'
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

  /** Answers whether it is gone. */
  remove(accountId: string, key: string): boolean {
    const path = this.#pathOf(accountId, key)
    if (path && this.#leaving) this.#leaving.add(path)
    else if (path) removeFiles(path)
    return !this.#leaving
  }

  /** Whatever is removed stays until the answered function is called, and then goes with what was sent meanwhile. */
  removeSlowly(): () => void {
    const leaving = (this.#leaving = new Set<string>())
    return () => {
      this.#leaving = undefined
      for (const path of leaving) removeFiles(path)
    }
  }
}

function removeFiles(path: string): void {
  for (const file of [path, path + UNCONFIRMED]) rmSync(file, { force: true })
}
