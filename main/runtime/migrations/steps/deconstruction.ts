/*
 * Builds the SQLite storage for book deconstruction tasks, each entry changing tables that entries
 * with lower versions made. A task row is the root: its acquired chapters, units, attempts, notes,
 * syntheses and reports all carry its id. The last entry moves data instead of changing the
 * schema: for undeleted tasks with neither report nor template it records the task's global
 * session as owner. Its source key falls back through coalesce, because joining 'local:' to a NULL
 * revision gives NULL: revision r7 yields 'local:r7', no revision yields 'web:' plus the original
 * URL.
 */
import type { Migration } from '../migration.ts'

/**
 * The configuration trigger fires whenever an UPDATE names one of its four columns, even with an
 * unchanged value, so status changes must list just the columns they touch. Reports refuse every
 * UPDATE; a newer report is a new row, found through the descending index. The unique
 * create_intent_id makes a repeated creation fail instead of adding a second task, and the unique
 * unit_id limits a unit to one note. The references here have no ON DELETE action, so with foreign
 * keys enforced the child rows must go before their task.
 */
export const BOOK_DECONSTRUCTION_MIGRATION: Migration = {
  version: 145,
  name: 'book_deconstruction',
  sql: `
    CREATE TABLE deconstruction_tasks (
      id TEXT PRIMARY KEY,
      create_intent_id TEXT NOT NULL UNIQUE,
      request_hash TEXT NOT NULL,
      config_json TEXT NOT NULL,
      config_hash TEXT NOT NULL,
      source_revision_id TEXT,
      status TEXT NOT NULL CHECK (status IN (
        'queued', 'running', 'pausing', 'paused', 'interrupted', 'stopping', 'stopped', 'completed', 'failed'
      )),
      phase TEXT NOT NULL CHECK (phase IN ('acquisition', 'analysis', 'report', 'blueprint')),
      queue_order INTEGER NOT NULL,
      lease_token TEXT,
      reason TEXT,
      plan_json TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      started_at INTEGER,
      finished_at INTEGER,
      report_revision_id TEXT,
      blueprint_id TEXT,
      deleted_at INTEGER
    );
    CREATE INDEX idx_deconstruction_queue ON deconstruction_tasks(status, queue_order);
    CREATE TRIGGER deconstruction_config_immutable
    BEFORE UPDATE OF config_json, config_hash, request_hash, create_intent_id ON deconstruction_tasks
    BEGIN
      SELECT RAISE(ABORT, 'Deconstruction configuration is immutable');
    END;

    CREATE TABLE deconstruction_acquisitions (
      task_id TEXT PRIMARY KEY REFERENCES deconstruction_tasks(id),
      state TEXT NOT NULL CHECK (state IN ('discovering', 'frozen', 'finalized')),
      original_url TEXT NOT NULL,
      actual_url TEXT NOT NULL,
      adapter_version TEXT NOT NULL,
      next_url TEXT,
      next_method TEXT NOT NULL DEFAULT 'GET',
      seen_pages_json TEXT NOT NULL DEFAULT '[]',
      catalog_complete INTEGER NOT NULL DEFAULT 1,
      confidence TEXT NOT NULL DEFAULT 'generic',
      requests INTEGER NOT NULL DEFAULT 0,
      bytes INTEGER NOT NULL DEFAULT 0,
      text_chars INTEGER NOT NULL DEFAULT 0,
      current_url TEXT,
      current_title TEXT,
      reason TEXT,
      discovered_pages INTEGER NOT NULL DEFAULT 0,
      descending INTEGER NOT NULL DEFAULT 0,
      format TEXT NOT NULL DEFAULT 'web',
      structure TEXT NOT NULL DEFAULT 'chapters'
    );
    CREATE TABLE deconstruction_acquired_chapters (
      id TEXT PRIMARY KEY,
      task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id),
      ordinal INTEGER NOT NULL,
      title TEXT NOT NULL,
      original_url TEXT NOT NULL,
      actual_url TEXT,
      status TEXT NOT NULL CHECK (status IN ('pending', 'acquired', 'skipped')),
      body TEXT,
      char_count INTEGER NOT NULL DEFAULT 0,
      content_hash TEXT,
      fetched_at INTEGER,
      reason TEXT,
      attempts INTEGER NOT NULL DEFAULT 0,
      UNIQUE (task_id, original_url),
      UNIQUE (task_id, ordinal)
    );

    CREATE TABLE deconstruction_units (
      id TEXT PRIMARY KEY,
      task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id),
      unit_key TEXT NOT NULL,
      chapter_id TEXT,
      title TEXT NOT NULL,
      start_offset INTEGER NOT NULL,
      end_offset INTEGER NOT NULL,
      input_hash TEXT NOT NULL,
      ordinal INTEGER NOT NULL,
      status TEXT NOT NULL CHECK (status IN ('pending', 'running', 'completed', 'skipped')),
      attempt_count INTEGER NOT NULL DEFAULT 0,
      attempt_id TEXT,
      reason TEXT,
      UNIQUE (task_id, unit_key)
    );
    CREATE INDEX idx_deconstruction_units ON deconstruction_units(task_id, ordinal);
    CREATE TABLE deconstruction_attempts (
      id TEXT PRIMARY KEY,
      task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id),
      unit_id TEXT,
      lease_token TEXT NOT NULL,
      phase TEXT NOT NULL,
      session_id TEXT,
      run_id TEXT,
      status TEXT NOT NULL,
      failure_reason TEXT,
      work_key TEXT NOT NULL,
      reserved_tokens INTEGER NOT NULL CHECK (reserved_tokens >= 0),
      reported_tokens INTEGER NOT NULL DEFAULT 0 CHECK (reported_tokens >= 0),
      usage_state TEXT NOT NULL CHECK (usage_state IN ('reserved', 'reported', 'unknown')),
      created_at INTEGER NOT NULL,
      finished_at INTEGER
    );
    CREATE INDEX idx_deconstruction_attempts ON deconstruction_attempts(task_id, phase);
    CREATE TABLE deconstruction_notes (
      id TEXT PRIMARY KEY,
      task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id),
      unit_id TEXT NOT NULL UNIQUE,
      attempt_id TEXT NOT NULL,
      content_json TEXT NOT NULL,
      created_at INTEGER NOT NULL
    );
    CREATE TABLE deconstruction_syntheses (
      id TEXT PRIMARY KEY,
      task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id),
      through_ordinal INTEGER NOT NULL,
      previous_id TEXT,
      note_ids_json TEXT NOT NULL,
      content_json TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      UNIQUE (task_id, through_ordinal)
    );

    CREATE TABLE deconstruction_reports (
      id TEXT PRIMARY KEY,
      task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id),
      source_revision_id TEXT NOT NULL,
      kind TEXT NOT NULL CHECK (kind IN ('stage', 'final')),
      title TEXT NOT NULL,
      content TEXT NOT NULL,
      coverage_json TEXT NOT NULL,
      evidence_json TEXT NOT NULL DEFAULT '[]',
      created_at INTEGER NOT NULL
    );
    CREATE INDEX idx_deconstruction_reports ON deconstruction_reports(task_id, created_at DESC, id DESC);
    CREATE TRIGGER deconstruction_report_immutable BEFORE UPDATE ON deconstruction_reports
    BEGIN
      SELECT RAISE(ABORT, 'Deconstruction reports are immutable');
    END;

    ALTER TABLE ai_assistant_sessions ADD COLUMN deconstruction_task_id TEXT;
    CREATE INDEX idx_sessions_deconstruction ON ai_assistant_sessions(deconstruction_task_id);
  `,
}

/**
 * The existing index on task and ordinal finds a task's units, but the status would still have to
 * be read from each row. With status as second column, the units of a task lie grouped by status
 * and can be counted from the index alone.
 */
export const DECONSTRUCTION_SUMMARY_MIGRATION: Migration = {
  version: 148,
  name: 'deconstruction_summary',
  // The summary of a task counts its units by status.
  sql: `CREATE INDEX idx_deconstruction_units_status ON deconstruction_units(task_id, status)`,
}

/**
 * A grant is the whole triple, so one unit can be granted to several sessions of a task, but to
 * the same session once. The primary key ends with unit_id and can't be searched by it; the
 * separate index keeps the cascade from a deleted unit from scanning all grants. Notes need their
 * own index on task_id, since their existing keys cover just id and unit_id.
 */
export const DECONSTRUCTION_AGENTS_MIGRATION: Migration = {
  version: 149,
  name: 'deconstruction_agents',
  sql: `
    ALTER TABLE deconstruction_tasks ADD COLUMN agent_session_id TEXT;
    CREATE TABLE deconstruction_read_grants (
      task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
      session_id TEXT NOT NULL,
      unit_id TEXT NOT NULL REFERENCES deconstruction_units(id) ON DELETE CASCADE,
      PRIMARY KEY (task_id, session_id, unit_id)
    );
    CREATE INDEX idx_deconstruction_read_grants_unit ON deconstruction_read_grants(unit_id);
    CREATE INDEX idx_deconstruction_notes_task ON deconstruction_notes(task_id);
  `,
}

/**
 * A group_key is unique within its task, so planning the same group again collides instead of
 * doubling it, while two tasks may share a key. The note columns are nullable because a pending
 * group exists before its results. The members sit in unit_ids_json, out of reach of foreign keys:
 * deleting a unit leaves its id in the list.
 */
export const DECONSTRUCTION_READING_GROUPS_MIGRATION: Migration = {
  version: 151,
  name: 'deconstruction_reading_groups',
  sql: `
    CREATE TABLE deconstruction_reading_groups (
      id TEXT PRIMARY KEY,
      task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
      group_key TEXT NOT NULL,
      session_id TEXT NOT NULL,
      unit_ids_json TEXT NOT NULL,
      status TEXT NOT NULL DEFAULT 'pending' CHECK (status IN ('pending', 'completed')),
      note_id TEXT,
      notes_json TEXT,
      created_at INTEGER NOT NULL,
      UNIQUE (task_id, group_key)
    );
  `,
}

/**
 * With task_id as the primary key, a task has at most one staging row, and later content has to
 * update or replace it. Both JSON columns accept NULL, so either can be filled first.
 */
export const DECONSTRUCTION_DELIVERY_DRAFTS_MIGRATION: Migration = {
  version: 153,
  name: 'deconstruction_delivery_drafts',
  sql: `
    CREATE TABLE deconstruction_template_staging (
      task_id TEXT PRIMARY KEY REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
      report_json TEXT,
      content_json TEXT,
      updated_at INTEGER NOT NULL DEFAULT 0
    );
  `,
}

/**
 * Drops the column that version 153 creates, so that entry must keep creating it or this statement
 * fails. Staged reports are lost here, while content_json and updated_at stay in their rows.
 */
export const TEMPLATE_ONLY_STAGING_MIGRATION: Migration = {
  version: 154,
  name: 'template_only_staging',
  sql: `ALTER TABLE deconstruction_template_staging DROP COLUMN report_json`,
}

/**
 * Nullable because SQLite can't add a NOT NULL column without a default; acquisitions stored
 * before this version hold NULL.
 */
export const ACQUISITION_GUARDRAILS_MIGRATION: Migration = {
  version: 155,
  name: 'acquisition_guardrails',
  sql: `ALTER TABLE deconstruction_acquisitions ADD COLUMN source_revision_id TEXT`,
}

/**
 * Existing groups start with no draft and revision 0, so a reader must accept a NULL draft_json.
 * The default is what lets the NOT NULL counter be added to a filled table.
 */
export const DECONSTRUCTION_GROUP_DRAFTS_MIGRATION: Migration = {
  version: 165,
  name: 'deconstruction_group_drafts',
  sql: `
    ALTER TABLE deconstruction_reading_groups ADD COLUMN draft_json TEXT;
    ALTER TABLE deconstruction_reading_groups ADD COLUMN draft_revision INTEGER NOT NULL DEFAULT 0;
  `,
}

/**
 * Chapters acquired before this version read as whole chapters that were not truncated, through
 * the two defaults. Neither column has a CHECK, so the database accepts other values and the
 * writing code has to keep them valid.
 */
export const WEB_READING_PAGES_MIGRATION: Migration = {
  version: 182,
  name: 'web_reading_pages',
  sql: `
    ALTER TABLE deconstruction_acquired_chapters ADD COLUMN reading_unit TEXT NOT NULL DEFAULT 'chapter';
    ALTER TABLE deconstruction_acquired_chapters ADD COLUMN source_truncated INTEGER NOT NULL DEFAULT 0;
  `,
}

/** Books of which an earlier version had read a part: their conversations go on with them. */
export const EARLIER_READINGS_MIGRATION: Migration = {
  version: 208,
  name: 'earlier_readings',
  sql: `
    INSERT INTO research_run_owners (task_id, session_id, run_id, source_key, created_at, updated_at)
    SELECT t.id, s.id, '', coalesce('local:' || t.source_revision_id, 'web:' || a.original_url), t.created_at, t.updated_at
    FROM deconstruction_tasks t
    JOIN ai_assistant_sessions s ON s.id = t.agent_session_id AND s.scope_type = 'global'
    LEFT JOIN deconstruction_acquisitions a ON a.task_id = t.id
    WHERE t.deleted_at IS NULL AND t.report_revision_id IS NULL AND t.template_id IS NULL
      AND (t.source_revision_id IS NOT NULL OR a.original_url IS NOT NULL)
      AND t.id NOT IN (SELECT task_id FROM research_run_owners);
  `,
}
