import { type LocalDatabase, warnErrorMetadata } from '../runtime/index.ts'
import { dropSupersededOperations } from './outbox/index.ts'

const TIDY_MS = 10 * 60_000

/** Keeps the outbox small for as long as nothing is sent, a short write at a time. */
export function startOutboxTidying(db: LocalDatabase): () => void {
  const tidy = async () => {
    for (let after: number | undefined = 0; after !== undefined;) {
      const from: number = after
      after = await db.writeTransaction(
        (connection) => dropSupersededOperations(connection, from),
        'streamed',
      )
    }
  }
  const timer = setInterval(() => {
    tidy().catch((error: unknown) => warnErrorMetadata('[sync] The outbox stays as it is for now', error))
  }, TIDY_MS)
  return () => clearInterval(timer)
}
