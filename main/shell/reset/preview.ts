import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import type { ResetPreview } from '../../../shared/device/index.ts'
import { MEDIA_SCHEME } from '../../../shared/media/index.ts'

/** A reset takes the data of every account along, so all of them are counted, whoever is signed in. */
export function readResetPreview(accountsFolder: string): ResetPreview {
  try {
    const names = existsSync(accountsFolder) ? readdirSync(accountsFolder) : []
    const files = names
      .map((name) => join(accountsFolder, name, 'app.sqlite'))
      .filter((file) => existsSync(file))
    const counts = files.map(countIn)
    const sum = (name: keyof Counts) => counts.reduce((all, each) => all + each[name], 0)
    return {
      status: 'ready',
      accountCount: files.length,
      projectCount: sum('projects'),
      pendingSyncOperationCount: sum('pending'),
      localOnlyMediaCount: sum('media'),
    }
  } catch {
    // A number that leaves out an account would be worse than none.
    return { status: 'unavailable' }
  }
}

type Counts = Record<'projects' | 'pending' | 'media', number>

function countIn(file: string): Counts {
  // Whoever opens an emptied file deletes its log, from which the novels can still be rescued.
  if (statSync(file).size === 0) throw new Error('The database is empty.')
  const database = new Database(file, { readonly: true, fileMustExist: true, timeout: 1000 })
  try {
    const select = database.prepare<[string, string], Counts>(`
      SELECT
        (SELECT count(*) FROM projects WHERE deleted_at IS NULL) AS projects,
        (SELECT count(*) FROM sync_operations) AS pending,
        (SELECT count(*) FROM projects WHERE deleted_at IS NULL AND cover_url LIKE ?)
          + (SELECT count(*) FROM assets WHERE deleted_at IS NULL AND cover_image LIKE ?) AS media`)
    return select.get(`${MEDIA_SCHEME}://project/%`, `${MEDIA_SCHEME}://asset/%`)!
  } finally {
    database.close()
  }
}
