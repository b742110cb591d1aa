/*
 * Holds a freshly created account database to its promises: gapless version records, a stored
 * snapshot of its definitions, indexed references, and a deletion that takes what belongs to the
 * deleted conversation. The tests share no connection, so the rows one of them writes cannot reach
 * another.
 */
import { describe, expect, it } from 'vitest'
import { insertRows } from './database-at.ts'
import { createEmptyAccountDatabase, MIGRATIONS, SCHEMA_VERSION } from './index.ts'

describe('a new account database', () => {
  it('has every version, and sound references', () => {
    const connection = createEmptyAccountDatabase()
    const recorded = connection
      .prepare('SELECT version FROM schema_migrations ORDER BY version')
      .pluck()
      .all()
    // With a SCHEMA_VERSION of 3 this expects [1, 2, 3], so a gap or a repeated number fails. The
    // next check also holds MIGRATIONS to rising order, since its versions are compared unsorted.
    expect(recorded).toEqual(Array.from({ length: SCHEMA_VERSION }, (_, index) => index + 1))
    expect(MIGRATIONS.map(({ version }) => version)).toEqual(recorded)
    expect(connection.pragma('user_version', { simple: true })).toBe(SCHEMA_VERSION)
    expect(connection.pragma('foreign_key_check')).toEqual([])
    expect(connection.pragma('integrity_check', { simple: true })).toBe('ok')
  })

  it('has the reviewed schema', async () => {
    // type <> 'table' is 0 for a table and 1 otherwise, which puts a table ahead of its indexes
    // and triggers.
    const definitions = createEmptyAccountDatabase()
      .prepare<[], string>(
        `SELECT sql FROM sqlite_master WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite_%'
         ORDER BY tbl_name, type <> 'table', name`,
      )
      .pluck()
      .all()
    const schema = definitions.map((definition) => `${readable(definition)};\n`).join('\n')
    await expect(schema).toMatchFileSnapshot('schema.snapshot.sql')
  })

  // A deletion follows every reference backwards, once for each row that goes. Novels go one at a time.
  it('can follow every reference backwards through an index', () => {
    // Only the first column of an index counts (seqno 0): one on (session_id, ordinal) serves a
    // search by session_id, but not by ordinal alone.
    const unindexed = createEmptyAccountDatabase()
      .prepare(
        `SELECT child.name || '.' || reference."from"
         FROM sqlite_schema child, pragma_foreign_key_list(child.name) reference
         WHERE child.type = 'table' AND reference."table" <> 'projects' AND NOT EXISTS (
           SELECT 1 FROM pragma_index_list(child.name) list, pragma_index_info(list.name) part
           WHERE part.seqno = 0 AND part.name = reference."from"
         )`,
      )
      .pluck()
      .all()
    expect(unindexed).toEqual([])
  })

  it('forgets the template applications of a conversation together with it', () => {
    const connection = createEmptyAccountDatabase()
    // No session has the id 'manual:intent', so that application must survive the deletion, while
    // 'talk' goes and takes its step along.
    insertRows(connection, {
      ai_assistant_sessions: [{ id: 'talk', scope_type: 'global', title: 'Talk' }],
      template_applications: ['talk', 'manual:intent'].map((session_id) => ({
        id: session_id,
        session_id,
        trigger_message_id: 'message',
        template_id: 'template',
        mode: 'new_novel',
      })),
      template_application_steps: [
        { application_id: 'talk', step_key: 'rules', input_hash: 'h', result_json: '{}' },
      ],
    })
    connection.exec('DELETE FROM ai_assistant_sessions')
    expect(connection.prepare('SELECT id FROM template_applications').pluck().all()).toEqual([
      'manual:intent',
    ])
    expect(connection.prepare('SELECT count(*) FROM template_application_steps').pluck().get()).toBe(0)
  })

  it('is a copy of its own', () => {
    const one = createEmptyAccountDatabase()
    one.exec(`INSERT INTO projects (id, title, created_at, updated_at) VALUES ('p', 'Novel', 1, 1)`)
    expect(createEmptyAccountDatabase().prepare('SELECT count(*) FROM projects').pluck().get()).toBe(0)
  })
})

/** SQLite appends a later column to the last line of its table; here each column has a line of its own. */
function readable(definition: string): string {
  // Quotes go first, because the next pattern looks for a bare name before its type. Only then are
  // all line breaks indented alike, including those just made.
  return definition
    .replaceAll(/"(\w+)"/g, '$1')
    .replaceAll(/\s*, (?=\w+ (TEXT|INTEGER|BLOB)\b)/g, ',\n')
    .replaceAll(/\n\s*/g, '\n  ')
    .replace(/\s*\)$/, definition.startsWith('CREATE TABLE') ? '\n)' : ')')
    .replace(/\s*END$/, '\nEND')
}
