/*
 * Holds SQL steps that build and later reshape the SQLite tables in which story facts are recorded
 * chapter by chapter. Loading the module only assembles strings; the tables change when a
 * migration's sql is run. Versions 112 to 115 create the tables, 117 removes an older set and
 * cleans the sync queues, and 125 puts views over tables that must exist before anything is read
 * through them. For relations and asset states, a table of changes with many rows per subject
 * stands beside a table of current values with one row per subject. No trigger links such a pair,
 * so the code that writes them has to keep them in step.
 */
import type { Migration } from '../migration.ts'

/**
 * Column list spliced in as the last entry of the ledger tables below. It ends without a comma, so
 * a column or constraint placed after it would need one in front. A row is marked as deleted
 * through deleted_at, which fires no ON DELETE CASCADE; only a real DELETE does. A column added
 * here would not reach a database that already has the tables, because CREATE TABLE IF NOT EXISTS
 * leaves an existing table as it is.
 */
const ENVELOPE = `
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  last_synced_at INTEGER,
  content_hash TEXT
`

/**
 * Several changes may share one relation_ref, while asset_relation_current has it as primary key:
 * setting a relation and then clearing it gives two rows in the first table and at most one in the
 * second. The current table has no action column, so it cannot mark a relation as cleared.
 * Deleting a chapter cascades to its changes, but source_chapter_id in the current table carries
 * no reference, so that row stays until other code rewrites or removes it. Source and target have
 * separate indexes, which lets a relation be looked up from either end.
 */
export const ASSET_RELATION_CHANGES_MIGRATION: Migration = {
  version: 112,
  name: 'asset_relation_changes',
  sql: `
    CREATE TABLE IF NOT EXISTS asset_relation_changes (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      relation_ref TEXT NOT NULL,
      source_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      target_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      relation_type TEXT NOT NULL,
      action TEXT NOT NULL CHECK (action IN ('set', 'clear')),
      description TEXT,
      source_chapter_id TEXT REFERENCES chapters(id) ON DELETE CASCADE,
      ${ENVELOPE}
    );
    CREATE INDEX IF NOT EXISTS idx_asset_relation_changes_project_ref
      ON asset_relation_changes(project_id, relation_ref);
    CREATE INDEX IF NOT EXISTS idx_asset_relation_changes_project_source
      ON asset_relation_changes(project_id, source_asset_id);
    CREATE INDEX IF NOT EXISTS idx_asset_relation_changes_project_target
      ON asset_relation_changes(project_id, target_asset_id);
    CREATE INDEX IF NOT EXISTS idx_asset_relation_changes_chapter ON asset_relation_changes(source_chapter_id);

    CREATE TABLE IF NOT EXISTS asset_relation_current (
      relation_ref TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      source_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      target_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      relation_type TEXT NOT NULL,
      description TEXT,
      source_chapter_id TEXT,
      updated_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_asset_relation_current_project_source
      ON asset_relation_current(project_id, source_asset_id);
    CREATE INDEX IF NOT EXISTS idx_asset_relation_current_project_target
      ON asset_relation_current(project_id, target_asset_id);
  `,
}

/**
 * Same pairing as in version 112, keyed by project, asset and facet. A change may have a null
 * value, which suits 'clear', but the current table demands one, so a cleared facet cannot be kept
 * there as null. For example, 'set' followed by 'clear' on one facet adds two delta rows, while
 * the current table can hold one row for that key at most. The extra index on project and facet
 * serves a search for one facet across assets, which the primary key cannot narrow because
 * asset_id comes before facet in it.
 */
export const ASSET_STATE_DELTAS_MIGRATION: Migration = {
  version: 113,
  name: 'asset_state_deltas',
  sql: `
    CREATE TABLE IF NOT EXISTS asset_state_deltas (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      facet TEXT NOT NULL,
      action TEXT NOT NULL CHECK (action IN ('set', 'clear')),
      value TEXT,
      supporting_quote TEXT,
      source_chapter_id TEXT REFERENCES chapters(id) ON DELETE CASCADE,
      ${ENVELOPE}
    );
    CREATE INDEX IF NOT EXISTS idx_asset_state_deltas_project_asset_facet
      ON asset_state_deltas(project_id, asset_id, facet);
    CREATE INDEX IF NOT EXISTS idx_asset_state_deltas_project_facet ON asset_state_deltas(project_id, facet);
    CREATE INDEX IF NOT EXISTS idx_asset_state_deltas_chapter ON asset_state_deltas(source_chapter_id);

    CREATE TABLE IF NOT EXISTS asset_state_current (
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      facet TEXT NOT NULL,
      value TEXT NOT NULL,
      source_chapter_id TEXT,
      updated_at INTEGER NOT NULL,
      PRIMARY KEY (project_id, asset_id, facet)
    );
    CREATE INDEX IF NOT EXISTS idx_asset_state_current_project_facet ON asset_state_current(project_id, facet);
  `,
}

/**
 * A claim is stored once as text, and each stance row ties one character to it, so deleting a
 * claim or a character takes the stances with it. The index on story_claims is not unique, so two
 * claims with equal normalized_text are accepted, and telling them apart or merging them falls to
 * the writer. This step creates no table of current values: what a character believes or is aware
 * of has to be worked out from the change rows. A stance may lack a source chapter, an awareness
 * change may not. Characters and events both refer to assets, and the schema does not check which
 * kind of asset an id names.
 */
export const CHARACTER_CLAIMS_MIGRATION: Migration = {
  version: 114,
  name: 'character_claims_and_event_awareness',
  sql: `
    CREATE TABLE IF NOT EXISTS story_claims (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      claim_text TEXT NOT NULL,
      normalized_text TEXT NOT NULL,
      ${ENVELOPE}
    );
    CREATE INDEX IF NOT EXISTS idx_story_claims_project ON story_claims(project_id);

    CREATE TABLE IF NOT EXISTS claim_stance_changes (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      character_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      claim_id TEXT NOT NULL REFERENCES story_claims(id) ON DELETE CASCADE,
      stance TEXT NOT NULL CHECK (stance IN ('believes', 'suspects', 'rejects', 'unknown')),
      supporting_quote TEXT,
      source_chapter_id TEXT REFERENCES chapters(id) ON DELETE CASCADE,
      ${ENVELOPE}
    );
    CREATE INDEX IF NOT EXISTS idx_claim_stance_changes_project_character_claim
      ON claim_stance_changes(project_id, character_asset_id, claim_id);
    CREATE INDEX IF NOT EXISTS idx_claim_stance_changes_project_claim ON claim_stance_changes(project_id, claim_id);
    CREATE INDEX IF NOT EXISTS idx_claim_stance_changes_chapter ON claim_stance_changes(source_chapter_id);

    CREATE TABLE IF NOT EXISTS event_awareness_changes (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      character_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      event_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      awareness TEXT NOT NULL CHECK (awareness IN ('aware', 'unknown')),
      supporting_quote TEXT,
      source_chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
      ${ENVELOPE}
    );
    CREATE INDEX IF NOT EXISTS idx_event_awareness_changes_project_event
      ON event_awareness_changes(project_id, event_asset_id, character_asset_id);
    CREATE INDEX IF NOT EXISTS idx_event_awareness_changes_project_character
      ON event_awareness_changes(project_id, character_asset_id);
    CREATE INDEX IF NOT EXISTS idx_event_awareness_changes_chapter ON event_awareness_changes(source_chapter_id);
  `,
}

/**
 * An effect without a lifecycle change leaves lifecycle_action null; the CHECK lets this through
 * because NULL IN (...) yields NULL, and SQLite rejects a row only when the check is false. A
 * promise hangs on the effect that opened it and is deleted along with it. paid_off_effect_id has
 * no reference, so a promise outlives the deletion of the effect that paid it off and keeps its
 * id. The indexes end in deleted_at so that a query can filter out rows marked as deleted within
 * the index.
 */
export const PLOTLINE_EFFECTS_MIGRATION: Migration = {
  version: 115,
  name: 'plotline_effects',
  sql: `
    CREATE TABLE IF NOT EXISTS plotline_effects (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      plotline_id TEXT NOT NULL REFERENCES plotlines(id) ON DELETE CASCADE,
      source_chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
      meaning TEXT NOT NULL,
      new_current_state TEXT,
      lifecycle_action TEXT CHECK (lifecycle_action IN ('resolve', 'reopen')),
      event_refs_json TEXT,
      supporting_quote TEXT,
      ${ENVELOPE}
    );
    CREATE INDEX IF NOT EXISTS idx_plotline_effects_project_plotline
      ON plotline_effects(project_id, plotline_id, deleted_at);
    CREATE INDEX IF NOT EXISTS idx_plotline_effects_chapter
      ON plotline_effects(project_id, source_chapter_id, deleted_at);

    CREATE TABLE IF NOT EXISTS plotline_promises (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      plotline_id TEXT NOT NULL REFERENCES plotlines(id) ON DELETE CASCADE,
      opened_effect_id TEXT NOT NULL REFERENCES plotline_effects(id) ON DELETE CASCADE,
      description TEXT NOT NULL,
      due_chapter_order_index INTEGER,
      paid_off_effect_id TEXT,
      ${ENVELOPE}
    );
    CREATE INDEX IF NOT EXISTS idx_plotline_promises_project_plotline
      ON plotline_promises(project_id, plotline_id, deleted_at);
    CREATE INDEX IF NOT EXISTS idx_plotline_promises_opened_effect
      ON plotline_promises(opened_effect_id, deleted_at);
    CREATE INDEX IF NOT EXISTS idx_plotline_promises_paid_effect
      ON plotline_promises(paid_off_effect_id, deleted_at);
  `,
}

/**
 * SQL list with its parentheses included, ready to stand directly after IN. Version 117 uses it
 * for both sync tables, so the outgoing and the incoming side lose the same seven types. The
 * projection tables and projection_dirty, which that step also drops, are not named here.
 */
const RETIRED_ENTITY_TYPES = `(
  'asset_edges', 'asset_state_transitions', 'knowledge_propositions', 'character_knowledge_transitions',
  'plotline_entries', 'plotline_entry_events', 'plotline_entry_payoffs'
)`

/**
 * DROP COLUMN and the plain CREATE TABLE have no guard, so the step cannot run twice on one
 * database. supporting_quote starts null for existing proposals, as evidence_quote is dropped
 * without being copied. In the rebuild, INSERT and SELECT match columns by position, so both lists
 * must keep the same order, and a column left out of them is lost. Dropping the old table also
 * drops its indexes, which is why they are made after the rename: created earlier, IF NOT EXISTS
 * would skip any index whose name the old table still held.
 */
export const DROP_LEGACY_STORY_LEDGER_MIGRATION: Migration = {
  version: 117,
  name: 'drop_legacy_story_ledger',
  sql: `
    DROP TABLE IF EXISTS plotline_entry_payoffs;
    DROP TABLE IF EXISTS plotline_entry_events;
    DROP TABLE IF EXISTS plotline_entries;
    DROP TABLE IF EXISTS plotline_projection;
    DROP TABLE IF EXISTS character_knowledge_transitions;
    DROP TABLE IF EXISTS character_knowledge_projection;
    DROP TABLE IF EXISTS knowledge_propositions;
    DROP TABLE IF EXISTS asset_state_transitions;
    DROP TABLE IF EXISTS asset_state_projection;
    DROP TABLE IF EXISTS event_projection;
    DROP TABLE IF EXISTS projection_dirty;
    DROP TABLE IF EXISTS asset_edges;

    ALTER TABLE assets DROP COLUMN current_status;
    ALTER TABLE asset_character_details DROP COLUMN current_status;
    ALTER TABLE asset_item_details DROP COLUMN current_status;

    ALTER TABLE plotline_proposals DROP COLUMN entry_kind;
    ALTER TABLE plotline_proposals DROP COLUMN evidence_chapter_id;
    ALTER TABLE plotline_proposals DROP COLUMN evidence_quote;
    ALTER TABLE plotline_proposals ADD COLUMN supporting_quote TEXT;

    -- The reveal columns are part of a foreign key and an index, so the table is built anew without them.
    DROP INDEX IF EXISTS idx_asset_event_details_reveal;
    CREATE TABLE asset_event_details_new (
      asset_id TEXT PRIMARY KEY REFERENCES assets(id) ON DELETE CASCADE,
      event_type TEXT,
      occurred_at_text TEXT,
      occurred_at_sort INTEGER,
      occurred_at_precision TEXT NOT NULL DEFAULT 'unknown',
      chronology_order INTEGER,
      location_asset_id TEXT REFERENCES assets(id) ON DELETE SET NULL,
      importance INTEGER NOT NULL DEFAULT 3,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      version INTEGER NOT NULL DEFAULT 1,
      updated_by_device_id TEXT,
      content_hash TEXT,
      deleted_at INTEGER,
      era_id TEXT,
      summary TEXT NOT NULL DEFAULT '',
      canonical_detail TEXT,
      source_chapter_id TEXT
    );
    INSERT INTO asset_event_details_new (
      asset_id, event_type, occurred_at_text, occurred_at_sort, occurred_at_precision, chronology_order,
      location_asset_id, importance, created_at, updated_at, version, updated_by_device_id, content_hash, deleted_at,
      era_id, summary, canonical_detail, source_chapter_id
    )
    SELECT
      asset_id, event_type, occurred_at_text, occurred_at_sort, occurred_at_precision, chronology_order,
      location_asset_id, importance, created_at, updated_at, version, updated_by_device_id, content_hash, deleted_at,
      era_id, summary, canonical_detail, source_chapter_id
    FROM asset_event_details;
    DROP TABLE asset_event_details;
    ALTER TABLE asset_event_details_new RENAME TO asset_event_details;
    CREATE INDEX IF NOT EXISTS idx_asset_event_details_chronology
      ON asset_event_details(chronology_order, occurred_at_sort);
    CREATE INDEX IF NOT EXISTS idx_asset_event_details_source_chapter ON asset_event_details(source_chapter_id);

    -- The backend no longer knows these types: such an operation would never leave the outbox, and such an
    -- inbox row would stay pending and keep the account's sync from ever counting as complete.
    DELETE FROM sync_operations WHERE entity_table IN ${RETIRED_ENTITY_TYPES};
    DELETE FROM sync_remote_inbox WHERE entity_type IN ${RETIRED_ENTITY_TYPES};
  `,
}

/**
 * Each name serves as the table and as the ending of its view: story_claims gives CREATE VIEW
 * visible_story_claims AS SELECT * FROM story_claims. The names go into the SQL unquoted, so they
 * must be plain identifiers. A SQLite view cannot be written to without an INSTEAD OF trigger, and
 * none is made here. Because CREATE VIEW fails on a name that exists, a view for a further table
 * belongs in a new step, not in this list.
 */
const READ_THROUGH_VIEWS = [
  'asset_state_deltas',
  'story_claims',
  'claim_stance_changes',
  'event_awareness_changes',
  'plotline_effects',
  'plotline_promises',
  'plotline_asset_links',
]

// Stores read the ledger through these views and write the tables. A view shows every row, also deleted ones:
// a fact recorded again revives the row that its id names.
export const PROJECT_LEDGER_VISIBILITY_MIGRATION: Migration = {
  version: 125,
  name: 'project_ledger_visibility',
  sql: READ_THROUGH_VIEWS.map((table) => `CREATE VIEW visible_${table} AS SELECT * FROM ${table};`).join(
    '\n',
  ),
}

/** What the author has set right by hand in a chapter's records, for as long as settlements leave it as it is. */
export const CHAPTER_CORRECTIONS_MIGRATION: Migration = {
  version: 190,
  name: 'chapter_corrections',
  sql: `
    CREATE TABLE chapter_corrections (
      chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
      section TEXT NOT NULL,
      record_key TEXT NOT NULL CHECK (json_valid(record_key)),
      removed_record TEXT,
      PRIMARY KEY (chapter_id, section, record_key)
    );
  `,
}
