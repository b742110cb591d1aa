/*
 * Builds databases at older schema versions, fills them with rows, runs the later migrations over
 * them and checks what the rows have become. The tests take shared seeds or a few rows of their
 * own, go up with `runMigrations` or stop at a chosen version with `migrateTo`, and then read the
 * result with plain SQL. Rows have to go in before the migration that is to change them. Each test
 * opens its own connections, so no rows pass from one test to the next.
 */
import type { Database } from 'better-sqlite3'
import { describe, expect, it } from 'vitest'
import { databaseAt, insertRows, migrateTo, type Rows } from './database-at.ts'
import { runMigrations, SCHEMA_VERSION } from './index.ts'
import { SEED_176, SEED_82 } from './seeds.ts'

/**
 * The rows go in once the schema stands at `version` and before anything later runs, so their
 * tables and columns must be those of that version. Migrating is left to the caller, which can
 * still change the data or add a trigger first.
 */
function filledDatabase(version: number, rows: Rows): Database {
  const connection = databaseAt(version)
  insertRows(connection, rows)
  return connection
}

/**
 * `raw()` gives each row as an array in the order of the SELECT list, so expectations go by
 * position. A query that may give several rows needs ORDER BY if their order is to be relied on.
 */
function rowsOf(connection: Database, query: string): unknown[] {
  return connection.prepare(query).raw().all()
}

/**
 * Gives the first column of the first row. A query without a row gives undefined while a stored
 * NULL gives null, so `toBe(null)` also proves that the row exists.
 */
function oneOf(connection: Database, query: string): unknown {
  return connection.prepare(query).pluck().get()
}

/** All rows of all tables, with new ids and the time of the migration made alike. */
function contentOf(connection: Database): Record<string, string[]> {
  // The names come from the schema itself, so a table that a later migration adds is compared
  // without a change here.
  const tables = connection
    .prepare<[], string>(
      `SELECT name FROM sqlite_master WHERE type = 'table' AND name <> 'schema_migrations'`,
    )
    .pluck()
    .all()
  // `JSON.stringify` hands every value of a row to this function. A JSON column is one long string
  // to it, so ids and times inside such a text are still compared exactly.
  const alike = (_key: string, value: unknown) => {
    // Present times in milliseconds have 13 digits and lie above this limit. The small times that
    // tests write, such as 2 or 100, lie below it and must still match exactly.
    if (typeof value === 'number' && value > 1e12) return 'now'
    // A UUID has 36 characters, or 32 without its dashes. Short ids such as 'b1' and hashes of 64
    // digits do not match, so a difference in them still shows.
    return typeof value === 'string' && /^[\da-f-]{32,36}$/.test(value) ? 'new id' : value
  }
  // Rows are sorted after new ids and times have been replaced; sorted before, random ids would
  // decide the order and equal contents could look different. Duplicates stay, so a differing
  // number of rows shows too.
  return Object.fromEntries(
    tables.toSorted().map((table) => [
      table,
      connection
        .prepare(`SELECT * FROM ${table}`)
        .all()
        .map((row) => JSON.stringify(row, alike))
        .toSorted(),
    ]),
  )
}

describe('a database of version 82', () => {
  it('moves the plan of each chapter onto the chapter and gives every chapter a volume', () => {
    const connection = filledDatabase(82, SEED_82)
    runMigrations(connection)
    // The ids of the new volumes are random, so they are read back from one chapter each and used
    // in the expectations below.
    const [bare, loose] = ['b1', 'c2'].map((id) =>
      oneOf(connection, `SELECT volume_id FROM chapters WHERE id = '${id}'`),
    )
    // This is the shape of a random UUID: the third group starts with 4 and the fourth with 8, 9,
    // a or b. An empty or null volume id fails here.
    expect(bare).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/)
    // 'b1' and 'b2' must share one new volume, which shows that it is made per novel and not per
    // chapter. A chapter without a plan ends with a null summary and a count of 0.
    expect(
      rowsOf(
        connection,
        'SELECT id, volume_id, outline_summary, estimated_word_count FROM chapters ORDER BY id',
      ),
    ).toEqual([
      ['a1', 'va', 'plan', 3000],
      ['a2', '', null, 0],
      ['b1', bare, null, 0],
      ['b2', bare, null, 0],
      ['c1', 'vc', null, 0],
      ['c2', loose, 'loose', 0],
    ])
    // The new volume of a novel comes after whatever stood at the top of its outline.
    expect(
      rowsOf(
        connection,
        `SELECT id, order_index FROM outline_nodes WHERE title = '第一卷' ORDER BY order_index`,
      ),
    ).toEqual([
      [bare, 0],
      ['vc', 7],
      [loose, 8],
    ])
    // Only live nodes are counted: a chapter node whose plan has moved may stay in the table as
    // long as `deleted_at` is set.
    expect(
      oneOf(
        connection,
        `SELECT count(*) FROM outline_nodes WHERE node_type = 'chapter_node' AND deleted_at IS NULL`,
      ),
    ).toBe(0)
    // A new volume is queued as a create without a base version, and a removed node as a delete
    // one version up, as 'nc1' goes from 4 to 5. The operation 'queued-volume' is left out of the
    // comparison. The two random ids are sorted here because the query sorts by `entity_id` within
    // each type.
    expect(
      rowsOf(
        connection,
        `SELECT entity_id, operation_type, base_version, next_version FROM sync_operations
         WHERE entity_table = 'outline_nodes' AND id <> 'queued-volume' ORDER BY operation_type, entity_id`,
      ),
    ).toEqual([
      ...[String(bare), String(loose)]
        .toSorted((one, other) => (one < other ? -1 : 1))
        .map((id) => [id, 'create', null, 1]),
      ['na1', 'delete', 1, 2],
      ['nc1', 'delete', 4, 5],
      ['nc2', 'delete', 1, 2],
    ])
  })

  it('queues nothing for sync on a device that never had an id', () => {
    // The seed's own queued operations are taken out as well, so that the count below shows only
    // what the migrations add.
    const connection = filledDatabase(82, { ...SEED_82, devices: [], sync_operations: [] })
    runMigrations(connection)
    expect(oneOf(connection, 'SELECT count(*) FROM sync_operations')).toBe(0)
    // The chapters must get their volumes even though nothing is queued for sync. Deleted chapters
    // are not counted.
    expect(
      oneOf(connection, `SELECT count(*) FROM chapters WHERE deleted_at IS NULL AND volume_id = ''`),
    ).toBe(0)
  })

  it('keeps what the author made and drops what was replaced, with its traces in the sync queues', () => {
    const connection = filledDatabase(82, SEED_82)
    runMigrations(connection)
    expect(rowsOf(connection, 'SELECT asset_id, summary, era_id FROM asset_event_details')).toEqual([
      ['duel', 'They fight', 'spring'],
    ])
    // Operations on outline nodes are left out because the migrations queue some of their own,
    // which the first test checks.
    expect(
      rowsOf(connection, `SELECT id FROM sync_operations WHERE entity_table <> 'outline_nodes'`),
    ).toEqual([['queued-novel']])
    expect(rowsOf(connection, 'SELECT entity_type FROM sync_remote_inbox')).toEqual([['chapters']])
    expect(
      rowsOf(
        connection,
        'SELECT id, title, title_provenance, title_generation_attempts, pinned_at FROM ai_assistant_sessions',
      ),
    ).toEqual([['talk', 'Named', 'provisional', 0, 2]])
    // The inner joins give a row only while run, event and message still point at each other, so
    // one broken link would leave the list empty.
    expect(
      rowsOf(
        connection,
        `SELECT run.id, event.sequence, message.id FROM ai_assistant_runs run
         JOIN ai_assistant_run_events event ON event.run_id = run.id
         JOIN ai_assistant_messages message ON message.run_id = run.id`,
      ),
    ).toEqual([['run', 1, 'message']])
    expect(rowsOf(connection, 'SELECT id FROM ai_providers')).toEqual([['text']])
    // The stored key has to follow its provider: beside the one provider 'text' only 'key-text'
    // may be left.
    expect(rowsOf(connection, `SELECT key FROM user_settings WHERE key LIKE 'key-%'`)).toEqual([['key-text']])
    expect(oneOf(connection, `SELECT count(*) FROM user_settings WHERE key LIKE 'rankings%'`)).toBe(0)
    expect(rowsOf(connection, 'SELECT id FROM agent_skills')).toEqual([['project-advisor']])
    expect(oneOf(connection, 'SELECT count(*) FROM agent_skill_references')).toBe(0)
    expect(oneOf(connection, 'SELECT count(*) FROM consistency_scans')).toBe(0)
  })

  // Names are compared whole: 'update_event' goes but 'update_event_now' stays. What is left keeps
  // its order without stray commas; a list whose names all go becomes an empty string, and null
  // stays null.
  it.each([
    ['read_chapter,create_chapters,update_event', 'read_chapter'],
    ['update_event,create_chapters', ''],
    ['update_event_now,attach_evidence,read', 'update_event_now,read'],
    [null, null],
  ])('takes retired tools out of the allowed ones: %s', (allowed, left) => {
    // Going from 85 to 86 runs this one step alone. The UPDATE has no WHERE and relies on the
    // settings row that a database of this version already holds.
    const connection = databaseAt(85)
    connection.prepare('UPDATE agent_settings SET always_allow_tools = ?').run(allowed)
    migrateTo(connection, 86)
    expect(oneOf(connection, 'SELECT always_allow_tools FROM agent_settings')).toBe(left)
  })
})

describe('a database of version 176', () => {
  it('gives templates one state and takes revision numbers out of stored references', () => {
    const connection = filledDatabase(176, SEED_176)
    runMigrations(connection)
    // 't' ends with 'Title 2' and the sections and hash that belong to it. 'lost' ends with an
    // empty title, an empty list and an empty hash and does not stop the migration.
    expect(
      rowsOf(
        connection,
        'SELECT id, title, sections_json, content_hash, derived_from_json FROM templates ORDER BY id',
      ),
    ).toEqual([
      ['lost', '', '[]', '', null],
      ['t', 'Title 2', '["2"]', 'hash 2', '{"id":"s"}'],
    ])
    // `SELECT *` makes the number of columns part of the check: a column for the revision that
    // stayed behind would lengthen the row.
    expect(rowsOf(connection, 'SELECT * FROM report_template_links')).toEqual([['report', 't', 100]])
    expect(
      rowsOf(
        connection,
        'SELECT snapshot_json, plan_input_json, plan_source_json FROM template_applications',
      ),
    ).toEqual([['{"title":"T","derivedFrom":{"id":"s"}}', '{"wish":"short"}', '{"title":"Adapted"}']])
    const contexts = rowsOf(
      connection,
      'SELECT turn_context_json FROM ai_assistant_runs ORDER BY turn_sequence',
    ).flat()
    // The template reference has no revision, while the chapter keeps its 5. Entries that are no
    // objects, here a string and null, must come through in their places, and so must fields
    // beside the list.
    expect(JSON.parse(String(contexts[0]))).toEqual({
      references: [
        { type: 'template', templateId: 't' },
        'plain "text"',
        { type: 'chapter', chapterId: 'thai', revision: 5 },
        null,
        { type: 'blueprint' },
      ],
      kept: true,
    })
    // Text that is not JSON, and JSON whose `references` is not a list, must come back to the
    // letter. The space after the colon would be lost if the value were parsed and written again.
    expect(contexts.slice(1)).toEqual(['{not json', '{"references": {"revision": 1}}'])
    const [composer, other] = rowsOf(
      connection,
      'SELECT payload_json FROM ai_assistant_message_parts ORDER BY ordinal',
    ).flat()
    // The same holds for tags in a composer message: the template loses its number and the asset
    // keeps revision 3.
    expect(JSON.parse(String(composer))).toEqual({
      type: 'data-composer-segments',
      segments: [
        { kind: 'text', text: 'Use ' },
        { kind: 'tag', ref: { type: 'template', id: 't' } },
        { kind: 'tag', ref: { type: 'asset', id: 'a', revision: 3 } },
      ],
    })
    // This part has `segments` too but another type, so it must stay as it was, spaces included.
    expect(other).toBe('{"type": "chart", "segments": [{"kind": "tag"}]}')
  })

  it('counts words anew, and writes only the counts that changed', () => {
    const connection = filledDatabase(176, SEED_176)
    // The trigger fires whenever an UPDATE sets `word_count`, even to the value it already had, so
    // needless writes land in `written`. Both objects are temporary and live only as long as this
    // connection.
    connection.exec(`
      CREATE TEMP TABLE written (id TEXT);
      CREATE TEMP TRIGGER note AFTER UPDATE OF word_count ON chapters BEGIN INSERT INTO written VALUES (NEW.id); END;
    `)
    // Stopping at 178 keeps writes by later migrations out of the log.
    migrateTo(connection, 178)
    expect(rowsOf(connection, 'SELECT id, word_count FROM chapters ORDER BY id')).toEqual([
      ['counted', 2],
      ['empty', 0],
      ['thai', 5],
    ])
    // 'counted' already had the right count of 2 and must be absent here.
    expect(rowsOf(connection, 'SELECT id FROM written ORDER BY id')).toEqual([['empty'], ['thai']])
  })

  it('notes which chapters have no text, and which wait for theirs', () => {
    const connection = filledDatabase(176, SEED_176)
    // A text of nothing but a space has to count as no text.
    connection.exec("UPDATE chapters SET plain_text = ' ' WHERE id = 'counted'")
    runMigrations(connection)
    const ofNothing = 'e3b0c44298fc1c14'
    // The comparison gives 1 for the hash of no text, 0 for another hash and null where
    // `text_hash` is NULL itself, so one column tells the three states apart.
    expect(rowsOf(connection, `SELECT id, text_hash = '${ofNothing}' FROM chapters ORDER BY id`)).toEqual([
      ['counted', 1],
      ['empty', null],
      ['thai', 0],
    ])
  })

  it('turns structured analyses into Markdown and leaves every other draft alone', () => {
    const connection = filledDatabase(176, SEED_176)
    runMigrations(connection)
    // `raw()` gives pairs of task id and JSON text, which become an object by id, so the order of
    // the rows does not matter.
    const drafts = Object.fromEntries(
      connection
        .prepare<[], [string, string]>('SELECT task_id, analysis_json FROM research_analysis_drafts')
        .raw()
        .all(),
    )
    // The thesis is added below the 'Known.' of the positioning under a heading of its own, and
    // each statement carries its kind in brackets. A draft that is gone fails in `JSON.parse`,
    // which is given an empty string then.
    expect(JSON.parse(drafts['structured'] ?? '')).toEqual({
      positioning: 'Known.\n\n## Thesis\n\n[Observation] It grips.\n\n[Inference] By debt.',
      recipe: '### Takeaways\n\n[Transferable method] Owe early.',
    })
    // These are compared as text, so the double spaces in 'markdown' prove that nothing was
    // written anew. 'list' and 'unreadable' contain the word thesis, but not in the structure that
    // is converted.
    expect(drafts).toMatchObject({
      markdown: '{ "plot":  "As written" }',
      nothing: 'null',
      list: '["thesis"]',
      unreadable: '{"thesis":"a note of my own"}',
    })
  })

  it('keeps published reports, still unchangeable, and admits the newer ones', () => {
    const connection = filledDatabase(176, SEED_176)
    runMigrations(connection)
    expect(rowsOf(connection, 'SELECT id, language FROM research_reports')).toEqual([['report', 'zh-CN']])
    // SQLite drops the triggers of a table together with the table, so a migration that rebuilds
    // this one has to create its guard against updates again.
    expect(() => connection.exec(`UPDATE research_reports SET title = 'New'`)).toThrow(
      'snapshots are immutable',
    )
    // The values go in by position, so a new column in this table breaks the statement. Only the
    // JSON document changes from run to run.
    const publish = connection.prepare(
      `INSERT INTO research_reports VALUES ('new', 'markdown', 'T', 'B', 'A', 'ja-JP', ?, 'h', 1)`,
    )
    // A CHECK that comes out as NULL lets a row pass in SQLite, so '{}' makes sure that a document
    // without a version is refused as well. A refused insert leaves no row, so the id 'new' can be
    // used again.
    for (const refused of ['{"version":5}', '{}', 'no json'])
      expect(() => publish.run(refused)).toThrow('CHECK')
    // Version 4 must be accepted; `run` throws if it is not, which fails the test without an
    // `expect`.
    publish.run('{"version":4}')
  })
})

it('never gives a delegation event the number of an earlier one', () => {
  const connection = databaseAt(139)
  // The subagent names 'second' as its child run, which decides the event that its delivery is
  // moved to.
  insertRows(connection, {
    ai_assistant_subagents: [
      {
        id: 'child',
        parent_session_id: 's',
        parent_run_id: 'r',
        parent_tool_call_id: 't',
        child_session_id: 'c',
        child_run_id: 'second',
        instructions: 'Read',
        delivery_json: '{"done":true}',
      },
    ],
    ai_assistant_subagent_events: ['first', 'second', 'deleted'].map((child_run_id) => ({
      event_id: child_run_id,
      subagent_id: 'child',
      parent_session_id: 's',
      parent_run_id: 'r',
      child_session_id: 'c',
      child_run_id,
      status: 'completed',
    })),
  })
  // The event with the highest number, 3, goes before the migrations run. Taking the highest
  // number left plus one would give 3 again, so the next event must get 4, which needs the counter
  // itself to be carried over.
  connection.exec(`DELETE FROM ai_assistant_subagent_events WHERE event_id = 'deleted'`)
  runMigrations(connection)
  connection.exec(`
    INSERT INTO ai_assistant_subagent_events (
      event_id, subagent_id, parent_session_id, parent_run_id, child_session_id, status, created_at
    ) VALUES ('next', 'child', 's', 'r', 'c', 'error', 1)
  `)
  // A delivery belongs to the child run that made it.
  expect(
    rowsOf(connection, 'SELECT sequence, event_id, delivery_json FROM ai_assistant_subagent_events'),
  ).toEqual([
    [1, 'first', null],
    [2, 'second', '{"done":true}'],
    [4, 'next', null],
  ])
  expect(oneOf(connection, 'SELECT active_parent_run_id FROM ai_assistant_subagents')).toBe('r')
})

it('discards style samples together with their queued operations', () => {
  const connection = databaseAt(98)
  const entries = [
    { id: 'sample', kind: 'style_sample' },
    { id: 'rule', kind: 'term_suppression' },
  ]
  // Each entry shares its id with its queued operation. The pair 'rule' shows that only style
  // samples go and that the queue is not simply emptied.
  insertRows(connection, {
    style_profile_entries: entries.map((entry) => ({
      scope: 'global',
      category: 'c',
      target_key: entry.id,
      ...entry,
    })),
    sync_operations: entries.map(({ id }) => ({
      id,
      device_id: 'device',
      entity_table: 'style_profile_entries',
      entity_id: id,
      operation_type: 'create',
      next_version: 1,
      payload_json: '{}',
    })),
  })
  runMigrations(connection)
  expect(rowsOf(connection, 'SELECT id FROM style_profile_entries')).toEqual([['rule']])
  expect(rowsOf(connection, 'SELECT id FROM sync_operations')).toEqual([['rule']])
})

it('hashes queued operations without their times, as they are hashed now', () => {
  const connection = databaseAt(190)
  // `plan` puts the volume and plan fields into the payload or leaves them out; the times 5 and 7
  // are in it either way.
  const chapter = (plan: string) =>
    `{"id":"c","project_id":"p","title":"One","order_index":0,${plan}"pov_type":"unset","pov_asset_id":null,
      "author_note":null,"continuity_synced":0,"continuity_content_hash":null,"continuity_synced_at":null,
      "created_at":5,"updated_at":7,"version":3,"updated_by_device_id":null,"content_hash":null,"deleted_at":null}`
  // 'planned' holds the three plan fields as null and 'outside' lacks them, and both must come to
  // the same hash. 'deleted' carries no content at all.
  const payloads = {
    planned: chapter('"volume_id":null,"outline_summary":null,"estimated_word_count":null,'),
    outside: chapter(''),
    deleted: '{}',
  }
  insertRows(connection, {
    sync_operations: Object.entries(payloads).map(([id, payload]) => ({
      id,
      device_id: 'device',
      entity_table: 'chapters',
      entity_id: 'c',
      operation_type: id === 'deleted' ? 'delete' : 'update',
      next_version: 1,
      payload_json: payload,
      content_hash: id === 'deleted' ? null : 'with times',
    })),
  })
  runMigrations(connection)
  // The literal pins how content is hashed, so a change to that shows here even if the migration
  // and the present code change together. A delete keeps its null hash.
  const hash = '7fc0a793c3c1bfd0e034c944aacc36f3898bd8c673011662f5c1bc0057fed656'
  expect(rowsOf(connection, 'SELECT id, content_hash FROM sync_operations ORDER BY rowid')).toEqual([
    ['planned', hash],
    ['outside', hash],
    ['deleted', null],
  ])
})

// Foreign keys are on or off depending on what is pending, which must make no difference to anyone's rows.
it.each([
  [82, SEED_82, 116],
  [82, SEED_82, 161],
  [176, SEED_176, 184],
])('gives a database of version %i the same rows in one go and with a stop', (version, rows, stop) => {
  // Both databases start from the same rows, so what differs in the end comes from the stop alone.
  const [direct, stopped] = [filledDatabase(version, rows), filledDatabase(version, rows)]
  runMigrations(direct)
  migrateTo(stopped, stop)
  runMigrations(stopped)
  // Equal rows would mean little if the stopped database had not reached the newest schema, so its
  // version is checked first.
  expect(stopped.pragma('user_version', { simple: true })).toBe(SCHEMA_VERSION)
  expect(contentOf(stopped)).toEqual(contentOf(direct))
})

it.each([0, 1])('puts what was said before messages had parts in front of parts from %i on', (first) => {
  // Messages 1 and 2 belong to the run 'old', which has no parts, and 3 and 4 to 'new', which has
  // them.
  const said = (id: string, sequence: number, role: string, content_text: string) => ({
    id,
    sequence,
    role,
    content_text,
    session_id: 's',
    run_id: sequence > 2 ? 'new' : 'old',
    status: 'completed',
  })
  const run = (id: string, turn_sequence: number) => ({
    id,
    turn_sequence,
    session_id: 's',
    status: 'completed',
    provider_id: 'p',
    model_id: 'm',
  })
  const part = { session_id: 's', run_id: 'new', kind: 'text', payload_json: '{"text":"And then?"}' }
  // With parts from 0 on, the ordinals 0 and 1 must become 3 and 4, and with parts from 1 on, 1
  // and 2 must become the same, since the two old messages take 1 and 2.
  const connection = filledDatabase(176, {
    ai_assistant_sessions: [{ id: 's', scope_type: 'global', title: 'S' }],
    ai_assistant_runs: [run('old', 1), run('new', 2)],
    ai_assistant_messages: [
      said('u1', 1, 'user', 'Who is Mei?'),
      said('a1', 2, 'assistant', 'The ferrywoman.'),
      said('u2', 3, 'user', 'And then?'),
      said('a2', 4, 'assistant', ''),
    ],
    ai_assistant_message_parts: [
      { ...part, id: 'p1', message_id: 'u2', ordinal: first },
      { ...part, id: 'p2', message_id: 'a2', ordinal: first + 1 },
    ],
    ai_assistant_compaction_checkpoints: [
      {
        id: 'c',
        session_id: 's',
        covers_through_ordinal: 1,
        summary: 'S',
        source_hash: 'h',
        compiler_version: 1,
        summary_prompt_version: 1,
      },
    ],
  })
  runMigrations(connection)
  const texts =
    "SELECT message_id, ordinal, payload_json ->> '$.text', payload_json ->> '$.provenance.origin'"
  // 'a2' has an empty `content_text` but a part of its own, and the text of that part must stay.
  // Only the part made from the old user message names the author as its origin.
  expect(rowsOf(connection, `${texts} FROM ai_assistant_message_parts ORDER BY ordinal`)).toEqual([
    ['u1', 1, 'Who is Mei?', 'author'],
    ['a1', 2, 'The ferrywoman.', null],
    ['u2', 3, 'And then?', null],
    ['a2', 4, 'And then?', null],
  ])
  // With two parts put in front, ordinal 1 no longer marks the same place in the conversation, so
  // the summary that reached up to it must go.
  expect(oneOf(connection, 'SELECT count(*) FROM ai_assistant_compaction_checkpoints')).toBe(0)
  expect(oneOf(connection, "SELECT user_message_id FROM ai_assistant_runs WHERE id = 'old'")).toBe('u1')
})

it('lets the conversations that counted from nought begin at one, with what was summed up of them', () => {
  const connection = databaseAt(204)
  const run = { status: 'completed', provider_id: 'p', model_id: 'm', session_id: 's' }
  const message = { session_id: 's', run_id: 'r', status: 'completed', content_text: 'And then?' }
  const part = { session_id: 's', run_id: 'r', kind: 'text', payload_json: '{"text":"And then?"}' }
  insertRows(connection, {
    ai_assistant_sessions: [{ id: 's', scope_type: 'global', title: 'S' }],
    ai_assistant_runs: [{ ...run, id: 'r', turn_sequence: 1 }],
    ai_assistant_messages: [
      { ...message, id: 'u', sequence: 1, role: 'user' },
      { ...message, id: 'a', sequence: 2, role: 'assistant' },
    ],
    ai_assistant_message_parts: [
      { ...part, id: 'p1', message_id: 'u', ordinal: 0 },
      { ...part, id: 'p2', message_id: 'a', ordinal: 1 },
      { ...part, id: 'p3', message_id: 'a', ordinal: 2 },
    ],
    ai_assistant_compaction_checkpoints: [
      {
        id: 'c',
        session_id: 's',
        covers_through_ordinal: 1,
        summary: 'S',
        source_hash: 'h',
        compiler_version: 1,
        summary_prompt_version: 1,
      },
    ],
  })
  runMigrations(connection)
  // All parts move up by one, so 0, 1 and 2 become 1, 2 and 3.
  expect(rowsOf(connection, 'SELECT id, ordinal FROM ai_assistant_message_parts ORDER BY ordinal')).toEqual([
    ['p1', 1],
    ['p2', 2],
    ['p3', 3],
  ])
  // Nothing is put in between here, so the summary is kept and its end moves along from 1 to 2,
  // still the place of 'p2'.
  expect(oneOf(connection, 'SELECT covers_through_ordinal FROM ai_assistant_compaction_checkpoints')).toBe(2)
})

it('lets a run that is under way spend only what is left of its budget', () => {
  const connection = databaseAt(203)
  // Each event claims one unit of the budget, and the kind of claim stands only in its payload.
  insertRows(connection, {
    ai_assistant_sessions: [{ id: 's', scope_type: 'global', title: 'S' }],
    ai_assistant_runs: [
      { id: 'r', session_id: 's', turn_sequence: 1, status: 'running', provider_id: 'p', model_id: 'm' },
    ],
    ai_assistant_run_events: ['request', 'tool', 'tool', 'wrapup'].map((kind, index) => ({
      run_id: 'r',
      sequence: index + 1,
      event_type: 'run_budget_claim',
      payload_json: JSON.stringify({ kind }),
    })),
  })
  runMigrations(connection)
  const granted = 'SELECT granted_requests, granted_tools, granted_wrapup FROM ai_assistant_runs'
  // The claims are counted by kind: one request, two tools and one wrap-up. A run that started
  // again from zero could spend these a second time.
  expect(rowsOf(connection, granted)).toEqual([[1, 2, 1]])
})

it('keeps a conversation with the model that answered in it last', () => {
  const connection = databaseAt(204)
  const run = { session_id: 's', status: 'completed', provider_id: 'p' }
  // The later turn is inserted first, so taking the last row instead of the highest
  // `turn_sequence` would pick 'earlier'. The session 'new' has no run and must end without a
  // model.
  insertRows(connection, {
    ai_assistant_sessions: [
      { id: 's', scope_type: 'global', title: 'S' },
      { id: 'new', scope_type: 'global', title: 'New' },
    ],
    ai_assistant_runs: [
      { ...run, id: 'b', turn_sequence: 2, model_id: 'later' },
      { ...run, id: 'a', turn_sequence: 1, model_id: 'earlier' },
    ],
  })
  runMigrations(connection)
  const models = 'SELECT id, model_provider_id, model_id FROM ai_assistant_sessions ORDER BY id'
  expect(rowsOf(connection, models)).toEqual([
    ['new', null, null],
    ['s', 'p', 'later'],
  ])
})

it('lets conversations go on with the books and the helpers that earlier versions have left in them', () => {
  const connection = databaseAt(207)
  const task = {
    create_intent_id: 'open',
    request_hash: 'h',
    config_json: '{}',
    config_hash: 'h',
    status: 'interrupted',
    phase: 'analysis',
    queue_order: 0,
    agent_session_id: 's',
    source_revision_id: 'book',
  }
  const helper = {
    parent_session_id: 's',
    parent_run_id: 'r',
    parent_tool_call_id: '',
    instructions: 'Look.',
  }
  // The two tasks differ in that 'done' has a report; only 'open' may come out owning the book.
  insertRows(connection, {
    ai_assistant_sessions: [{ id: 's', scope_type: 'global', title: 'S' }],
    deconstruction_tasks: [
      { ...task, id: 'open' },
      { ...task, id: 'done', create_intent_id: 'done', report_revision_id: 'report' },
    ],
    ai_assistant_subagents: [{ ...helper, id: 'h', child_session_id: 'c', child_run_id: 'cr' }],
  })
  runMigrations(connection)
  const owners = 'SELECT task_id, session_id, source_key FROM research_run_owners'
  // The key is made of 'local:' and the source revision of the task, here 'book'.
  expect(rowsOf(connection, owners)).toEqual([['open', 's', 'local:book']])
  const activations = 'SELECT subagent_id, child_run_id, activation FROM ai_assistant_subagent_activations'
  // The child run that a helper already had becomes its first activation.
  expect(rowsOf(connection, activations)).toEqual([['h', 'cr', 1]])
})
