import { countsDays, purgeExpiredNovels, sweepExpiredChapterRecovery } from '../novel/index.ts'
import { type Env, type LocalDatabase, systemEnv, warnErrorMetadata } from '../runtime/index.ts'
import { isSyncOn } from './outbox/index.ts'

const SWEEP_MS = 6 * 60 * 60_000
/** A pull says for so long what other computers have taken out of the trash. */
const PULL_HOLDS_MS = 24 * 60 * 60_000
/** A clock that differs more from the cloud's counts no days. */
const CLOCK_MS = 24 * 60 * 60_000

/**
 * Empties the trash of what has lain there for its time. While sync is on, only a complete pull tells whether somebody has
 * restored it elsewhere, so the first one begins a sweep: many programs do not run until the next.
 */
export class TrashSweeper {
  readonly #db: LocalDatabase
  readonly #env: Env
  readonly #askCloudTime: () => Promise<number | undefined>
  #pulledAt = -Infinity
  #sweeping: Promise<void> | undefined

  constructor(db: LocalDatabase, askCloudTime: () => Promise<number | undefined>, env: Env = systemEnv) {
    this.#db = db
    this.#askCloudTime = askCloudTime
    this.#env = env
  }

  notePull(): void {
    const isFirst = this.#pulledAt === -Infinity
    this.#pulledAt = this.#env.monotonic()
    if (isFirst) void this.sweep()
  }

  /** Sweeps now and every few hours. */
  start(): () => void {
    void this.sweep()
    const timer = setInterval(() => void this.sweep(), SWEEP_MS)
    return () => clearInterval(timer)
  }

  sweep(): Promise<void> {
    this.#sweeping ??= this.#sweep()
      .catch((error: unknown) => warnErrorMetadata('[recycle-bin] The trash stays as it is for now', error))
      .finally(() => (this.#sweeping = undefined))
    return this.#sweeping
  }

  async #sweep(): Promise<void> {
    const isSure = this.#db.read(isSyncOn)
    if (isSure && !(await this.#mayDeleteEverywhere())) return
    if (!(await this.#db.writeTransaction((connection) => countsDays(connection, isSure, this.#env)))) return
    await this.#db.writeTransaction((connection) => sweepExpiredChapterRecovery(connection, this.#env.now()))
    await purgeExpiredNovels(this.#db, this.#env)
  }

  async #mayDeleteEverywhere(): Promise<boolean> {
    if (this.#env.monotonic() - this.#pulledAt >= PULL_HOLDS_MS) return false
    const cloudTime = await this.#askCloudTime()
    return cloudTime !== undefined && Math.abs(this.#env.now() - cloudTime) < CLOCK_MS
  }
}
