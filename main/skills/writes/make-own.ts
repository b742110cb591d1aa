import { type Connection, digestOf, type Env, statement } from '../../runtime/index.ts'
import { listReferenceRows } from '../store/references.ts'
import type { SkillRow } from '../store/skill-rows.ts'
import { finish, removeSkillRow } from './author-skills.ts'

/** A skill that came from elsewhere is the author's own from now on, with all that it says, and is known by another id. */
export function makeOwn(connection: Connection, row: SkillRow, id: string, env: Env): void {
  const references = listReferenceRows(connection, row.id)
  removeSkillRow(connection, row.id)
  insertRow(connection, 'agent_skills', {
    ...row,
    id,
    source: 'user',
    protected: 0,
    marketplace_id: null,
    marketplace_origin: null,
    marketplace_version: null,
    marketplace_author_label: null,
  })
  for (const reference of references)
    insertRow(connection, 'agent_skill_references', {
      ...reference,
      id: digestOf([id, reference.name]),
      skill_id: id,
    })
  finish(connection, id, env)
}

function insertRow(connection: Connection, table: string, row: object): void {
  const columns = Object.keys(row)
  statement(
    connection,
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((column) => `@${column}`).join(', ')})`,
  ).run(row)
}
