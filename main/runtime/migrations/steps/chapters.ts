/*
 * Alters the chapter tables and some of their neighbours, one numbered step at a time, from
 * version 29 on. Importing it executes no SQL: every exported constant is a record of version,
 * name and script, and versions 178 and 193 add a run function for work that needs JavaScript.
 * Each script counts on the schema that lower versions left behind; version 193, for example,
 * drops the listing index that version 83 created. The steps therefore have to be applied by
 * ascending version and not by their place here, where 200 stands before 197. Gaps between the
 * numbers are normal.
 */
import { createHash } from 'node:crypto'
import type { Database } from 'better-sqlite3'
import { localWordCount } from '../../../../shared/text/index.ts'
import type { Migration } from '../migration.ts'

/**
 * Rows that exist already get NULL, so a reader has to cope with a project that has no workspace
 * stored. The table is keyed by project_id, which makes this one value per project.
 */
export const AI_ASSISTANT_WORKSPACE_MIGRATION: Migration = {
  version: 29,
  name: 'ai_assistant_workspace',
  sql: `ALTER TABLE project_open_state ADD COLUMN ai_assistant_workspace_json TEXT`,
}

/**
 * Numbers the live chapters of each project from 1 without gaps. Chapters at 0, 0 and 5 become 1,
 * 2 and 3; the two equal ones are settled by created_at and then id, so the result does not depend
 * on the order in which rows are read. The last condition skips rows that already have the right
 * number. Deleted chapters keep their old index and may share a number with a live one. Neither
 * version nor updated_at changes and no operation is queued, so this stays a local correction.
 */
export const RENUMBER_CHAPTER_ORDER_INDEX_MIGRATION: Migration = {
  version: 35,
  name: 'renumber_chapter_order_index',
  sql: `
    UPDATE chapters SET order_index = live.position
    FROM (
      SELECT id, row_number() OVER (PARTITION BY project_id ORDER BY order_index, created_at, id) AS position
      FROM chapters WHERE deleted_at IS NULL
    ) live
    WHERE live.id = chapters.id AND chapters.order_index <> live.position;
  `,
}

/**
 * Dropping yjs_state and adding it again clears the blob of every chapter, so content must still
 * be there to seed from. In the journal, local_seq counts separately for each chapter, starting
 * from the next_local_seq default of 1, and the unique index rejects a number used twice. Entries
 * with a NULL synced_at are the ones the partial index keeps at hand. No sync state rows are
 * inserted here: a chapter has none until one is written. Later scripts use the new continuity
 * names, so the renames have to come before them.
 */
export const CHAPTER_YJS_JOURNAL_MIGRATION: Migration = {
  version: 37,
  name: 'chapter_yjs_journal',
  sql: `
    ALTER TABLE chapters RENAME COLUMN is_synced TO continuity_synced;
    ALTER TABLE chapters RENAME COLUMN synced_content_hash TO continuity_content_hash;
    ALTER TABLE chapters ADD COLUMN body_revision INTEGER NOT NULL DEFAULT 1;
    -- Earlier states were written in another layout; each chapter is seeded again from its content.
    ALTER TABLE chapters DROP COLUMN yjs_state;
    ALTER TABLE chapters ADD COLUMN yjs_state BLOB;

    CREATE TABLE chapter_yjs_journal (
      id TEXT PRIMARY KEY,
      chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
      local_seq INTEGER NOT NULL,
      update_blob BLOB NOT NULL,
      update_hash TEXT NOT NULL,
      origin TEXT NOT NULL,
      synced_at INTEGER,
      created_at INTEGER NOT NULL
    );
    CREATE UNIQUE INDEX idx_chapter_yjs_journal_seq ON chapter_yjs_journal(chapter_id, local_seq);
    CREATE INDEX idx_chapter_yjs_journal_push ON chapter_yjs_journal(chapter_id) WHERE synced_at IS NULL;

    CREATE TABLE chapter_yjs_sync_state (
      chapter_id TEXT PRIMARY KEY REFERENCES chapters(id) ON DELETE CASCADE,
      server_cursor TEXT NOT NULL DEFAULT '0',
      checkpoint_seq INTEGER NOT NULL DEFAULT 0,
      next_local_seq INTEGER NOT NULL DEFAULT 1,
      updated_at INTEGER NOT NULL
    );
  `,
}

/**
 * SQLite adds a NOT NULL column only with a non-null default, hence 'unset' for every existing
 * chapter. The pov_asset_id has no foreign key, so it can name an asset that is no longer there.
 * Each word is the primary key of its list and is compared exactly, including upper and lower
 * case. In the overrides table a row is disabled by default; inserting the word with a time is
 * enough to switch it off.
 */
export const POV_AND_WORD_LISTS_MIGRATION: Migration = {
  version: 40,
  name: 'pov_and_word_lists',
  sql: `
    ALTER TABLE chapters ADD COLUMN pov_type TEXT NOT NULL DEFAULT 'unset';
    ALTER TABLE chapters ADD COLUMN pov_asset_id TEXT;

    CREATE TABLE IF NOT EXISTS negative_word_user_entries (
      word TEXT PRIMARY KEY,
      created_at INTEGER NOT NULL
    );
    CREATE TABLE IF NOT EXISTS negative_word_seed_overrides (
      word TEXT PRIMARY KEY,
      disabled INTEGER NOT NULL DEFAULT 1,
      updated_at INTEGER NOT NULL
    );
  `,
}

/**
 * Both times are NULL for rows that exist already. A comparison with NULL is never true in SQL, so
 * a query that asks whether the last edit is newer than the last push has to treat NULL
 * separately.
 */
export const CHAPTER_YJS_SYNC_TIMES_MIGRATION: Migration = {
  version: 42,
  name: 'chapter_yjs_sync_times',
  sql: `
    ALTER TABLE chapter_yjs_sync_state ADD COLUMN last_local_edit_at INTEGER;
    ALTER TABLE chapter_yjs_sync_state ADD COLUMN last_pushed_at INTEGER;
  `,
}

/**
 * The new column is NULL everywhere, so chapters deleted before this step enter the purge index at
 * once, along with later ones. Filling yjs_purged_at takes a chapter out of it again. SQLite uses
 * a partial index only when the query's own WHERE implies its condition, so a lookup has to state
 * both tests.
 */
export const CHAPTER_YJS_PURGED_AT_MIGRATION: Migration = {
  version: 44,
  name: 'chapter_yjs_purged_at',
  sql: `
    ALTER TABLE chapters ADD COLUMN yjs_purged_at INTEGER;
    CREATE INDEX IF NOT EXISTS idx_chapters_pending_yjs_purge ON chapters(id)
      WHERE deleted_at IS NOT NULL AND yjs_purged_at IS NULL;
    CREATE INDEX IF NOT EXISTS idx_projects_deleted ON projects(deleted_at) WHERE deleted_at IS NOT NULL;
  `,
}

/**
 * The index has to go first, because SQLite refuses to drop a column that an index still uses.
 * Only chapters and their revisions lose the column; outline_nodes keeps its status, which version
 * 83 still fills.
 */
export const DROP_CHAPTER_STATUS_MIGRATION: Migration = {
  version: 46,
  name: 'drop_chapter_status',
  sql: `
    DROP INDEX IF EXISTS idx_chapters_project_status;
    ALTER TABLE chapters DROP COLUMN status;
    ALTER TABLE chapter_revisions DROP COLUMN status;
  `,
}

/**
 * NULL for all existing chapters, including those that have a summary. Version 116 removes this
 * column together with the summary.
 */
export const CHAPTER_SUMMARY_SOURCE_MIGRATION: Migration = {
  version: 57,
  name: 'chapter_summary_source',
  sql: `ALTER TABLE chapters ADD COLUMN summary_source TEXT`,
}

/**
 * Stands beside continuity_synced and continuity_content_hash from version 37. A chapter already
 * marked as synced gets NULL here too, so a missing time does not mean that it was never synced.
 */
export const STORY_LEDGER_CHAPTER_SYNC_MIGRATION: Migration = {
  version: 75,
  name: 'story_ledger_chapter_sync',
  sql: `ALTER TABLE chapters ADD COLUMN continuity_synced_at INTEGER`,
}

/** The clock of a script: epoch milliseconds, in whole seconds. */
const NOW = `(CAST(strftime('%s', 'now') AS INTEGER) * 1000)`

/** A random version-4 UUID. */
const NEW_UUID = `(
  lower(hex(randomblob(4))) || '-' || lower(hex(randomblob(2))) || '-4' || substr(lower(hex(randomblob(2))), 2)
  || '-' || substr('89ab', 1 + (random() & 3), 1) || substr(lower(hex(randomblob(2))), 2)
  || '-' || lower(hex(randomblob(6)))
)`

// The plan of a chapter moves from its outline node onto the chapter itself, and every chapter gets a volume.
// Both tables are synced, so other devices learn of it through operations in the outbox.
export const CHAPTERS_OWN_VOLUME_MIGRATION: Migration = {
  version: 83,
  name: 'chapters_own_volume',
  sql: `
    ALTER TABLE chapters ADD COLUMN volume_id TEXT NOT NULL DEFAULT '';
    ALTER TABLE chapters ADD COLUMN outline_summary TEXT;
    ALTER TABLE chapters ADD COLUMN estimated_word_count INTEGER NOT NULL DEFAULT 0;

    UPDATE chapters SET
      volume_id = coalesce((
        SELECT node.parent_id FROM outline_nodes node
        WHERE node.chapter_id = chapters.id AND node.node_type = 'chapter_node'
          AND node.deleted_at IS NULL AND node.parent_id IS NOT NULL
        LIMIT 1
      ), ''),
      outline_summary = (
        SELECT node.summary FROM outline_nodes node
        WHERE node.chapter_id = chapters.id AND node.node_type = 'chapter_node' AND node.deleted_at IS NULL
        LIMIT 1
      ),
      estimated_word_count = coalesce((
        SELECT node.estimated_word_count FROM outline_nodes node
        WHERE node.chapter_id = chapters.id AND node.node_type = 'chapter_node' AND node.deleted_at IS NULL
        LIMIT 1
      ), 0)
    WHERE deleted_at IS NULL;

    INSERT INTO outline_nodes (
      id, project_id, parent_id, chapter_id, node_type, title, summary, order_index, estimated_word_count,
      status, created_at, updated_at, version
    )
    SELECT
      ${NEW_UUID}, orphaned.project_id, NULL, NULL, 'volume', '第一卷', NULL,
      coalesce((
        SELECT max(root.order_index) + 1 FROM outline_nodes root
        WHERE root.project_id = orphaned.project_id AND root.parent_id IS NULL AND root.deleted_at IS NULL
      ), 0),
      0, 'draft', ${NOW}, ${NOW}, 1
    FROM (SELECT DISTINCT project_id FROM chapters WHERE deleted_at IS NULL AND volume_id = '') orphaned;

    UPDATE chapters SET volume_id = coalesce((
      SELECT volume.id FROM outline_nodes volume
      WHERE volume.project_id = chapters.project_id AND volume.node_type = 'volume' AND volume.deleted_at IS NULL
      ORDER BY volume.order_index DESC
      LIMIT 1
    ), '')
    WHERE deleted_at IS NULL AND volume_id = '';

    INSERT INTO sync_operations (
      id, device_id, entity_table, entity_id, operation_type, base_version, next_version, payload_json,
      content_hash, created_at
    )
    SELECT
      lower(hex(randomblob(16))), (SELECT id FROM devices LIMIT 1), 'outline_nodes', volume.id, 'create', NULL, 1,
      '{}', NULL, ${NOW}
    FROM outline_nodes volume
    WHERE volume.node_type = 'volume' AND volume.title = '第一卷' AND volume.deleted_at IS NULL
      AND EXISTS (SELECT 1 FROM devices)
      AND NOT EXISTS (
        SELECT 1 FROM sync_operations queued
        WHERE queued.entity_table = 'outline_nodes' AND queued.entity_id = volume.id
      );

    INSERT INTO sync_operations (
      id, device_id, entity_table, entity_id, operation_type, base_version, next_version, payload_json,
      content_hash, created_at
    )
    SELECT
      lower(hex(randomblob(16))), (SELECT id FROM devices LIMIT 1), 'outline_nodes', node.id, 'delete',
      node.version, node.version + 1, '{}', NULL, ${NOW}
    FROM outline_nodes node
    WHERE node.node_type = 'chapter_node' AND node.deleted_at IS NULL AND EXISTS (SELECT 1 FROM devices);

    UPDATE outline_nodes SET deleted_at = ${NOW}, version = version + 1, updated_at = ${NOW}
    WHERE node_type = 'chapter_node' AND deleted_at IS NULL;

    CREATE INDEX IF NOT EXISTS idx_chapters_volume ON chapters(volume_id);

    -- Holds all that a list of chapters shows: without it every list would read the texts as well, because
    -- they stand before most columns.
    DROP INDEX IF EXISTS idx_chapters_project_order;
    CREATE INDEX idx_chapters_listing ON chapters(
      project_id, order_index, created_at, deleted_at, id, title, word_count, volume_id, outline_summary,
      estimated_word_count, continuity_synced, continuity_content_hash, updated_at, pov_type, pov_asset_id
    );
  `,
}

/**
 * Days already recorded start with a net count of 0; nothing is derived from current_word_count.
 * The older index begins with project_id and cannot seek by date alone, hence the second one.
 * Version 197 rebuilds this table by naming its columns, so it needs net_word_count to exist by
 * then.
 */
export const DAILY_WORD_NET_COUNT_MIGRATION: Migration = {
  version: 91,
  name: 'daily_word_net_count',
  sql: `
    ALTER TABLE daily_word_goals ADD COLUMN net_word_count INTEGER NOT NULL DEFAULT 0;
    -- Statistics read date ranges across all novels.
    CREATE INDEX idx_daily_word_goals_date ON daily_word_goals(goal_date);
  `,
}

/**
 * All three stay NULL until something is written. The note is not part of the listing index, so a
 * list of chapters that also wants it has to read the rows themselves.
 */
export const AUTHOR_NOTE_AND_PLATFORM_MIGRATION: Migration = {
  version: 92,
  name: 'author_note_and_platform',
  sql: `
    ALTER TABLE chapters ADD COLUMN author_note TEXT;
    ALTER TABLE projects ADD COLUMN submission_platform TEXT;
    ALTER TABLE projects ADD COLUMN banned_lexicon_config TEXT;
  `,
}

/**
 * Has to follow version 57, which adds summary_source. The outline_summary from version 83 is a
 * separate column and stays. A script with a higher version can no longer name chapters.summary.
 */
export const DROP_CHAPTER_PROSE_SUMMARY_MIGRATION: Migration = {
  version: 116,
  name: 'drop_chapter_prose_summary',
  sql: `
    ALTER TABLE chapters DROP COLUMN summary;
    ALTER TABLE chapters DROP COLUMN summary_source;
  `,
}

// Neither package refers to its novel or chapter: it has to outlive them.
export const LOCAL_CHAPTER_RECOVERY_MIGRATION: Migration = {
  version: 127,
  name: 'local_chapter_recovery',
  sql: `
    CREATE TABLE chapter_recovery_packages (
      id TEXT PRIMARY KEY,
      source_chapter_id TEXT NOT NULL UNIQUE,
      project_id TEXT NOT NULL,
      title TEXT NOT NULL,
      reason TEXT NOT NULL CHECK (reason IN ('local-delete', 'remote-delete')),
      captured_at INTEGER NOT NULL,
      expires_at INTEGER NOT NULL,
      package_json TEXT NOT NULL,
      yjs_state BLOB NOT NULL,
      restored_chapter_id TEXT,
      restored_at INTEGER,
      restore_warnings_json TEXT
    );
    CREATE INDEX idx_chapter_recovery_packages_recent ON chapter_recovery_packages(captured_at DESC, id);
  `,
}

/**
 * The UNIQUE source id allows one package per volume, so storing the same volume again has to
 * replace or update the first. Without a foreign key the package stays when the project row is
 * removed. Nothing in the schema acts on expires_at: an expired row stays until a query deletes
 * it.
 */
export const VOLUME_RECOVERY_MIGRATION: Migration = {
  version: 157,
  name: 'volume_recovery',
  sql: `
    CREATE TABLE volume_recovery_packages (
      id TEXT PRIMARY KEY,
      source_volume_id TEXT NOT NULL UNIQUE,
      project_id TEXT NOT NULL,
      title TEXT NOT NULL,
      volume_json TEXT NOT NULL,
      chapter_ids_json TEXT NOT NULL,
      captured_at INTEGER NOT NULL,
      expires_at INTEGER NOT NULL,
      restored_volume_id TEXT
    );
  `,
}

/**
 * Writes out the same columns as the shared envelope in base.ts, plus last_synced_at. The
 * order_index has no default, so every insert has to give one; equal values are settled by id, the
 * last column of the index. That index covers deleted tasks as well, so a list has to filter on
 * deleted_at. Any status other than the two named is rejected, and allowing a third means
 * rebuilding the table.
 */
export const WRITING_TASKS_MIGRATION: Migration = {
  version: 171,
  name: 'writing_tasks',
  sql: `
    CREATE TABLE writing_tasks (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      title TEXT NOT NULL,
      goal TEXT NOT NULL,
      status TEXT NOT NULL DEFAULT 'pending' CHECK (status IN ('pending', 'completed')),
      order_index INTEGER NOT NULL,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      deleted_at INTEGER,
      version INTEGER NOT NULL DEFAULT 1,
      updated_by_device_id TEXT,
      last_synced_at INTEGER,
      content_hash TEXT
    );
    CREATE INDEX idx_writing_tasks_project ON writing_tasks(project_id, order_index, id);
  `,
}

/**
 * The column holds JSON text, hence double quotes inside the SQL quotes. As key is the primary
 * key, this plain INSERT fails if the entry is already there instead of resetting a pass under
 * way.
 */
export const CHAPTER_PLAN_SYNC_MIGRATION: Migration = {
  version: 175,
  name: 'chapter_plan_sync',
  // The cursor of one pass that sends the plans of all chapters again; an empty id sorts before every other.
  sql: `INSERT INTO user_settings (key, value_json, updated_at) VALUES ('sync.chapter-plan-backfill.v1', '""', 0)`,
}

/**
 * The counting happens in run, because SQL cannot call localWordCount. The result follows whatever
 * rule that function has when the step is applied, so changing it later does not correct databases
 * that have passed this version.
 */
export const MULTILINGUAL_WORD_COUNT_MIGRATION: Migration = {
  version: 178,
  name: 'multilingual_word_count',
  sql: '',
  run: recountWords,
}

/** Holds one text at a time; only the counts that changed are kept until the reading is over. */
function recountWords(connection: Database): void {
  // Iterating fetches row by row, where all() would load the text of every chapter at once.
  // Deleted chapters are included.
  const chapters = connection
    .prepare<[], { id: string; plain_text: string | null; word_count: number }>(
      'SELECT id, plain_text, word_count FROM chapters',
    )
    .iterate()
  // better-sqlite3 refuses writes on a connection while an iterator is open on it, so the new
  // counts wait here until the loop ends.
  const changed: { id: string; wordCount: number }[] = []
  for (const chapter of chapters) {
    // A chapter without plain text is counted as an empty one.
    const wordCount = localWordCount(chapter.plain_text ?? '')
    // With 1200 stored and 1180 counted, the id and 1180 are kept; with 1200 on both sides nothing
    // is. A stored NULL differs from any number and is replaced.
    if (wordCount !== chapter.word_count) changed.push({ id: chapter.id, wordCount })
  }
  // The loop has read to the end, which closes the iterator and frees the connection for writing.
  const update = connection.prepare('UPDATE chapters SET word_count = ? WHERE id = ?')
  // The count comes first, in the order of the placeholders. Only word_count is written, so
  // version and updated_at do not make the chapter look edited.
  for (const { id, wordCount } of changed) update.run(wordCount, id)
}

/**
 * Existing rows read as the default. The column is nullable all the same, so an explicit NULL can
 * still be stored.
 */
export const WRITING_RESUME_NOTE_MIGRATION: Migration = {
  version: 183,
  name: 'writing_resume_note',
  sql: `ALTER TABLE project_open_state ADD COLUMN writing_resume_note TEXT DEFAULT ''`,
}

/**
 * Not unique: two chapters of a project may share a title. Version 194 drops this index by name
 * without IF EXISTS, so it relies on this step having run.
 */
export const CHAPTER_TITLES_INDEX_MIGRATION: Migration = {
  version: 189,
  name: 'chapter_titles_index',
  sql: `CREATE INDEX idx_chapters_titles ON chapters(project_id, title) WHERE deleted_at IS NULL;`,
}

/**
 * The script has to run before the run function, which fills text_hash and creates a new index
 * under the name freed here. The old index must exist, as the DROP has no IF EXISTS. Afterwards a
 * NULL text_hash means that no body is stored.
 */
export const CHAPTER_TEXT_HASHES_MIGRATION: Migration = {
  version: 193,
  name: 'chapter_text_hashes',
  sql: `
    -- Says whether a text is there, and whether it is still the one that was settled, without reading it.
    ALTER TABLE chapters ADD COLUMN text_hash TEXT;
    DROP INDEX idx_chapters_listing;
  `,
  // Collects the ids, hashes each text, and only then builds the index, so that filling text_hash
  // does not have to maintain index entries row by row. A chapter with content or yjs_state but no
  // plain_text is chosen as well and gets the hash of an empty text, which keeps it apart from one
  // without a body.
  run(connection) {
    // A chapter without any body waits for its text to come from another computer.
    const ids = connection
      .prepare<[], string>(
        'SELECT id FROM chapters WHERE coalesce(plain_text, content, yjs_state) IS NOT NULL',
      )
      .pluck()
    // Fetches a single text by id, so only one is in memory at a time. With pluck the result is
    // the bare string instead of a row object, and coalesce rules out NULL for a row that exists.
    const read = connection
      .prepare<[string], string>("SELECT coalesce(plain_text, '') FROM chapters WHERE id = ?")
      .pluck()
    const update = connection.prepare('UPDATE chapters SET text_hash = ? WHERE id = ?')
    // Reading all ids first closes that query, which lets the update run inside the loop. Ids are
    // short, so holding them all costs little.
    for (const id of ids.all()) {
      // Trimming makes "abc" and " abc" with a line break after it hash alike. The 64 hex digits
      // are cut to 16, which is 64 bits; code that compares with text_hash has to trim and cut in
      // the same way. The id was just read from this table and nothing is deleted in between, so a
      // row is found.
      const hash = createHash('sha256').update(read.get(id)!.trim()).digest('hex').slice(0, 16)
      // Leaves version and updated_at as they are: the hash describes the text and is no edit of
      // it.
      update.run(hash, id)
    }
    // Begins with a chapter's place, and holds all that a list of chapters shows.
    connection.exec(`
      CREATE INDEX idx_chapters_listing ON chapters(
        project_id, order_index, created_at, id, deleted_at, title, word_count, volume_id, outline_summary,
        estimated_word_count, continuity_synced, continuity_content_hash, updated_at, pov_type, pov_asset_id,
        text_hash, version
      )`)
  },
}

/** Only a search by title says that it has one: the condition keeps SQLite from taking this index for anything else. */
export const CHAPTER_TITLES_ONLY_MIGRATION: Migration = {
  version: 194,
  name: 'chapter_titles_only',
  sql: `DROP INDEX idx_chapters_titles;
    CREATE INDEX idx_chapters_titles ON chapters(project_id, title) WHERE deleted_at IS NULL AND title IS NOT NULL;`,
}

/**
 * Packages stored before this step have NULL for both neighbours. The ids carry no foreign key, so
 * a neighbour may itself be gone. Each column has its own index, because one index over both could
 * not serve a search by the second alone.
 */
export const RECOVERY_NEIGHBOURS_MIGRATION: Migration = {
  version: 196,
  name: 'recovery_neighbours',
  sql: `
    ALTER TABLE chapter_recovery_packages ADD COLUMN follows_chapter_id TEXT;
    ALTER TABLE chapter_recovery_packages ADD COLUMN followed_by_chapter_id TEXT;
    CREATE INDEX idx_chapter_recovery_packages_follows ON chapter_recovery_packages(follows_chapter_id);
    CREATE INDEX idx_chapter_recovery_packages_followed_by ON chapter_recovery_packages(followed_by_chapter_id);
  `,
}

/** By which ids the events of a restored chapter were known before: conversations still name them so. */
export const RESTORED_EVENTS_MIGRATION: Migration = {
  version: 200,
  name: 'restored_events',
  sql: `
    CREATE TABLE restored_events (
      deleted_asset_id TEXT PRIMARY KEY,
      asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE
    );
    CREATE INDEX idx_restored_events_asset_id ON restored_events(asset_id);
  `,
}

/** An author has written on a day also when the novel is gone. */
export const LASTING_WRITING_DAYS_MIGRATION: Migration = {
  version: 197,
  name: 'lasting_writing_days',
  sql: `
    CREATE TABLE lasting_daily_word_goals (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL,
      goal_date TEXT NOT NULL,
      target_word_count INTEGER NOT NULL,
      current_word_count INTEGER NOT NULL DEFAULT 0,
      estimated_finish_time INTEGER,
      streak_days INTEGER NOT NULL DEFAULT 0,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      net_word_count INTEGER NOT NULL DEFAULT 0
    );
    INSERT INTO lasting_daily_word_goals (
      id, project_id, goal_date, target_word_count, current_word_count, estimated_finish_time, streak_days,
      created_at, updated_at, net_word_count
    )
    SELECT id, project_id, goal_date, target_word_count, current_word_count, estimated_finish_time, streak_days,
      created_at, updated_at, net_word_count
    FROM daily_word_goals;
    DROP TABLE daily_word_goals;
    ALTER TABLE lasting_daily_word_goals RENAME TO daily_word_goals;
    CREATE INDEX idx_daily_word_goals_date ON daily_word_goals(goal_date);
    CREATE INDEX idx_daily_word_goals_project_date ON daily_word_goals(project_id, goal_date);
  `,
}
