// A start of the program as far as saving is concerned: says how long the first save took.

import { fillSlots, LocalDatabase } from '../../../../main/runtime/index.ts'
import { skillsSubsystem } from '../../../../main/skills/index.ts'
import { bringShippedSkills } from '../../../../main/start/shipped-skills.ts'

const [path, skills] = process.argv.slice(2)
const database = new LocalDatabase(path!)
// A write before it, so that neither start has to open the journal for it.
await database.writeTransaction((db) => save(db, 'before'))
if (skills === 'with-skills') void bringShippedSkills(database, fillSlots([skillsSubsystem]))
// Nobody can save before that step of the start has returned; whatever it has queued, the save waits for.
const startedAt = performance.now()
await database.writeTransaction((db) => save(db, 'first'))
console.log(performance.now() - startedAt)
database.close()

function save(db: Parameters<Parameters<LocalDatabase['writeTransaction']>[0]>[0], name: string): void {
  db.prepare("INSERT OR REPLACE INTO user_settings (key, value_json, updated_at) VALUES (?, '1', 0)").run(
    `bench.${name}`,
  )
}
