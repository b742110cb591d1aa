/*
 * Sets up what checks of the prose leave behind: findings, review jobs and scan markers, style
 * profile entries and beat annotations. Hashes stored beside the results tie them to the text they
 * were made from, so a reader can tell whether they still apply. Several steps undo or replace
 * earlier ones: the scan markers are created twice, the style profile table is rebuilt without one
 * kind, and the lint baselines come and go. A step that has been applied describes databases
 * already in use, so a change of schema belongs in a new one.
 */
import type { Migration } from '../migration.ts'

/**
 * Both indexes put deleted_at before status, which suits queries for the rows of a chapter or
 * project that are not deleted and have a given status. A finding goes with its chapter as well as
 * with its project.
 */
export const CONSISTENCY_FINDINGS_MIGRATION: Migration = {
  version: 62,
  name: 'consistency_findings',
  sql: `
    CREATE TABLE consistency_findings (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
      chapter_content_hash TEXT NOT NULL,
      type TEXT NOT NULL,
      severity INTEGER,
      quote TEXT NOT NULL,
      evidence_json TEXT,
      suggestion TEXT,
      status TEXT NOT NULL DEFAULT 'open',
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      deleted_at INTEGER,
      version INTEGER NOT NULL DEFAULT 1,
      updated_by_device_id TEXT,
      content_hash TEXT
    );
    CREATE INDEX idx_consistency_findings_chapter ON consistency_findings(chapter_id, deleted_at, status);
    CREATE INDEX idx_consistency_findings_project ON consistency_findings(project_id, deleted_at, status);
  `,
}

/**
 * Holds one marker per chapter, so a new scan replaces the earlier one. Version 85 drops this
 * table and creates it again with a different hash column.
 */
export const CONSISTENCY_SCAN_MARKER_MIGRATION: Migration = {
  version: 63,
  name: 'consistency_scan_marker',
  sql: `
    CREATE TABLE consistency_scans (
      chapter_id TEXT PRIMARY KEY REFERENCES chapters(id) ON DELETE CASCADE,
      chapter_content_hash TEXT NOT NULL,
      scanned_at INTEGER NOT NULL
    );
  `,
}

/**
 * The unique index covers pending jobs only: a chapter can have many finished jobs but one that
 * waits. A job therefore has to leave 'pending', for instance as 'superseded', before the next one
 * for its chapter is inserted.
 */
export const CONSISTENCY_REVIEW_JOBS_MIGRATION: Migration = {
  version: 85,
  name: 'consistency_review_jobs',
  sql: `
    CREATE TABLE IF NOT EXISTS consistency_review_jobs (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
      status TEXT NOT NULL DEFAULT 'pending' CHECK (status IN (
        'pending', 'completed', 'skipped_disabled', 'superseded', 'no_model_provider', 'missing_credential',
        'review_failed'
      )),
      provider_id TEXT,
      model_id TEXT,
      plan_snapshot_json TEXT,
      review_input_hash TEXT,
      failure_detail TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
    CREATE UNIQUE INDEX IF NOT EXISTS idx_consistency_review_jobs_pending_chapter
      ON consistency_review_jobs(chapter_id) WHERE status = 'pending';
    CREATE INDEX IF NOT EXISTS idx_consistency_review_jobs_status ON consistency_review_jobs(status, created_at);

    -- The earlier markers named another hash; without them every chapter is reviewed again.
    DROP TABLE IF EXISTS consistency_scans;
    CREATE TABLE consistency_scans (
      chapter_id TEXT PRIMARY KEY REFERENCES chapters(id) ON DELETE CASCADE,
      review_input_hash TEXT NOT NULL,
      scanned_at INTEGER NOT NULL
    );
  `,
}

/** By it a page learns at once that a chapter has changed since. */
export const REVIEWED_TEXTS_MIGRATION: Migration = {
  version: 202,
  name: 'reviewed_texts',
  sql: 'ALTER TABLE consistency_review_jobs ADD COLUMN chapter_content_hash TEXT',
}

/**
 * Yields the table name and body that follow CREATE TABLE, with the closing semicolon. kinds goes
 * into the SQL as it is, so it has to be a list of quoted literals. The last CHECK compares two
 * truth values: scope 'project' without a project gives 1 = 0 and is refused, 'global' without one
 * gives 0 = 0 and passes. Versions 90 and 99 share this text, so an edit would change both steps
 * for new databases and neither for those that have run them.
 */
const styleProfileEntries = (table: string, kinds: string) => `
  ${table} (
    id TEXT PRIMARY KEY,
    scope TEXT NOT NULL CHECK (scope IN ('project', 'global')),
    project_id TEXT REFERENCES projects(id) ON DELETE CASCADE,
    kind TEXT NOT NULL CHECK (kind IN (${kinds})),
    category TEXT NOT NULL,
    target_key TEXT NOT NULL,
    payload_json TEXT,
    source_json TEXT,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    revoked_at INTEGER,
    deleted_at INTEGER,
    version INTEGER NOT NULL DEFAULT 1,
    updated_by_device_id TEXT,
    last_synced_at INTEGER,
    content_hash TEXT,
    CHECK ((scope = 'project') = (project_id IS NOT NULL))
  );
`

/**
 * Shared by two steps, because dropping a table drops its indexes too. The statements name
 * style_profile_entries, so in the rebuild they may run only after the new table has taken that
 * name.
 */
const STYLE_PROFILE_INDEXES = `
  CREATE INDEX IF NOT EXISTS idx_style_profile_entries_target ON style_profile_entries(target_key);
  CREATE INDEX IF NOT EXISTS idx_style_profile_entries_scope
    ON style_profile_entries(scope, project_id, deleted_at, revoked_at);
`

export const STYLE_PROFILE_ENTRIES_MIGRATION: Migration = {
  version: 90,
  name: 'style_profile_entries',
  sql: `
    CREATE TABLE IF NOT EXISTS ${styleProfileEntries(
      'style_profile_entries',
      `'category_suppression', 'term_suppression', 'style_sample', 'model_preference'`,
    )}
    ${STYLE_PROFILE_INDEXES}
  `,
}

/**
 * Version 100 drops this table again, so a database that has passed both steps does not have it.
 */
export const PROJECT_LINT_BASELINES_MIGRATION: Migration = {
  version: 93,
  name: 'project_lint_baselines',
  sql: `
    CREATE TABLE IF NOT EXISTS project_lint_baselines (
      project_id TEXT PRIMARY KEY REFERENCES projects(id) ON DELETE CASCADE,
      snapshot_json TEXT NOT NULL,
      source_hash TEXT NOT NULL,
      computed_at INTEGER NOT NULL
    );
  `,
}

/**
 * The same prose may have one annotation for each prompt version. Repeating both breaks the UNIQUE
 * constraint unless the writer handles the conflict. Changed prose has another hash and adds a row
 * beside the older ones, which the index returns latest first.
 */
export const CHAPTER_BEAT_ANNOTATIONS_MIGRATION: Migration = {
  version: 94,
  name: 'chapter_beat_annotations',
  sql: `
    CREATE TABLE IF NOT EXISTS chapter_beat_annotations (
      id TEXT PRIMARY KEY,
      chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
      prose_hash TEXT NOT NULL,
      prompt_version TEXT NOT NULL,
      beats_json TEXT NOT NULL,
      provider_id TEXT,
      model_id TEXT,
      estimated_prompt_tokens INTEGER NOT NULL DEFAULT 0,
      created_at INTEGER NOT NULL,
      UNIQUE (chapter_id, prose_hash, prompt_version)
    );
    CREATE INDEX IF NOT EXISTS idx_chapter_beat_annotations_chapter
      ON chapter_beat_annotations(chapter_id, created_at DESC);
  `,
}

/**
 * The narrower CHECK on kind calls for a new table, and the WHERE has to leave out the style
 * samples, since a single one would make the whole INSERT fail. The cleanup of sync_operations
 * comes last, when the name already means the new table: it removes the operations of every entry
 * that is no longer there, so none is left for a dropped sample.
 */
export const DROP_STYLE_SAMPLES_MIGRATION: Migration = {
  version: 99,
  name: 'drop_style_samples',
  sql: `
    CREATE TABLE ${styleProfileEntries(
      'style_profile_entries_new',
      `'category_suppression', 'term_suppression', 'model_preference'`,
    )}
    INSERT INTO style_profile_entries_new (
      id, scope, project_id, kind, category, target_key, payload_json, source_json, created_at, updated_at,
      revoked_at, deleted_at, version, updated_by_device_id, last_synced_at, content_hash
    )
    SELECT
      id, scope, project_id, kind, category, target_key, payload_json, source_json, created_at, updated_at,
      revoked_at, deleted_at, version, updated_by_device_id, last_synced_at, content_hash
    FROM style_profile_entries WHERE kind <> 'style_sample';
    DROP TABLE style_profile_entries;
    ALTER TABLE style_profile_entries_new RENAME TO style_profile_entries;
    ${STYLE_PROFILE_INDEXES}
    DELETE FROM sync_operations
    WHERE entity_table = 'style_profile_entries' AND entity_id NOT IN (SELECT id FROM style_profile_entries);
  `,
}

export const DROP_PROJECT_LINT_BASELINES_MIGRATION: Migration = {
  version: 100,
  name: 'drop_project_lint_baselines',
  sql: `DROP TABLE IF EXISTS project_lint_baselines`,
}
