/*
 * Turns session events into a small JSON file and reads it back as the account that was last lost.
 * Writes and removals run one after another on a single promise chain, and a read first waits for
 * that chain, so it sees the outcome of events heard before it.
 */
import { readFile, rm } from 'node:fs/promises'
import type { LostSession } from '../../../../shared/account/requests.ts'
import { isRecord } from '../../../../shared/json.ts'
import { isMissing, warnErrorMetadata, writeDurableFile } from '../../../runtime/index.ts'
import type { SessionEvent } from './session-lifecycle.ts'

/**
 * Remembers whose session ended without their signing out, until somebody signs in or out: meanwhile their shelf looks
 * as if the novels were gone, and the pages say why.
 */
export class LostSessionFile {
  readonly #path: string
  #changed: Promise<void> = Promise.resolve()

  constructor(path: string) {
    this.#path = path
  }

  hear(event: SessionEvent): void {
    if (event.kind === 'authenticated') this.#change(null)
    if (event.kind !== 'evicted') return
    const { reason, email } = event
    // A logout erases the note, `deleted` adds the flag, and the other reasons store the e-mail
    // alone, even an empty one.
    this.#change(reason === 'logout' ? null : { email, ...(reason === 'deleted' && { isDeleted: true }) })
  }

  async read(): Promise<LostSession | null> {
    await this.#changed
    try {
      const lost: unknown = JSON.parse(await readFile(this.#path, 'utf8'))
      if (!isRecord(lost) || typeof lost.email !== 'string') return null
      return { email: lost.email, ...(lost.isDeleted === true && { isDeleted: true }) }
    } catch (error) {
      if (!isMissing(error)) warnErrorMetadata('[auth] Nobody can say who was signed out', error)
      return null
    }
  }

  #change(lost: LostSession | null): void {
    // The catch keeps the chain fulfilled: after a failed write the next change still runs, and
    // `read` does not reject.
    this.#changed = this.#changed
      .then(() =>
        lost ? writeDurableFile(this.#path, JSON.stringify(lost)) : rm(this.#path, { force: true }),
      )
      .catch((error: unknown) => warnErrorMetadata('[auth] Who was signed out could not be noted', error))
  }
}
