import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Backend, startBackend } from '../../backend/server.ts'
import { Computer, type Program } from '../program.ts'

/** The two computers of an author, and the cloud between them. */
export class TwoComputers {
  readonly desk = new Computer()
  readonly train = new Computer()
  readonly folder = mkdtempSync(join(tmpdir(), 'cloud-'))
  readonly #pace: number
  #backend: Backend | undefined

  /** With a `pace` below 1 the programs ask the cloud for news so much more often. */
  constructor({ pace = 1 } = {}) {
    this.#pace = pace
  }

  get cloud(): Backend['cloud'] {
    return this.#backend!.cloud
  }

  /** For a program that is started again. */
  get env(): Record<string, string> {
    return { ...this.#backend!.addresses, LARKSPINDLE_SYNC_PACE: `${this.#pace}` }
  }

  async start(): Promise<[atDesk: Program, inTrain: Program]> {
    this.#backend = await startBackend({ folder: this.folder })
    return [await this.desk.start(this.env), await this.train.start(this.env)]
  }

  /** Both are signed in and sync. */
  async startInSync(): Promise<[atDesk: Program, inTrain: Program]> {
    const programs = await this.start()
    for (const program of programs) {
      await program.signIn('lin')
      await program.ask((api) => api.updateAppPreferences({ cloudSyncEnabled: true }))
    }
    return programs
  }

  async dispose(): Promise<void> {
    await Promise.all([this.desk.dispose(), this.train.dispose()])
    await this.#backend?.close()
    rmSync(this.folder, { recursive: true })
  }
}
