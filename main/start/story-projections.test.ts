/*
 * Repairs three novels in a database in memory, one of them failing and one deleted, and checks
 * the counts, the single warning and that the failed novel's write was undone.
 */
import { expect, test, vi } from 'vitest'
import { type Connection, LocalDatabase } from '../runtime/index.ts'
import { repairStoryProjections } from './story-projections.ts'

test('a novel whose projections cannot be rebuilt keeps its old ones, and the others get new ones', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const database = new LocalDatabase(':memory:')
  // Leaves one row for each novel rebuilt, so that the settings show afterwards which writes
  // lasted.
  const write = (db: Connection, id: string) =>
    db.prepare("INSERT INTO user_settings (key, value_json, updated_at) VALUES (?, '1', 0)").run(`test.${id}`)
  await database.enqueueWrite((db) => {
    const add = db.prepare('INSERT INTO projects (id, title, created_at, updated_at) VALUES (?, ?, 0, 0)')
    for (const id of ['broken', 'gone', 'whole']) add.run(id, id)
    db.prepare("UPDATE projects SET deleted_at = 1 WHERE id = 'gone'").run()
  })
  const counts = await repairStoryProjections(database, (db, id) => {
    // Written before the throw: only a rollback can explain that `test.broken` is missing below.
    // The deleted novel is not counted, hence 2 projects.
    write(db, id)
    if (id === 'broken') throw new Error('The ledger contradicts itself')
  })
  expect(counts).toEqual({ projects: 2, repaired: 1, failed: 1 })
  const written = database.read((db) =>
    db.prepare("SELECT key FROM user_settings WHERE key LIKE 'test.%'").pluck().all(),
  )
  expect(written).toEqual(['test.whole'])
  expect(warned.mock.calls).toEqual([
    ['[story-ledger] Projection repair skipped some projects failed=1 repaired=1'],
  ])
  database.close()
})
