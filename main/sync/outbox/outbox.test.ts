/*
 * Runs the outbox against a fresh account database, with a clock that moves only when a test moves
 * it. Most tests record changes through the recorders and then compare what the table holds with
 * what is due, since older operations may stay stored without ever being sent. The rest check the
 * schema, the query plan, the snapshots with their hashes, and the verdicts on absent entities.
 */
import { beforeEach, expect, test } from 'vitest'
import { type Connection, createEmptyAccountDatabase, type Env, systemEnv } from '../../runtime/index.ts'
import {
  bindVaultOwner,
  classifyAbsentEntity,
  computeSyncContentHash,
  coveredOperationIds,
  deferOperations,
  dropSupersededOperations,
  dueOperationQuery,
  type EntityPayload,
  listDueOperations,
  markOperationsDead,
  METADATA_ENTITY_REGISTRY,
  recordEntityAttempt,
  recordEntityConfirmation,
  recordEntityCreate,
  recordEntityRestore,
  recordEntityUpdate,
  recordSyncOperation,
  reviveDeadOperations,
  snapshotEntityPayload,
  SYNC_ENTITY_TABLES,
  tombstoneEntity,
} from './index.ts'

let connection: Connection
let now: number
/**
 * Reads the variable at each call, so assigning `now` is enough to move time for later writes; all
 * else, such as the ids, stays that of the system.
 */
const env: Env = { ...systemEnv, now: () => now }

beforeEach(() => {
  connection = createEmptyAccountDatabase()
  now = 1000
  insertMemory('m1', 'Anna fears water.')
})

/**
 * Goes past the recorders, so the row exists at its first version while the outbox is still empty.
 */
function insertMemory(id: string, content: string): void {
  connection
    .prepare('INSERT INTO user_memories (id, content, created_at, updated_at) VALUES (?, ?, 0, 0)')
    .run(id, content)
}

/**
 * Ordered by rowid because the clock often stands still within a test, and equal creation times
 * would not tell the order of writing.
 */
const outbox = () =>
  connection
    .prepare(
      'SELECT entity_id, operation_type, base_version, next_version FROM sync_operations ORDER BY rowid',
    )
    .raw()
    .all()

const due = () => listDueOperations(connection, 200, now)

test('every synced table takes a row that holds only what travels', () => {
  for (const table of SYNC_ENTITY_TABLES) {
    const { columns, pkColumns } = METADATA_ENTITY_REGISTRY[table]
    const schema = connection.pragma(`table_info(${table})`) as {
      name: string
      notnull: number
      dflt_value: unknown
      pk: number
    }[]
    // SQLite numbers the key columns from 1 in key order and gives 0 to the others, so this also
    // checks the order of a composite key.
    const key = schema.filter(({ pk }) => pk > 0).sort((one, other) => one.pk - other.pk)
    expect(key.map(({ name }) => name)).toEqual(pkColumns)
    expect(schema.map(({ name }) => name)).toEqual(expect.arrayContaining([...columns]))
    // A column that must be filled, has no default and does not travel would make the insert of a
    // row from another device fail.
    const unfilled = schema.filter(
      ({ name, notnull, dflt_value }) => notnull === 1 && dflt_value === null && !columns.includes(name),
    )
    // The table's name stands in the comparison only so that a failure tells which table it was.
    expect([table, unfilled]).toEqual([table, []])
  }
})

test('a change is queued with the row as it then was, and only the newest is due', () => {
  recordEntityCreate(connection, 'user_memories', 'm1', env)
  connection.prepare("UPDATE user_memories SET content = 'Anna swims.' WHERE id = 'm1'").run()
  recordEntityUpdate(connection, 'user_memories', 'm1', env)
  tombstoneEntity(connection, 'user_memories', 'm1', env)
  // Finds the row already deleted and changes nothing, as the update of a missing row below does;
  // neither leaves an operation.
  tombstoneEntity(connection, 'user_memories', 'm1', env)
  recordEntityUpdate(connection, 'user_memories', 'nobody', env)

  expect(outbox()).toEqual([
    ['m1', 'create', null, 1],
    ['m1', 'update', 1, 2],
    ['m1', 'delete', 2, 3],
  ])
  const [newest, ...others] = due()
  expect(others).toEqual([])
  expect(newest).toMatchObject({ operation_type: 'delete', content_hash: null })
  // The tombstone is still a readable row, so the deletion carries the last content rather than
  // the empty payload it was handed.
  expect(JSON.parse(newest!.payload_json)).toMatchObject({ content: 'Anna swims.', deleted_at: now })
  expect(coveredOperationIds(connection, newest!)).toHaveLength(3)
})

test('a change after an unsent restore still restores, or the deletion would win', () => {
  tombstoneEntity(connection, 'user_memories', 'm1', env)
  // Only revives the row. The version rises in the recorder: deletion 2, restore 3, update 4.
  connection.prepare('UPDATE user_memories SET deleted_at = NULL').run()
  recordEntityRestore(connection, 'user_memories', 'm1', env)
  recordEntityUpdate(connection, 'user_memories', 'm1', env)
  expect(due()).toMatchObject([{ operation_type: 'restore', next_version: 4 }])

  // With the restore gone from the outbox, as after its delivery, the next update has nothing to
  // carry on and stays an update.
  connection.prepare('DELETE FROM sync_operations').run()
  recordEntityUpdate(connection, 'user_memories', 'm1', env)
  expect(due()).toMatchObject([{ operation_type: 'update', next_version: 5 }])
})

test('a newest operation that waits or is dead holds back the older ones of its entity', () => {
  recordEntityCreate(connection, 'user_memories', 'm1', env)
  recordEntityUpdate(connection, 'user_memories', 'm1', env)
  // Only the newest is deferred here. The create before it has to stay back too, or an outdated
  // row would be sent in its place.
  deferOperations(connection, due(), 'network', now)
  expect(due()).toEqual([])
  now += 2_000
  expect(due()).toMatchObject([{ next_version: 2, attempt_count: 1, failure_code: 'network' }])

  markOperationsDead(connection, [due()[0]!.id], now, 'rejected')
  expect(due()).toEqual([])
  reviveDeadOperations(connection)
  expect(due()).toMatchObject([{ next_version: 2, attempt_count: 0 }])
})

// The wait doubles with each earlier attempt: 2,000 ms times 2 to the power of 3 is 16,000. After
// 8 attempts it would be 512,000, so the cap of 300,000 holds, and the count itself stops at 30.
test.each([
  [3, 4, 16_000],
  [8, 9, 300_000],
  [30, 30, 300_000],
])('after %i attempts a failure waits longer', (attempts, next, delay) => {
  recordEntityCreate(connection, 'user_memories', 'm1', env)
  connection.prepare('UPDATE sync_operations SET attempt_count = ?').run(attempts)
  deferOperations(connection, due(), 'network', now)
  expect(
    connection.prepare('SELECT attempt_count, next_attempt_at FROM sync_operations').raw().get(),
  ).toEqual([next, now + delay])
})

test('deletions go first, and payloads are cut by bytes behind the first row', () => {
  const record = (entityId: string, operationType: 'update' | 'delete', length: number) =>
    recordSyncOperation(
      connection,
      {
        deviceId: 'd',
        entityTable: 'user_memories',
        entityId,
        operationType,
        nextVersion: 1,
        payload: { content: '字'.repeat(length) },
      },
      env,
    )
  // The character takes three bytes in UTF-8 and the JSON around it 14, so the payloads have
  // 1,514, 44 and 17 bytes.
  record('large', 'update', 500)
  now += 1
  record('small', 'update', 10)
  now += 1
  record('gone', 'delete', 1)

  const ids = (limit: number, maxBytes?: number) =>
    listDueOperations(connection, limit, now, maxBytes).map(({ entity_id }) => entity_id)
  expect(ids(500)).toEqual(['gone', 'large', 'small'])
  expect(ids(0)).toEqual(['gone'])
  // The deletion and the large row make 1,531 bytes, though only 529 characters. The small row
  // would still fit, but nothing is taken from behind the cut.
  expect(ids(200, 1000)).toEqual(['gone'])
  expect(ids(200, 1)).toEqual(['gone'])
  // The first two fit with 1,531 bytes; the small row would make it 1,575.
  expect(ids(200, 1540)).toEqual(['gone', 'large'])
})

test('a push finds its rows in their order, however long the outbox is', () => {
  const steps = connection.prepare(`EXPLAIN QUERY PLAN ${dueOperationQuery('id')}`).all(now, 200) as {
    detail: string
  }[]
  // SQLite names a temporary B-tree when it has to sort without an index, and a scan when it walks
  // a whole table. Either would make a push slower as the outbox grows.
  expect(steps.map(({ detail }) => detail).join('\n')).not.toMatch(/TEMP B-TREE|SCAN newer/)
})

test('a chapter outside any volume sends no plan, and no chapter sends its body', () => {
  connection.exec(`
    INSERT INTO projects (id, title, created_at, updated_at) VALUES ('p', 'Tides', 0, 0);
    INSERT INTO chapters (id, project_id, title, created_at, updated_at) VALUES ('c', 'p', 'One', 0, 0);
  `)
  const columns = () => Object.keys(snapshotEntityPayload(connection, 'chapters', 'c')!)
  const plan = ['volume_id', 'outline_summary', 'estimated_word_count']
  expect(columns()).not.toEqual(expect.arrayContaining(plan))
  // Equal on every device, and to what a migration made of the operations that were queued before it.
  expect(computeSyncContentHash('chapters', snapshotEntityPayload(connection, 'chapters', 'c')!)).toBe(
    '7fc0a793c3c1bfd0e034c944aacc36f3898bd8c673011662f5c1bc0057fed656',
  )
  connection.prepare("UPDATE chapters SET volume_id = 'v'").run()
  expect(columns()).toEqual(expect.arrayContaining(plan))
  for (const body of ['content', 'plain_text', 'word_count', 'yjs_state', 'body_revision']) {
    expect(columns()).not.toContain(body)
  }
})

test('a content hash survives the way through JSON and ignores who wrote the row, and when', () => {
  const row = snapshotEntityPayload(connection, 'user_memories', 'm1')!
  const hash = computeSyncContentHash('user_memories', row)
  // A missing deletion time has to hash like one that is null.
  const { deleted_at, ...travelled } = JSON.parse(JSON.stringify(row)) as EntityPayload
  expect(deleted_at).toBeNull()
  const elsewhere = { ...travelled, version: 9, content_hash: 'x', created_at: 5, updated_at: 7 }
  expect(computeSyncContentHash('user_memories', elsewhere)).toBe(hash)
  expect(computeSyncContentHash('user_memories', { ...row, content: 'Else.' })).not.toBe(hash)
})

test('the evidence tells whether an absent entity is new, unchanged or in need of recovery', () => {
  const row = snapshotEntityPayload(connection, 'user_memories', 'm1')!
  const entity = {
    entityType: 'user_memories' as const,
    localId: 'm1',
    version: 5,
    contentHash: computeSyncContentHash('user_memories', row),
  }
  const verdict = (payload: EntityPayload = row) =>
    classifyAbsentEntity(connection, 'anna', 'user_memories', 'm1', payload, 2)

  expect(verdict()).toBe('recover-ambiguous')
  // Recorded while nobody owns the data, so this evidence counts for anna only because her claim
  // takes it over. The second claim finds an owner and changes nothing.
  recordEntityCreate(connection, 'user_memories', 'm1', env)
  expect([bindVaultOwner(connection, 'anna', env), bindVaultOwner(connection, 'ben', env)]).toEqual([
    true,
    false,
  ])
  expect(verdict()).toBe('keep-new')
  // A row that was sent without an answer may have reached the cloud, so it no longer counts as
  // surely new.
  recordEntityAttempt(connection, 'anna', entity, 2)
  expect(verdict()).toBe('recover-ambiguous')
  // Differs from the verdict's last argument, 1 against 2, so this confirmation does not settle
  // anything.
  recordEntityConfirmation(connection, 'anna', { ...entity, deleted: false }, 1)
  expect(verdict()).toBe('recover-ambiguous')
  recordEntityConfirmation(connection, 'anna', { ...entity, version: 3, deleted: false }, 2)
  expect(verdict()).toBe('hide-unchanged')
  expect(verdict({ ...row, content: 'Edited.' })).toBe('recover-edited')
  // Older than the confirmed version 3, so its different hash must not replace the known one.
  recordEntityConfirmation(connection, 'anna', { ...entity, version: 2, contentHash: 'x', deleted: false }, 2)
  expect(verdict()).toBe('hide-unchanged')
  // Once the cloud's copy is known as deleted, even the unchanged row is no longer hidden.
  recordEntityConfirmation(connection, 'anna', { ...entity, deleted: true }, 2)
  expect(verdict()).toBe('recover-edited')
})

test('of many changes only the last one of each row is kept for the cloud', () => {
  insertMemory('m2', 'Bo fears nothing.')
  for (let at = 0; at < 400; at++) {
    now += 1
    recordEntityUpdate(connection, 'user_memories', at % 2 === 0 ? 'm1' : 'm2', env)
  }
  const before = due()
  // Each call answers where the next one goes on, and undefined at the end.
  for (let after: number | undefined = 0; after !== undefined;)
    after = dropSupersededOperations(connection, after)
  expect(outbox()).toHaveLength(2)
  // What was dropped had a newer operation of the same row, so the next push sends exactly what it
  // would have sent before.
  expect(due()).toEqual(before)
})
