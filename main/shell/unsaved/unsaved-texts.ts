import { z } from 'zod'
import type { UnsavedText } from '../../../shared/requests/index.ts'
import { answer, noInput } from '../../ipc/index.ts'
import {
  accessTo,
  type Connection,
  type DatabaseAccessor,
  type Env,
  statement,
  systemEnv,
} from '../../runtime/index.ts'

// The copy on the disk of what pages keep of an author's unsaved words. It belongs to this computer and is never synced.

/** By then the browser has long written down, too, that a text has ended. */
const ENDED_KEPT_MS = 30 * 24 * 60 * 60 * 1000

const keepInput = z.object({
  texts: z.array(z.object({ key: z.string().max(1000), keptAt: z.number(), json: z.string().nullable() })),
})

export function registerUnsavedTextHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  answer('unsavedTextList', noInput, () => read(listUnsavedTexts))
  answer('unsavedTextKeep', keepInput, ({ texts }) => write((db) => keepUnsavedTexts(db, texts)))
}

export function listUnsavedTexts(connection: Connection): UnsavedText[] {
  return connection.prepare('SELECT key, kept_at AS keptAt, json FROM unsaved_texts').all() as UnsavedText[]
}

/** Of two windows, or of two requests that overtake each other, the latest word counts. */
export function keepUnsavedTexts(
  connection: Connection,
  texts: readonly UnsavedText[],
  env: Env = systemEnv,
): void {
  const keep = statement(
    connection,
    `INSERT INTO unsaved_texts (key, kept_at, json) VALUES (?, ?, ?)
     ON CONFLICT (key) DO UPDATE SET kept_at = excluded.kept_at, json = excluded.json
     WHERE excluded.kept_at > kept_at`,
  )
  for (const { key, keptAt, json } of texts) keep.run(key, keptAt, json)
  statement(connection, 'DELETE FROM unsaved_texts WHERE json IS NULL AND kept_at < ?').run(
    env.now() - ENDED_KEPT_MS,
  )
}
