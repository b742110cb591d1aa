/*
 * Holds SQL steps for the tables around a story's assets, plotlines and memories. They build on
 * one another, so the version decides the order and not the place in a file: plotlines, for
 * example, are created in 58, extended in 65 and replaced in 67. Some results are undone or
 * reshaped later, also by version 117 of the story ledger, which drops columns that 59 and 109
 * add. Many statements have no IF NOT EXISTS guard and fail when run a second time.
 */
import type { Migration } from '../migration.ts'

/**
 * Tables as they stand when version 36 runs. inspiration_memos belongs here although version 68
 * drops it, because this step comes first.
 */
const FIRST_SYNCED_TABLES = [
  'asset_character_details',
  'asset_faction_details',
  'asset_foreshadowing_details',
  'asset_event_details',
  'asset_location_details',
  'asset_item_details',
  'asset_rule_details',
  'asset_mentions',
  'asset_state_changes',
  'outline_nodes',
  'project_instructions',
  'inspiration_memos',
  'agent_memories',
  'user_memories',
]

/**
 * Fourteen tables with four statements each make 56 ALTER statements; every one ends in a
 * semicolon, so joining with an empty string is enough. SQLite adds a NOT NULL column only with a
 * non-null default, hence DEFAULT 1, which also gives existing rows version 1. The other three
 * columns start null.
 */
export const SYNCABLE_ENTITY_ENVELOPE_MIGRATION: Migration = {
  version: 36,
  name: 'add_syncable_entity_envelope',
  sql: FIRST_SYNCED_TABLES.map(
    (table) => `
      ALTER TABLE ${table} ADD COLUMN version INTEGER NOT NULL DEFAULT 1;
      ALTER TABLE ${table} ADD COLUMN updated_by_device_id TEXT;
      ALTER TABLE ${table} ADD COLUMN content_hash TEXT;
      ALTER TABLE ${table} ADD COLUMN deleted_at INTEGER;
    `,
  ).join(''),
}

/**
 * The default turns every existing memory into a 'fact'. The column lasts until version 68, which
 * first uses it to pick out rows.
 */
export const AGENT_MEMORY_KIND_MIGRATION: Migration = {
  version: 41,
  name: 'agent_memory_kind',
  sql: `ALTER TABLE agent_memories ADD COLUMN kind TEXT NOT NULL DEFAULT 'fact'`,
}

/**
 * First shape of plotlines, thrown away in version 67. The composite key lets an event appear once
 * per plotline, and the index on event_asset_id serves the search from event to plotlines.
 * Deleting the source asset keeps the plotline and empties source_asset_id.
 */
export const PLOTLINES_MIGRATION: Migration = {
  version: 58,
  name: 'plotlines',
  sql: `
    CREATE TABLE plotlines (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      name TEXT NOT NULL,
      type TEXT NOT NULL DEFAULT 'main',
      status TEXT NOT NULL DEFAULT 'active',
      importance INTEGER NOT NULL DEFAULT 3,
      current_state TEXT,
      source_asset_id TEXT REFERENCES assets(id) ON DELETE SET NULL,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      deleted_at INTEGER,
      version INTEGER NOT NULL DEFAULT 1,
      updated_by_device_id TEXT,
      content_hash TEXT
    );
    CREATE TABLE plotline_events (
      plotline_id TEXT NOT NULL REFERENCES plotlines(id) ON DELETE CASCADE,
      event_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      created_at INTEGER NOT NULL,
      PRIMARY KEY (plotline_id, event_asset_id)
    );
    CREATE INDEX idx_plotline_events_plotline ON plotline_events(plotline_id);
    CREATE INDEX idx_plotline_events_event ON plotline_events(event_asset_id);
  `,
}

/**
 * Deleting a chapter empties reveal_chapter_id, but visible_from_chapter_id has no reference and
 * keeps the old id. The reveal column and its index last until version 117 rebuilds the table.
 */
export const KNOWLEDGE_LEDGER_MIGRATION: Migration = {
  version: 59,
  name: 'knowledge_ledger',
  sql: `
    ALTER TABLE asset_event_details ADD COLUMN reveal_chapter_id TEXT REFERENCES chapters(id) ON DELETE SET NULL;
    CREATE INDEX idx_asset_event_details_reveal ON asset_event_details(reveal_chapter_id);
    ALTER TABLE agent_memories ADD COLUMN visible_from_chapter_id TEXT;
  `,
}

/**
 * None of these columns has a default, so existing rows read null and not an empty string.
 */
export const CONSISTENCY_FIELDS_MIGRATION: Migration = {
  version: 60,
  name: 'consistency_fields',
  sql: `
    ALTER TABLE asset_character_details ADD COLUMN voice_style TEXT;
    ALTER TABLE asset_character_details ADD COLUMN taboos TEXT;
    ALTER TABLE asset_location_details ADD COLUMN travel_notes TEXT;
    ALTER TABLE asset_item_details ADD COLUMN limitations TEXT;
    ALTER TABLE asset_rule_details ADD COLUMN exceptions TEXT;
  `,
}

/**
 * Existing projects get '[]' at once, yet the column is nullable, so a reader can still meet null.
 * A constraint disappears when either of its two events is deleted. The table does not check the
 * order as a whole: A before B and B before A are two acceptable rows.
 */
export const TIMELINE_PARTIAL_ORDER_MIGRATION: Migration = {
  version: 61,
  name: 'timeline_partial_order',
  sql: `
    ALTER TABLE projects ADD COLUMN story_eras_json TEXT DEFAULT '[]';
    ALTER TABLE asset_event_details ADD COLUMN era_id TEXT;
    CREATE TABLE event_order_constraints (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      before_event_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      after_event_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      note TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      deleted_at INTEGER,
      version INTEGER NOT NULL DEFAULT 1,
      updated_by_device_id TEXT,
      last_synced_at INTEGER,
      content_hash TEXT
    );
    CREATE INDEX idx_event_order_constraints_project ON event_order_constraints(project_id, deleted_at);
  `,
}

/**
 * Null for existing assets. The index of version 187 does not hold this column, so a query that
 * reads it has to go to the table row.
 */
export const ASSET_SUPPLEMENTARY_SETTINGS_MIGRATION: Migration = {
  version: 64,
  name: 'asset_supplementary_settings',
  sql: `ALTER TABLE assets ADD COLUMN supplementary_settings TEXT`,
}

/**
 * Deleting the chapter empties last_advanced_chapter_id but leaves last_advanced_order, so the
 * number can be set while the id is null. Version 67 has both columns in its new table too.
 */
export const PLOTLINE_LAST_ADVANCED_MIGRATION: Migration = {
  version: 65,
  name: 'plotline_last_advanced',
  sql: `
    ALTER TABLE plotlines ADD COLUMN last_advanced_chapter_id TEXT REFERENCES chapters(id) ON DELETE SET NULL;
    ALTER TABLE plotlines ADD COLUMN last_advanced_order INTEGER;
  `,
}

// Plotlines start anew. Renaming the old table drags along whatever refers to it, so before this entry only
// plotline_events may do so, and it goes first.
export const PLOTLINE_REDESIGN_MIGRATION: Migration = {
  version: 67,
  name: 'plotline_redesign',
  sql: `
    DROP INDEX IF EXISTS idx_plotline_events_plotline;
    DROP INDEX IF EXISTS idx_plotline_events_event;
    DROP TABLE IF EXISTS plotline_events;
    ALTER TABLE plotlines RENAME TO plotlines_legacy_067;
    CREATE TABLE IF NOT EXISTS plotlines (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      name TEXT NOT NULL,
      status TEXT NOT NULL DEFAULT 'active',
      current_state TEXT,
      last_advanced_chapter_id TEXT REFERENCES chapters(id) ON DELETE SET NULL,
      last_advanced_order INTEGER,
      start_chapter_id TEXT REFERENCES chapters(id) ON DELETE SET NULL,
      expected_resolution_chapter_id TEXT REFERENCES chapters(id) ON DELETE SET NULL,
      managed_kind TEXT NOT NULL DEFAULT 'manual',
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      deleted_at INTEGER,
      version INTEGER NOT NULL DEFAULT 1,
      updated_by_device_id TEXT,
      last_synced_at INTEGER,
      content_hash TEXT
    );
    DROP TABLE IF EXISTS plotlines_legacy_067;
    CREATE INDEX IF NOT EXISTS idx_plotlines_project_status ON plotlines(project_id, status, deleted_at);
    CREATE INDEX IF NOT EXISTS idx_plotlines_managed_kind ON plotlines(managed_kind, deleted_at);

    CREATE TABLE IF NOT EXISTS asset_plotline_links (
      asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      plotline_id TEXT NOT NULL REFERENCES plotlines(id) ON DELETE CASCADE,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      deleted_at INTEGER,
      version INTEGER NOT NULL DEFAULT 1,
      updated_by_device_id TEXT,
      last_synced_at INTEGER,
      content_hash TEXT,
      PRIMARY KEY (asset_id, plotline_id)
    );
    CREATE INDEX IF NOT EXISTS idx_asset_plotline_links_asset ON asset_plotline_links(asset_id, deleted_at);
    CREATE INDEX IF NOT EXISTS idx_asset_plotline_links_plotline ON asset_plotline_links(plotline_id, deleted_at);
  `,
}

/**
 * The DELETE must come before DROP COLUMN: without kind, inspiration memories could no longer be
 * told from the others. Nothing is copied, so these memories and the memos are gone afterwards.
 */
export const DROP_INSPIRATION_MEMOS_MIGRATION: Migration = {
  version: 68,
  name: 'drop_inspiration_memos',
  sql: `
    DELETE FROM agent_memories WHERE kind = 'inspiration';
    ALTER TABLE agent_memories DROP COLUMN kind;
    DROP INDEX IF EXISTS idx_inspiration_project;
    DROP TABLE IF EXISTS inspiration_memos;
  `,
}

/**
 * A second proposal with the same key in the same project is rejected, while another project may
 * use that key. A row marked through deleted_at still occupies its key. source_chapter_id has no
 * reference, so a proposal outlives its chapter.
 */
export const PLOTLINE_PROPOSALS_MIGRATION: Migration = {
  version: 109,
  name: 'plotline_proposals',
  sql: `
    CREATE TABLE plotline_proposals (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      source_chapter_id TEXT NOT NULL,
      suggested_name TEXT NOT NULL,
      intent_summary TEXT,
      entry_kind TEXT,
      entry_summary TEXT NOT NULL,
      entry_state_after TEXT,
      evidence_chapter_id TEXT,
      evidence_quote TEXT,
      idempotency_key TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      deleted_at INTEGER,
      UNIQUE (project_id, idempotency_key)
    );
  `,
}

/**
 * The last CHECK demands exactly one owner. With only a user memory it compares 0 <> 1 and passes;
 * with both ids null it is 1 <> 1, with both set 0 <> 0, and the row is refused. UNIQUE allows one
 * provenance row per memory, and since SQLite treats nulls as distinct, the empty column does not
 * collide between rows.
 */
export const MEMORY_PROVENANCE_MIGRATION: Migration = {
  version: 133,
  name: 'memory_provenance',
  sql: `
    CREATE TABLE memory_provenance (
      user_memory_id TEXT UNIQUE REFERENCES user_memories(id) ON DELETE CASCADE,
      project_memory_id TEXT UNIQUE REFERENCES agent_memories(id) ON DELETE CASCADE,
      content_hash TEXT NOT NULL,
      actor TEXT NOT NULL CHECK (actor IN ('author', 'assistant')),
      evidence_json TEXT NOT NULL DEFAULT '[]',
      recorded_at INTEGER NOT NULL,
      CHECK ((user_memory_id IS NULL) <> (project_memory_id IS NULL))
    );
  `,
}

/**
 * The primary key and CHECK (id = 1) hold the counter to a single row: another insert with id 1
 * breaks the key, one with id 2 the check. It therefore has to be raised by UPDATE, from 0 to 1
 * the first time. Existing provenance rows have a null author_revision.
 */
export const MEMORY_AUTHOR_REVISION_MIGRATION: Migration = {
  version: 134,
  name: 'memory_author_revision',
  sql: `
    ALTER TABLE memory_provenance ADD COLUMN author_revision INTEGER;
    -- One counter for all memories, raised whenever the author writes one.
    CREATE TABLE memory_author_revision (
      id INTEGER PRIMARY KEY CHECK (id = 1),
      revision INTEGER NOT NULL
    );
    INSERT INTO memory_author_revision (id, revision) VALUES (1, 0);
  `,
}

/** All that tells which assets a text names, without a look at their settings, which are long. */
export const ASSET_NAMES_INDEX_MIGRATION: Migration = {
  version: 187,
  name: 'asset_names_index',
  sql: `
    CREATE INDEX idx_assets_names ON assets(
      project_id, deleted_at, id, type, name, importance, updated_at, metadata_json, tags_json);
  `,
}
