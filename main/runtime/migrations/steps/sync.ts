/*
 * Builds up the SQLite tables that sync works with: queues for outgoing operations, media uploads
 * and cloud deletions, an inbox for remote changes, and progress, retry and evidence rows that
 * mostly belong to one owner. Each constant pairs a version with its SQL, and one hands its work
 * to a JavaScript function instead. Later steps build on earlier ones: 122 rebuilds the table of
 * 106, and 213 replaces an index of 212. They therefore have to run in ascending version order, on
 * a database that already holds tables such as sync_operations, chapters and
 * chapter_yjs_sync_state.
 */
import { createHash } from 'node:crypto'
import type { Database } from 'better-sqlite3'
import type { Migration } from '../migration.ts'

/**
 * The storage key is the primary key, so a file is queued once, and a second insert for the same
 * key conflicts instead of adding a row. The index lets a reader take one status, oldest first,
 * without sorting.
 */
export const MEDIA_UPLOAD_QUEUE_MIGRATION: Migration = {
  version: 54,
  name: 'media_upload_queue',
  sql: `
    CREATE TABLE media_upload_queue (
      storage_key TEXT PRIMARY KEY,
      cache_path TEXT NOT NULL,
      ext TEXT NOT NULL,
      content_hash TEXT NOT NULL,
      size_bytes INTEGER NOT NULL,
      content_type TEXT NOT NULL,
      status TEXT NOT NULL DEFAULT 'pending' CHECK (status IN ('pending', 'failed', 'done')),
      attempts INTEGER NOT NULL DEFAULT 0,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
    CREATE INDEX idx_media_upload_queue_status ON media_upload_queue(status, created_at);
  `,
}

/**
 * The UNIQUE constraint stores a given version of an entity once, while versions 3 and 4 of the
 * same entity may wait side by side. AUTOINCREMENT does not reuse the ids of deleted rows, so
 * ordering by id within an apply_state stays the order of insertion.
 */
export const SYNC_REMOTE_INBOX_MIGRATION: Migration = {
  version: 76,
  name: 'sync_remote_inbox',
  sql: `
    CREATE TABLE IF NOT EXISTS sync_remote_inbox (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      entity_type TEXT NOT NULL,
      local_id TEXT NOT NULL,
      payload_json TEXT NOT NULL,
      version INTEGER NOT NULL,
      deleted INTEGER NOT NULL DEFAULT 0,
      updated_by_device_id TEXT,
      received_at INTEGER NOT NULL,
      apply_state TEXT NOT NULL DEFAULT 'pending' CHECK (apply_state IN ('pending', 'dead')),
      attempts INTEGER NOT NULL DEFAULT 0,
      last_error TEXT,
      UNIQUE (entity_type, local_id, version)
    );
    CREATE INDEX IF NOT EXISTS idx_sync_remote_inbox_state ON sync_remote_inbox(apply_state, id);
  `,
}

/**
 * Both columns are nullable without a default, so operations already queued get NULL and count as
 * alive. The partial indexes of version 124 split the table on exactly this test of dead_at.
 */
export const SYNC_OPERATION_DEAD_LETTER_MIGRATION: Migration = {
  version: 101,
  name: 'sync_operation_dead_letter',
  sql: `
    ALTER TABLE sync_operations ADD COLUMN dead_at INTEGER;
    ALTER TABLE sync_operations ADD COLUMN dead_reason TEXT;
  `,
}

/**
 * The DELETE has to come before the column goes, because afterwards accepted and waiting
 * operations could no longer be told apart. The index goes before the column, since SQLite refuses
 * to drop a column that an index still names.
 */
export const DROP_SYNC_OPERATION_SYNCED_AT_MIGRATION: Migration = {
  version: 105,
  name: 'drop_sync_operation_synced_at',
  // From here on an accepted operation is deleted instead of marked, so the marked ones go first.
  sql: `
    DELETE FROM sync_operations WHERE synced_at IS NOT NULL;
    DROP INDEX idx_sync_operations_unsynced;
    ALTER TABLE sync_operations DROP COLUMN synced_at;
  `,
}

/**
 * One row stands for a whole account here. Version 122 copies these values into one row per
 * channel.
 */
export const ACCOUNT_SYNC_STATE_MIGRATION: Migration = {
  version: 106,
  name: 'account_sync_state',
  sql: `
    CREATE TABLE account_sync_state (
      owner_user_id TEXT PRIMARY KEY,
      sync_generation INTEGER NOT NULL DEFAULT 0,
      acknowledged_gc_epoch INTEGER NOT NULL DEFAULT 0,
      updated_at INTEGER NOT NULL
    );
  `,
}

/**
 * SQLite refuses to add a NOT NULL column to a filled table without a default, so chapters that
 * already have a state start all five values at 0.
 */
export const CHAPTER_CLOUD_CONVERGENCE_COLUMNS_MIGRATION: Migration = {
  version: 107,
  name: 'chapter_cloud_convergence_columns',
  sql: `
    ALTER TABLE chapter_yjs_sync_state ADD COLUMN synced_bytes_since_snapshot INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE chapter_yjs_sync_state ADD COLUMN synced_count_since_snapshot INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE chapter_yjs_sync_state ADD COLUMN last_snapshot_bytes INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE chapter_yjs_sync_state ADD COLUMN cloud_covered_local_seq INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE chapter_yjs_sync_state ADD COLUMN discarded_unpushed_through_seq INTEGER NOT NULL DEFAULT 0;
  `,
}

/**
 * The unique index covers unfinished rows only. While ('u1', 'chapter', 'c1') is queued, a second
 * insert with these values fails; once the first is 'complete' it leaves the index and the same
 * deletion can be queued again. A new row has next_attempt_at 0 and so sorts ahead of those with a
 * later retry time. A query must imply the condition cloud_stage <> 'complete' for SQLite to use
 * the due index.
 */
export const CLOUD_DELETION_OUTBOX_MIGRATION: Migration = {
  version: 108,
  name: 'cloud_deletion_outbox',
  sql: `
    CREATE TABLE cloud_deletion_outbox (
      id TEXT PRIMARY KEY,
      owner_user_id TEXT NOT NULL,
      kind TEXT NOT NULL CHECK (kind IN ('chapter', 'project', 'media_object')),
      dedupe_key TEXT NOT NULL,
      payload_json TEXT NOT NULL DEFAULT '{}',
      cloud_stage TEXT NOT NULL DEFAULT 'queued'
        CHECK (cloud_stage IN ('queued', 'rehome', 'metadata', 'resources', 'media_gc_pending', 'complete')),
      attempts INTEGER NOT NULL DEFAULT 0,
      next_attempt_at INTEGER NOT NULL DEFAULT 0,
      last_error_code TEXT,
      created_at INTEGER NOT NULL,
      completed_at INTEGER
    );
    CREATE UNIQUE INDEX ux_cloud_deletion_outbox_unfinished
      ON cloud_deletion_outbox(owner_user_id, kind, dedupe_key) WHERE cloud_stage <> 'complete';
    CREATE INDEX idx_cloud_deletion_outbox_due
      ON cloud_deletion_outbox(owner_user_id, next_attempt_at, created_at, id) WHERE cloud_stage <> 'complete';
  `,
}

/**
 * Nullable, so a chapter without a recorded hash holds NULL.
 */
export const SNAPSHOT_CAPTURE_HASH_MIGRATION: Migration = {
  version: 121,
  name: 'snapshot_capture_hash',
  sql: `ALTER TABLE chapter_yjs_sync_state ADD COLUMN last_captured_snapshot_hash TEXT`,
}

/**
 * SQLite cannot change a primary key in place, so the table is rebuilt, and the copy must be
 * finished before the old table is dropped. The join with json_each doubles each row: an owner at
 * generation 4 and epoch 2 gets ('metadata', 4, 2) and ('yjs', 4, 2).
 */
export const CHANNEL_SYNC_FENCES_MIGRATION: Migration = {
  version: 122,
  name: 'channel_sync_fences',
  // Both channels start from what the account had reached.
  sql: `
    CREATE TABLE account_sync_state_new (
      owner_user_id TEXT NOT NULL,
      channel TEXT NOT NULL CHECK (channel IN ('metadata', 'yjs')),
      sync_generation INTEGER NOT NULL DEFAULT 0,
      acknowledged_gc_epoch INTEGER NOT NULL DEFAULT 0,
      updated_at INTEGER NOT NULL,
      PRIMARY KEY (owner_user_id, channel)
    );
    INSERT INTO account_sync_state_new (
      owner_user_id, channel, sync_generation, acknowledged_gc_epoch, updated_at
    )
    SELECT owner_user_id, channel.value, sync_generation, acknowledged_gc_epoch, updated_at
    FROM account_sync_state, json_each('["metadata", "yjs"]') channel;
    DROP TABLE account_sync_state;
    ALTER TABLE account_sync_state_new RENAME TO account_sync_state;
  `,
}

/**
 * One row holds the latest outcome for an owner, channel and scope, not a log of attempts. An
 * insert must give last_attempt_at, while success, failure and retry time may stay NULL. Unlike
 * account_sync_state, this table also accepts 'media' as a channel.
 */
export const SYNC_RUN_STATE_MIGRATION: Migration = {
  version: 123,
  name: 'sync_run_state',
  sql: `
    CREATE TABLE sync_run_state (
      owner_user_id TEXT NOT NULL,
      channel TEXT NOT NULL CHECK (channel IN ('metadata', 'yjs', 'media')),
      scope_id TEXT NOT NULL,
      attempt_count INTEGER NOT NULL DEFAULT 0,
      last_attempt_at INTEGER NOT NULL,
      last_success_at INTEGER,
      failure_code TEXT,
      retry_at INTEGER,
      unresolved_count INTEGER NOT NULL DEFAULT 0,
      PRIMARY KEY (owner_user_id, channel, scope_id)
    );
  `,
}

/**
 * The expression operation_type <> 'delete' is 0 for a delete and 1 for anything else, so deletes
 * come first, even before other operations with an earlier next_attempt_at. A query has to order
 * by this same expression to read straight from the index. An operation that gets a dead_at moves
 * from the first index to the second.
 */
export const METADATA_OPERATION_RETRIES_MIGRATION: Migration = {
  version: 124,
  name: 'metadata_operation_retries',
  sql: `
    ALTER TABLE sync_operations ADD COLUMN attempt_count INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE sync_operations ADD COLUMN next_attempt_at INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE sync_operations ADD COLUMN failure_code TEXT;
    -- The order in which operations are sent. Without it every push would sort the whole outbox.
    CREATE INDEX idx_sync_operations_due
      ON sync_operations(operation_type <> 'delete', next_attempt_at, created_at, id) WHERE dead_at IS NULL;
    CREATE INDEX idx_sync_operations_dead ON sync_operations(dead_at) WHERE dead_at IS NOT NULL;
  `,
}

// When a novel goes for good, SQLite looks for what refers to each of its chapters, assets and claims. Without an
// index that begins with the reference it reads the whole table each time, also the rows of all other novels.
const REFERENCES_INTO_A_NOVEL = [
  ['asset_mentions', 'chapter_id'],
  ['consistency_review_jobs', 'chapter_id'],
  ['plotline_effects', 'source_chapter_id'],
  ['plotline_effects', 'plotline_id'],
  ['plotline_promises', 'plotline_id'],
  ['plotlines', 'last_advanced_chapter_id'],
  ['plotlines', 'start_chapter_id'],
  ['plotlines', 'expected_resolution_chapter_id'],
  ['asset_event_details', 'location_asset_id'],
  ['asset_relation_changes', 'source_asset_id'],
  ['asset_relation_changes', 'target_asset_id'],
  ['asset_relation_current', 'source_asset_id'],
  ['asset_relation_current', 'target_asset_id'],
  ['asset_state_deltas', 'asset_id'],
  ['asset_state_current', 'asset_id'],
  ['claim_stance_changes', 'character_asset_id'],
  ['claim_stance_changes', 'claim_id'],
  ['event_awareness_changes', 'character_asset_id'],
  ['event_awareness_changes', 'event_asset_id'],
  ['event_order_constraints', 'before_event_asset_id'],
  ['event_order_constraints', 'after_event_asset_id'],
]

/**
 * The pairs above become statements such as CREATE INDEX idx_asset_mentions_chapter_id ON
 * asset_mentions(chapter_id). The string is built when the module loads, so the list must be
 * declared before this constant. Index names come from table and column, so a repeated pair would
 * fail on a duplicate name.
 */
export const DURABLE_CONTENT_DELETION_MIGRATION: Migration = {
  version: 126,
  name: 'durable_content_deletion',
  sql: `
    ${REFERENCES_INTO_A_NOVEL.map(
      ([table, column]) => `CREATE INDEX idx_${table}_${column} ON ${table}(${column});`,
    ).join('\n')}
    ALTER TABLE projects ADD COLUMN permanently_deleted INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE projects ADD COLUMN last_restored_version INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE sync_remote_inbox ADD COLUMN permanently_deleted INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE cloud_deletion_outbox ADD COLUMN metadata_generation INTEGER;
    ALTER TABLE cloud_deletion_outbox ADD COLUMN expected_version INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE cloud_deletion_outbox ADD COLUMN existing_tombstone_only INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE cloud_deletion_outbox ADD COLUMN display_title TEXT NOT NULL DEFAULT '';
    ALTER TABLE cloud_deletion_outbox ADD COLUMN cloud_command_id TEXT;
    ALTER TABLE cloud_deletion_outbox ADD COLUMN freed_metadata_bytes INTEGER NOT NULL DEFAULT 0;
  `,
}

/**
 * Attempted and confirmed values sit in separate nullable columns, so an attempt can be on record
 * without a confirmation. A run is one row per owner, with table_index and after_key to hold its
 * place. The rows table is a plain set of entities. A recovery entry is unique by its snapshot
 * hash: the same content is kept once per source, changed content gets another entry.
 */
export const METADATA_RECONCILIATION_MIGRATION: Migration = {
  version: 128,
  name: 'metadata_reconciliation',
  sql: `
    -- What this device tried to send and what the backend confirmed, entity by entity.
    CREATE TABLE sync_entity_evidence (
      owner_user_id TEXT NOT NULL DEFAULT '',
      entity_type TEXT NOT NULL,
      local_id TEXT NOT NULL,
      origin TEXT NOT NULL DEFAULT 'legacy-unknown' CHECK (origin IN ('never-sent', 'legacy-unknown')),
      attempted_version INTEGER,
      attempted_hash TEXT,
      attempted_generation INTEGER,
      confirmed_version INTEGER,
      confirmed_hash TEXT,
      confirmed_deleted INTEGER,
      confirmed_generation INTEGER,
      PRIMARY KEY (owner_user_id, entity_type, local_id)
    );
    -- A reconciliation reads the whole history of an account and may be interrupted anywhere.
    CREATE TABLE metadata_reconciliation_runs (
      owner_user_id TEXT PRIMARY KEY,
      phase TEXT NOT NULL,
      proof_json TEXT,
      request_id TEXT,
      received_cursor TEXT NOT NULL DEFAULT '',
      table_index INTEGER NOT NULL DEFAULT 0,
      after_key TEXT NOT NULL DEFAULT '',
      updated_at INTEGER NOT NULL DEFAULT 0
    );
    CREATE TABLE metadata_reconciliation_rows (
      owner_user_id TEXT NOT NULL,
      entity_type TEXT NOT NULL,
      local_id TEXT NOT NULL,
      PRIMARY KEY (owner_user_id, entity_type, local_id)
    );
    CREATE TABLE sync_recovery_entries (
      id TEXT PRIMARY KEY,
      owner_user_id TEXT NOT NULL,
      entity_type TEXT NOT NULL,
      source_id TEXT NOT NULL,
      reason TEXT NOT NULL,
      payload_json TEXT NOT NULL,
      snapshot_hash TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      UNIQUE (owner_user_id, entity_type, source_id, snapshot_hash)
    );
    CREATE INDEX idx_sync_recovery_entries_owner ON sync_recovery_entries(owner_user_id, created_at DESC, id);
  `,
}

/**
 * The default of 1 for handshake_required reaches existing rows as well as new ones that don't set
 * it. A scan keeps its place per owner and channel in table_index and after_key, and a media issue
 * exists once per owner and storage key.
 */
export const REPLICA_DATASET_IDENTITY_MIGRATION: Migration = {
  version: 129,
  name: 'replica_dataset_identity',
  sql: `
    -- A state from before datasets had an identity still owes its first handshake.
    ALTER TABLE account_sync_state ADD COLUMN dataset_incarnation TEXT NOT NULL DEFAULT '';
    ALTER TABLE account_sync_state ADD COLUMN handshake_required INTEGER NOT NULL DEFAULT 1;
    ALTER TABLE cloud_deletion_outbox ADD COLUMN dataset_incarnation TEXT NOT NULL DEFAULT '';
    CREATE TABLE sync_replica_scan_state (
      owner_user_id TEXT NOT NULL,
      channel TEXT NOT NULL,
      table_index INTEGER NOT NULL DEFAULT 0,
      after_key TEXT NOT NULL DEFAULT '',
      last_completed_at INTEGER NOT NULL DEFAULT 0,
      checked_count INTEGER NOT NULL DEFAULT 0,
      repair_count INTEGER NOT NULL DEFAULT 0,
      PRIMARY KEY (owner_user_id, channel)
    );
    CREATE TABLE media_replica_issues (
      owner_user_id TEXT NOT NULL,
      storage_key TEXT NOT NULL,
      source_pointer TEXT NOT NULL,
      replacement_key TEXT,
      state TEXT NOT NULL,
      PRIMARY KEY (owner_user_id, storage_key)
    );
  `,
}

/**
 * With the new index, a pending row with id 9 and no attempts comes before id 5 with two attempts;
 * the index on apply_state and id alone would give 5 first. Initial and manual backfills have
 * separate rows, so one does not move the place of the other.
 */
export const SYNC_WORK_PROGRESS_MIGRATION: Migration = {
  version: 131,
  name: 'sync_work_progress',
  sql: `
    ALTER TABLE chapter_yjs_sync_state ADD COLUMN pull_pending INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE chapter_yjs_sync_state ADD COLUMN snapshot_pending INTEGER NOT NULL DEFAULT 0;
    -- Rows that failed wait behind the fresh ones.
    CREATE INDEX idx_sync_remote_inbox_next ON sync_remote_inbox(apply_state, attempts, id);
    CREATE TABLE sync_work_cursors (
      owner_user_id TEXT NOT NULL,
      kind TEXT NOT NULL,
      after_key TEXT NOT NULL DEFAULT '',
      PRIMARY KEY (owner_user_id, kind)
    );
    CREATE TABLE sync_pull_progress (
      cursor_scope TEXT PRIMARY KEY,
      needs_more INTEGER NOT NULL DEFAULT 0
    );
    CREATE TABLE sync_backfill_state (
      owner_user_id TEXT NOT NULL,
      run_kind TEXT NOT NULL CHECK (run_kind IN ('initial', 'manual')),
      table_index INTEGER NOT NULL DEFAULT 0,
      after_key TEXT NOT NULL DEFAULT '',
      recorded_count INTEGER NOT NULL DEFAULT 0,
      scanned_count INTEGER NOT NULL DEFAULT 0,
      complete INTEGER NOT NULL DEFAULT 0,
      PRIMARY KEY (owner_user_id, run_kind)
    );
  `,
}

/**
 * Usage is one JSON value per owner, so a newer reading has to replace the older one.
 */
export const SYNC_HEALTH_MIGRATION: Migration = {
  version: 132,
  name: 'sync_health',
  sql: `
    ALTER TABLE media_upload_queue ADD COLUMN failure_code TEXT;
    CREATE TABLE sync_cloud_resource_usage (
      owner_user_id TEXT PRIMARY KEY,
      usage_json TEXT NOT NULL,
      updated_at INTEGER NOT NULL
    );
  `,
}

/**
 * SQLite has no SHA-256 function among its core functions, so the digests are computed in
 * JavaScript. Operations whose content_hash is NULL stay as they are.
 */
export const TIMELESS_CONTENT_HASHES_MIGRATION: Migration = {
  version: 191,
  name: 'timeless_content_hashes',
  sql: '',
  run: hashQueuedOperationsAgain,
}

/** Payloads hold their columns in the order of the hash. */
function hashQueuedOperationsAgain(connection: Database): void {
  // Iterating reads one payload at a time instead of loading the whole queue into memory.
  const queued = connection
    .prepare<[], { id: string; entity_table: string; payload_json: string }>(
      'SELECT id, entity_table, payload_json FROM sync_operations WHERE content_hash IS NOT NULL',
    )
    .iterate()
  // The new hashes wait here because better-sqlite3 refuses to write on a connection while one of
  // its iterators is open.
  const hashes: [hash: string, id: string][] = []
  for (const { id, entity_table: table, payload_json: payload } of queued) {
    // Object.entries keeps the key order of the stored JSON for column names, and the digest
    // depends on that order. A payload that does not parse throws here, before any row has been
    // updated.
    const pairs = Object.entries(JSON.parse(payload) as Record<string, unknown>)
    // The place just after order_index: for id, order_index, title the index is 1 and the place 2.
    // Without order_index, -1 + 1 gives 0, the front.
    const place = pairs.findIndex(([column]) => column === 'order_index') + 1
    // A chapter outside any volume travels without its plan, which still counts as empty.
    if (table === 'chapters' && pairs[place]?.[0] !== 'volume_id') {
      // The nulls go in at the place found above, in this fixed order, so id, order_index, title
      // becomes id, order_index, volume_id, outline_summary, estimated_word_count, title.
      const plan = ['volume_id', 'outline_summary', 'estimated_word_count']
      pairs.splice(place, 0, ...plan.map((column): [string, unknown] => [column, null]))
    }
    // Filtering comes after the insertion because the place was counted with these columns still
    // in the list.
    const counted = pairs.filter(([column]) => !NOT_HASHED.includes(column))
    // What gets hashed is an array of pairs such as [["title","A"],["volume_id",null]], so a
    // different order, or a null instead of an absent column, changes the digest.
    hashes.push([createHash('sha256').update(JSON.stringify(counted)).digest('hex'), id])
  }
  const update = connection.prepare('UPDATE sync_operations SET content_hash = ? WHERE id = ?')
  // Each tuple is spread into the two placeholders, so hash must stay before id; swapped, the
  // UPDATE would look for a row whose id is the hash.
  for (const hash of hashes) update.run(...hash)
}

/**
 * Payloads that differ only in these columns, say in updated_at, get the same digest. The function
 * above can use this constant although it stands below, because it reads it only when the
 * migration runs.
 */
const NOT_HASHED = ['version', 'content_hash', 'updated_by_device_id', 'created_at', 'updated_at']

/** Until now nobody was asked, and nothing ever travelled. */
export const SYNC_IS_CHOSEN_MIGRATION: Migration = {
  version: 198,
  name: 'sync_is_chosen',
  sql: `
    UPDATE user_settings SET value_json = json_remove(value_json, '$.cloudSyncEnabled')
    WHERE key = 'app.preferences' AND json_valid(value_json);
    -- No other computer has plans of chapters from before they travelled.
    DELETE FROM user_settings WHERE key = 'sync.chapter-plan-backfill.v1';
    ALTER TABLE sync_remote_inbox ADD COLUMN content_hash TEXT;
  `,
}

/**
 * Deleting a chapter takes its cloud text and its unsettled updates along, as long as foreign keys
 * are enforced. The position grows with each insert, so the index returns a chapter's updates in
 * the order they were stored, and the unique id keeps the same update from being stored twice.
 */
export const UNSETTLED_TEXTS_MIGRATION: Migration = {
  version: 199,
  name: 'unsettled_texts',
  sql: `
    -- A chapter as the cloud had it, beside the chapter's own text for as long as anything written here has not come back.
    CREATE TABLE chapter_cloud_texts (
      chapter_id TEXT PRIMARY KEY REFERENCES chapters(id) ON DELETE CASCADE,
      yjs_state BLOB NOT NULL
    );
    CREATE TABLE chapter_unsettled_updates (
      position INTEGER PRIMARY KEY AUTOINCREMENT,
      id TEXT NOT NULL UNIQUE,
      chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
      update_blob BLOB NOT NULL,
      created_at INTEGER NOT NULL
    );
    CREATE INDEX idx_chapter_unsettled_updates ON chapter_unsettled_updates(chapter_id, position);
    ALTER TABLE chapter_yjs_sync_state ADD COLUMN last_remote_edit_at INTEGER;
  `,
}

/**
 * Existing evidence gets NULL, which means that no digest is recorded, not that the words are
 * empty.
 */
export const CONFIRMED_WORDS_MIGRATION: Migration = {
  version: 201,
  name: 'confirmed_words',
  // A digest of the author's words in the version that the cloud was last known to have.
  sql: 'ALTER TABLE sync_entity_evidence ADD COLUMN confirmed_words TEXT',
}

/** What sync and its health ask again and again, while somebody types. */
export const SYNC_LOOKUPS_MIGRATION: Migration = {
  version: 212,
  name: 'sync_lookups',
  sql: `
    -- In a chapter's row its whole text stands before the column that says whether it is deleted: whoever goes through all
    -- chapters would read the whole novel.
    CREATE INDEX idx_chapters_live ON chapters(id, project_id, deleted_at) WHERE deleted_at IS NULL;
    -- There is a run for each chapter, and hardly any has failed.
    CREATE INDEX idx_sync_run_state_failed ON sync_run_state(owner_user_id) WHERE failure_code IS NOT NULL;
  `,
}

/** Only sync asks for chapters in this way: the condition keeps SQLite from taking this index for anything else. */
export const SYNC_CHAPTERS_ONLY_MIGRATION: Migration = {
  version: 213,
  name: 'sync_chapters_only',
  sql: `DROP INDEX idx_chapters_live;
    CREATE INDEX idx_chapters_live ON chapters(id, project_id, deleted_at) WHERE deleted_at IS NULL AND id > '';`,
}

/** From now on it is noted which columns rows were taken in with. So far those were all that travelled. */
export const SYNCED_COLUMNS_MIGRATION: Migration = {
  version: 214,
  name: 'synced_columns',
  sql: `
    INSERT INTO user_settings (key, value_json, updated_at)
    SELECT 'sync.columns', json_group_object(name, json(columns)), 0 FROM (
      SELECT tables.name, json_group_array(columns.name) AS columns
      FROM sqlite_master AS tables, pragma_table_info(tables.name) AS columns
      WHERE tables.type = 'table'
        AND EXISTS (SELECT 1 FROM pragma_table_info(tables.name) WHERE name = 'updated_by_device_id')
        AND columns.name <> 'last_synced_at' AND tables.name || '.' || columns.name NOT IN (
          'projects.permanently_deleted', 'projects.last_restored_version', 'chapters.content', 'chapters.plain_text',
          'chapters.word_count', 'chapters.body_revision', 'chapters.yjs_state', 'chapters.yjs_purged_at',
          'chapters.text_hash', 'project_skill_bindings.resolved_skill_id', 'plotlines.status',
          'plotlines.current_state', 'plotlines.last_advanced_chapter_id', 'plotlines.last_advanced_order',
          'plotlines.start_chapter_id', 'plotlines.expected_resolution_chapter_id', 'plotlines.managed_kind'
        )
      GROUP BY tables.name
    );
  `,
}

/** Earlier versions kept what a server said where it said nothing, and never read on. */
export const NO_EMPTY_CURSORS_MIGRATION: Migration = {
  version: 215,
  name: 'no_empty_cursors',
  sql: "UPDATE chapter_yjs_sync_state SET server_cursor = '0' WHERE server_cursor = ''",
}
