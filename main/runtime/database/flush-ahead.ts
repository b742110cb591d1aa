import { open } from 'node:fs/promises'

/**
 * Brings streamed writes to the disk while the program goes on. SQLite leaves them to the next save, whose author would
 * wait for all of them.
 */
export class FlushAhead {
  readonly #path: string
  #isOwed = false
  #isUnderWay = false

  constructor(databasePath: string) {
    // The only one of its files that SQLite does not lock: a process that closes a locked file loses the lock.
    this.#path = `${databasePath}-wal`
  }

  /** Never fails: what does not get there now gets there with the next save. */
  async begin(): Promise<void> {
    // There Node flushes the drive itself, for which SQLite does not wait.
    if (process.platform === 'darwin') return
    this.#isOwed = true
    if (this.#isUnderWay) return
    this.#isUnderWay = true
    try {
      const log = await open(this.#path, 'r+')
      try {
        while (this.#isOwed) {
          this.#isOwed = false
          await log.datasync()
        }
      } finally {
        await log.close()
      }
    } catch {
      // The database is in memory, or was closed meanwhile.
    } finally {
      this.#isUnderWay = false
    }
  }
}
