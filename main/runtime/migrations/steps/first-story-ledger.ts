// The first story ledger. Everything created here is gone again at version 117, yet the entries stay: a
// database may stand at any version in between.

import type { Migration } from '../migration.ts'

/**
 * Shared closing columns for the synced tables below. The text ends without a comma, so a table
 * that adds a PRIMARY KEY clause writes one after it, and a table that ends here must not. It has
 * to come after the other columns but before such clauses, as SQLite wants constraints last.
 * Editing it changes the tables of new databases only; those already past these versions keep the
 * old shape.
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
 * event_projection is a derived copy without foreign keys, so deleting an asset leaves its row
 * until a rebuild. It stores the chapter order beside the id, which lets the index answer a range
 * without a join: live events of a project up to order 12 are two equal columns and one range. In
 * projection_dirty, marking a key twice collides on one row. The project is not part of that key,
 * so a projection_key must be distinct across projects within its kind.
 */
export const STORY_LEDGER_FOUNDATION_MIGRATION: Migration = {
  version: 69,
  name: 'story_ledger_foundation',
  sql: `
    ALTER TABLE asset_event_details ADD COLUMN summary TEXT NOT NULL DEFAULT '';
    ALTER TABLE asset_event_details ADD COLUMN canonical_detail TEXT;
    ALTER TABLE asset_event_details ADD COLUMN evidence_chapter_id TEXT;
    ALTER TABLE asset_event_details ADD COLUMN evidence_quote TEXT;
    ALTER TABLE asset_event_details ADD COLUMN evidence_quote_hash TEXT;
    ALTER TABLE asset_event_details ADD COLUMN source_chapter_id TEXT;
    ALTER TABLE asset_event_details DROP COLUMN consequence;
    CREATE INDEX IF NOT EXISTS idx_asset_event_details_evidence_chapter ON asset_event_details(evidence_chapter_id);
    CREATE INDEX IF NOT EXISTS idx_asset_event_details_source_chapter ON asset_event_details(source_chapter_id);

    CREATE TABLE IF NOT EXISTS event_projection (
      project_id TEXT NOT NULL,
      event_asset_id TEXT NOT NULL,
      reveal_chapter_id TEXT,
      reveal_chapter_order INTEGER,
      occurred_at_sort INTEGER,
      importance INTEGER NOT NULL DEFAULT 3,
      summary TEXT NOT NULL DEFAULT '',
      canon_status TEXT NOT NULL DEFAULT 'canonical',
      superseded_by_event_id TEXT,
      live INTEGER NOT NULL DEFAULT 1,
      rebuilt_at INTEGER NOT NULL,
      PRIMARY KEY (project_id, event_asset_id)
    );
    CREATE INDEX IF NOT EXISTS idx_event_projection_anchor
      ON event_projection(project_id, live, reveal_chapter_order);

    CREATE TABLE IF NOT EXISTS projection_dirty (
      projection_kind TEXT NOT NULL,
      projection_key TEXT NOT NULL,
      project_id TEXT NOT NULL,
      dirtied_at INTEGER NOT NULL,
      PRIMARY KEY (projection_kind, projection_key)
    );
    CREATE INDEX IF NOT EXISTS idx_projection_dirty_kind_project ON projection_dirty(projection_kind, project_id);
  `,
}

/**
 * An edge has a direction, so finding all neighbours of an asset takes one lookup by source and
 * one by target, each with its own index. Edges from before this version have a NULL
 * semantic_class, which no equality test matches; a query that wants them must use IS NULL.
 * deleted_at closes both indexes so that deleted edges can be passed over without reading their
 * rows.
 */
export const STORY_LEDGER_RELATIONS_MIGRATION: Migration = {
  version: 70,
  name: 'story_ledger_relations',
  sql: `
    ALTER TABLE asset_edges ADD COLUMN semantic_class TEXT;
    ALTER TABLE asset_edges ADD COLUMN evidence_chapter_id TEXT;
    ALTER TABLE asset_edges ADD COLUMN evidence_quote TEXT;
    ALTER TABLE asset_edges ADD COLUMN evidence_quote_hash TEXT;
    ALTER TABLE asset_edges ADD COLUMN source_chapter_id TEXT;
    ALTER TABLE asset_edges ADD COLUMN pinned INTEGER NOT NULL DEFAULT 0;
    CREATE INDEX IF NOT EXISTS idx_asset_edges_source_semantic
      ON asset_edges(project_id, source_asset_id, semantic_class, deleted_at);
    CREATE INDEX IF NOT EXISTS idx_asset_edges_target_semantic
      ON asset_edges(project_id, target_asset_id, semantic_class, deleted_at);
    CREATE INDEX IF NOT EXISTS idx_asset_edges_evidence_chapter ON asset_edges(evidence_chapter_id);
    CREATE INDEX IF NOT EXISTS idx_asset_edges_source_chapter ON asset_edges(source_chapter_id);
  `,
}

/**
 * canon_status stands before reveal_chapter_order because a range ends the useful part of an
 * index. For canonical live events up to order 12, the three leading columns match exactly and the
 * order is then a single stretch; the older index would have to test the status of each event in
 * that stretch. Existing edges get a NULL dependency_hash, meaning none was recorded.
 */
export const STORY_LEDGER_EVENT_CORRECTIONS_MIGRATION: Migration = {
  version: 71,
  name: 'story_ledger_event_corrections',
  sql: `
    ALTER TABLE asset_edges ADD COLUMN dependency_hash TEXT;
    CREATE INDEX IF NOT EXISTS idx_event_projection_canon
      ON event_projection(project_id, live, canon_status, reveal_chapter_order);
  `,
}

/**
 * Transitions are the record and the projection is derived from them, one row per transition.
 * Deleting a character or proposition removes its transitions, but deleting a chapter just clears
 * effective_chapter_id. evidence_chapter_id and source_chapter_id have no reference and keep the
 * old id. The projection index ends with effective_order to find the stance at a point in the
 * story: with transitions at orders 3 and 9, a search for the highest order up to 5 lands on 3.
 * live is not in that index and must be checked on the row.
 */
export const STORY_LEDGER_KNOWLEDGE_MIGRATION: Migration = {
  version: 72,
  name: 'story_ledger_knowledge',
  sql: `
    CREATE TABLE IF NOT EXISTS knowledge_propositions (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      statement TEXT NOT NULL,
      normalized_text TEXT NOT NULL,
      subject_asset_id TEXT REFERENCES assets(id) ON DELETE SET NULL,
      source_event_asset_id TEXT REFERENCES assets(id) ON DELETE SET NULL,
      dependency_hash TEXT,
      tags_json TEXT NOT NULL DEFAULT '[]',
      ${ENVELOPE}
    );
    CREATE INDEX IF NOT EXISTS idx_knowledge_propositions_lookup
      ON knowledge_propositions(project_id, normalized_text, deleted_at);
    CREATE INDEX IF NOT EXISTS idx_knowledge_propositions_subject
      ON knowledge_propositions(project_id, subject_asset_id, deleted_at);
    CREATE INDEX IF NOT EXISTS idx_knowledge_propositions_source_event
      ON knowledge_propositions(source_event_asset_id);

    CREATE TABLE IF NOT EXISTS character_knowledge_transitions (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      character_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      proposition_id TEXT NOT NULL REFERENCES knowledge_propositions(id) ON DELETE CASCADE,
      stance TEXT NOT NULL,
      effective_chapter_id TEXT REFERENCES chapters(id) ON DELETE SET NULL,
      learned_via TEXT,
      source_event_asset_id TEXT REFERENCES assets(id) ON DELETE SET NULL,
      evidence_chapter_id TEXT,
      evidence_quote TEXT,
      evidence_quote_hash TEXT,
      source_chapter_id TEXT,
      dependency_hash TEXT,
      ${ENVELOPE}
    );
    CREATE INDEX IF NOT EXISTS idx_ckt_char_prop
      ON character_knowledge_transitions(project_id, character_asset_id, proposition_id, deleted_at);
    CREATE INDEX IF NOT EXISTS idx_ckt_source_event ON character_knowledge_transitions(source_event_asset_id);
    CREATE INDEX IF NOT EXISTS idx_ckt_source_chapter ON character_knowledge_transitions(source_chapter_id);
    CREATE INDEX IF NOT EXISTS idx_ckt_evidence_chapter ON character_knowledge_transitions(evidence_chapter_id);

    CREATE TABLE IF NOT EXISTS character_knowledge_projection (
      project_id TEXT NOT NULL,
      transition_id TEXT NOT NULL,
      character_asset_id TEXT NOT NULL,
      proposition_id TEXT NOT NULL,
      stance TEXT NOT NULL,
      effective_chapter_id TEXT,
      effective_order INTEGER NOT NULL DEFAULT 0,
      learned_via TEXT,
      source_event_asset_id TEXT,
      dependency_hash TEXT,
      created_at INTEGER NOT NULL,
      live INTEGER NOT NULL DEFAULT 1,
      rebuilt_at INTEGER NOT NULL,
      PRIMARY KEY (project_id, transition_id)
    );
    CREATE INDEX IF NOT EXISTS idx_character_knowledge_projection_anchor
      ON character_knowledge_projection(project_id, character_asset_id, proposition_id, effective_order);
  `,
}

/**
 * Follows the same split into transitions and projection, with state_key added so that each kind
 * of state on an asset has its own sequence: a change under one key leaves the others as they
 * were. value may be NULL, so a transition can be stored by its transition_kind alone. The
 * projection has no foreign keys, and removed transitions stay in it until it is rebuilt. Rows of
 * asset_state_changes are not carried over before that table is dropped.
 */
export const STORY_LEDGER_ASSET_STATE_MIGRATION: Migration = {
  version: 73,
  name: 'story_ledger_asset_state',
  sql: `
    CREATE TABLE IF NOT EXISTS asset_state_transitions (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      state_key TEXT NOT NULL,
      transition_kind TEXT NOT NULL,
      value TEXT,
      effective_chapter_id TEXT REFERENCES chapters(id) ON DELETE SET NULL,
      source_event_asset_id TEXT REFERENCES assets(id) ON DELETE SET NULL,
      evidence_chapter_id TEXT,
      evidence_quote TEXT,
      evidence_quote_hash TEXT,
      source_chapter_id TEXT,
      dependency_hash TEXT,
      ${ENVELOPE}
    );
    CREATE INDEX IF NOT EXISTS idx_asset_state_transitions_anchor
      ON asset_state_transitions(project_id, asset_id, state_key, deleted_at);
    CREATE INDEX IF NOT EXISTS idx_asset_state_transitions_source_event
      ON asset_state_transitions(source_event_asset_id);
    CREATE INDEX IF NOT EXISTS idx_asset_state_transitions_source_chapter
      ON asset_state_transitions(source_chapter_id);
    CREATE INDEX IF NOT EXISTS idx_asset_state_transitions_evidence_chapter
      ON asset_state_transitions(evidence_chapter_id);

    CREATE TABLE IF NOT EXISTS asset_state_projection (
      project_id TEXT NOT NULL,
      transition_id TEXT NOT NULL,
      asset_id TEXT NOT NULL,
      state_key TEXT NOT NULL,
      transition_kind TEXT NOT NULL,
      value TEXT,
      effective_chapter_id TEXT,
      effective_order INTEGER NOT NULL DEFAULT 0,
      source_event_asset_id TEXT,
      dependency_hash TEXT,
      created_at INTEGER NOT NULL,
      live INTEGER NOT NULL DEFAULT 1,
      rebuilt_at INTEGER NOT NULL,
      PRIMARY KEY (project_id, transition_id)
    );
    CREATE INDEX IF NOT EXISTS idx_asset_state_projection_anchor
      ON asset_state_projection(project_id, asset_id, state_key, effective_order);
    DROP TABLE IF EXISTS asset_state_changes;
  `,
}

/**
 * The copy takes project_id from the plotline, since the new links require it; the inner join
 * leaves out links whose plotline no longer exists. Deleted links are copied too, with their
 * deleted_at and version, so a deletion isn't forgotten. link_role and the remaining sync columns
 * start as NULL. Because a deleted link still occupies its primary key, linking the same pair
 * again means reviving that row, not inserting another. An entry outlives its chapter with
 * chapter_id cleared, but goes with its plotline.
 */
export const STORY_LEDGER_PLOTLINES_MIGRATION: Migration = {
  version: 74,
  name: 'story_ledger_plotlines',
  sql: `
    ALTER TABLE plotlines ADD COLUMN priority INTEGER DEFAULT 0;
    ALTER TABLE plotlines ADD COLUMN tags_json TEXT DEFAULT '[]';
    ALTER TABLE plotlines ADD COLUMN intent_summary TEXT;
    ALTER TABLE plotlines ADD COLUMN expected_resolution_outline_node_id TEXT;
    ALTER TABLE plotlines ADD COLUMN reveal_not_before_outline_node_id TEXT;
    ALTER TABLE plotlines ADD COLUMN agent_guidance TEXT;
    ALTER TABLE plotlines ADD COLUMN abandoned INTEGER DEFAULT 0;

    -- This one stays; only the entries below are replaced later.
    CREATE TABLE plotline_asset_links (
      plotline_id TEXT NOT NULL REFERENCES plotlines(id) ON DELETE CASCADE,
      asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      link_role TEXT,
      ${ENVELOPE},
      PRIMARY KEY (plotline_id, asset_id)
    );
    CREATE INDEX idx_plotline_asset_links_asset ON plotline_asset_links(asset_id, deleted_at);
    CREATE INDEX idx_plotline_asset_links_project ON plotline_asset_links(project_id, deleted_at);
    INSERT INTO plotline_asset_links (plotline_id, asset_id, project_id, created_at, updated_at, deleted_at, version)
    SELECT link.plotline_id, link.asset_id, plotline.project_id, link.created_at, link.updated_at, link.deleted_at,
      link.version
    FROM asset_plotline_links link JOIN plotlines plotline ON plotline.id = link.plotline_id;

    CREATE TABLE plotline_entries (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      plotline_id TEXT NOT NULL REFERENCES plotlines(id) ON DELETE CASCADE,
      chapter_id TEXT REFERENCES chapters(id) ON DELETE SET NULL,
      entry_kind TEXT NOT NULL,
      summary TEXT NOT NULL,
      state_after TEXT,
      ${ENVELOPE}
    );
    CREATE INDEX idx_plotline_entries_plotline ON plotline_entries(plotline_id, deleted_at);
    CREATE TABLE plotline_entry_events (
      entry_id TEXT NOT NULL REFERENCES plotline_entries(id) ON DELETE CASCADE,
      event_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
      ${ENVELOPE},
      PRIMARY KEY (entry_id, event_asset_id)
    );
    CREATE TABLE plotline_projection (
      project_id TEXT NOT NULL,
      entry_id TEXT NOT NULL,
      plotline_id TEXT NOT NULL,
      effective_order INTEGER NOT NULL DEFAULT 0,
      live INTEGER NOT NULL DEFAULT 1,
      rebuilt_at INTEGER NOT NULL,
      PRIMARY KEY (project_id, entry_id)
    );
  `,
}

/**
 * The index must go first, because SQLite refuses to drop a column that an index still uses. The
 * column drops have no IF EXISTS and rely on version 69 having added them. Just the evidence of
 * events goes, quotes included; source_chapter_id stays with its index, as do the evidence columns
 * on edges and transitions.
 */
export const DROP_EVENT_EVIDENCE_MIGRATION: Migration = {
  version: 79,
  name: 'drop_event_evidence',
  sql: `
    DROP INDEX IF EXISTS idx_asset_event_details_evidence_chapter;
    ALTER TABLE asset_event_details DROP COLUMN evidence_quote_hash;
    ALTER TABLE asset_event_details DROP COLUMN evidence_quote;
    ALTER TABLE asset_event_details DROP COLUMN evidence_chapter_id;
  `,
}

/**
 * Each row joins two entries of the same table: if entry B pays off what entry A set up, the row
 * is (B, A). One entry can pay off several setups, and one setup can have several payers, but a
 * pair exists once, even when soft-deleted, so restoring it means clearing deleted_at.
 * expected_payoff_order_index is a plain number with no reference, so it doesn't follow a chapter
 * that is moved or deleted. Entries from before this version hold NULL there.
 */
export const PLOTLINE_FORESHADOW_PAYOFFS_MIGRATION: Migration = {
  version: 82,
  name: 'plotline_foreshadow_payoffs',
  sql: `
    ALTER TABLE plotline_entries ADD COLUMN expected_payoff_order_index INTEGER;
    CREATE TABLE IF NOT EXISTS plotline_entry_payoffs (
      payer_entry_id TEXT NOT NULL REFERENCES plotline_entries(id) ON DELETE CASCADE,
      setup_entry_id TEXT NOT NULL REFERENCES plotline_entries(id) ON DELETE CASCADE,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      ${ENVELOPE},
      PRIMARY KEY (payer_entry_id, setup_entry_id)
    );
    CREATE INDEX IF NOT EXISTS idx_plotline_entry_payoffs_setup
      ON plotline_entry_payoffs(project_id, setup_entry_id, deleted_at);
    CREATE INDEX IF NOT EXISTS idx_plotline_entry_payoffs_payer
      ON plotline_entry_payoffs(payer_entry_id, deleted_at);
  `,
}
