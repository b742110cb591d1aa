/*
 * Lays out the storage for hosted batches as plain data: SQL under a version number. A batch
 * belongs to a project, a unit to a batch and an attempt to a unit, so with foreign keys enforced
 * the deletion of a project clears the whole chain. Later steps extend these tables and the
 * assistant sessions, and settle notifications. The order of versions matters, since 96 alters
 * tables that 95 creates.
 */
import type { Migration } from '../migration.ts'

/**
 * The partial unique index lets a project have one batch with active_slot = 1. Rows where it is
 * NULL lie outside the index, so a project may have as many of those as it likes; a batch has to
 * give up the slot before another can take it. A CHECK passes on NULL, so pause_reason and outcome
 * may stay empty until there is something to record. A unit's place in its batch and an attempt's
 * number within its unit can each be used once.
 */
export const HOSTED_BATCH_LEDGER_MIGRATION: Migration = {
  version: 95,
  name: 'hosted_batch_ledger',
  sql: `
    CREATE TABLE IF NOT EXISTS hosted_batches (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      origin_session_id TEXT,
      origin_run_id TEXT,
      launch_tool_instance_id TEXT,
      approved_plan_hash TEXT NOT NULL,
      status TEXT NOT NULL
        CHECK (status IN ('running', 'pausing', 'paused', 'cancelling', 'cancelled', 'completed')),
      active_slot INTEGER,
      pause_reason TEXT CHECK (pause_reason IN ('blocked', 'unit_failed', 'interrupted', 'author_paused')),
      pause_message TEXT,
      plan_snapshot_json TEXT NOT NULL,
      provider_id TEXT NOT NULL,
      model_id TEXT NOT NULL,
      suspended_during_run INTEGER NOT NULL DEFAULT 0,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      finished_at INTEGER
    );
    CREATE UNIQUE INDEX IF NOT EXISTS ux_hosted_batches_active_per_project ON hosted_batches(project_id, active_slot)
      WHERE active_slot = 1;
    CREATE INDEX IF NOT EXISTS idx_hosted_batches_project_recent ON hosted_batches(project_id, finished_at DESC);

    CREATE TABLE IF NOT EXISTS hosted_batch_units (
      id TEXT PRIMARY KEY,
      batch_id TEXT NOT NULL REFERENCES hosted_batches(id) ON DELETE CASCADE,
      chapter_id TEXT NOT NULL,
      unit_index INTEGER NOT NULL,
      status TEXT NOT NULL
        CHECK (status IN ('pending', 'running', 'prose_committed', 'synced', 'blocked', 'failed')),
      blocker_message TEXT,
      resume_note TEXT,
      word_count INTEGER,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      UNIQUE (batch_id, unit_index)
    );
    CREATE INDEX IF NOT EXISTS idx_hosted_batch_units_chapter ON hosted_batch_units(chapter_id);

    CREATE TABLE IF NOT EXISTS hosted_batch_unit_attempts (
      id TEXT PRIMARY KEY,
      unit_id TEXT NOT NULL REFERENCES hosted_batch_units(id) ON DELETE CASCADE,
      attempt_index INTEGER NOT NULL,
      mode TEXT NOT NULL CHECK (mode IN ('full', 'sync_only')),
      child_session_id TEXT,
      child_run_id TEXT,
      provider_id TEXT,
      model_id TEXT,
      injected_resume_note TEXT,
      outcome TEXT CHECK (outcome IN ('completed', 'failed', 'aborted', 'blocked')),
      prose_committed INTEGER NOT NULL DEFAULT 0,
      synced INTEGER NOT NULL DEFAULT 0,
      failure_class TEXT,
      failure_detail TEXT,
      started_at INTEGER,
      finished_at INTEGER,
      UNIQUE (unit_id, attempt_index)
    );
  `,
}

/**
 * SQLite adds a NOT NULL column only with a default other than NULL; with 0, existing units and
 * attempts start in the same epoch. The index on sessions holds just those that name a batch, so a
 * query has to exclude NULL to use it.
 */
export const HOSTED_BATCH_UNIT_HANDOFF_NOTE_MIGRATION: Migration = {
  version: 96,
  name: 'hosted_batch_unit_handoff_note',
  sql: `
    ALTER TABLE hosted_batch_units ADD COLUMN handoff_note TEXT;
    ALTER TABLE hosted_batch_units ADD COLUMN budget_epoch INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE hosted_batch_unit_attempts ADD COLUMN budget_epoch INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE ai_assistant_sessions ADD COLUMN hosted_batch_id TEXT;
    CREATE INDEX IF NOT EXISTS idx_ai_assistant_sessions_hosted_batch ON ai_assistant_sessions(hosted_batch_id)
      WHERE hosted_batch_id IS NOT NULL;
  `,
}

/** Nobody goes on with a batch any more, so none waits for its author. */
export const NO_WAITING_BATCHES_MIGRATION: Migration = {
  version: 207,
  name: 'no_waiting_hosted_batches',
  sql: `
    UPDATE notifications SET outcome = 'cancelled', attention = 'silent'
    WHERE kind = 'hosted-batch' AND outcome NOT IN ('completed', 'completed_review_pending');
  `,
}
