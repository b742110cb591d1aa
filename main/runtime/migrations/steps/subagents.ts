/*
 * Holds SQL steps for the record of helper sessions that a parent assistant session starts, of
 * their runs, and of the events and messages passed between them. ai_assistant_subagents has one
 * row per delegation; events and activations refer to it and are deleted with it. SQLite cannot
 * change a CHECK in place, so a new status or rule means creating a second table, copying,
 * dropping the old one and renaming. Such a copy must name every column added by earlier versions,
 * or its data is lost.
 */
import type { Migration } from '../migration.ts'

/**
 * Session and run ids are plain text without references, so deleting a session does not remove its
 * rows here. A row can exist before its child run is known, as child_run_id is nullable, and it
 * counts as 'running' unless told otherwise.
 */
export const SUBAGENT_RUNS_MIGRATION: Migration = {
  version: 52,
  name: 'subagent_runs',
  sql: `
    ALTER TABLE ai_assistant_sessions ADD COLUMN parent_session_id TEXT;
    CREATE TABLE ai_assistant_subagents (
      id TEXT PRIMARY KEY,
      parent_session_id TEXT NOT NULL,
      parent_run_id TEXT NOT NULL,
      parent_tool_call_id TEXT NOT NULL,
      child_session_id TEXT NOT NULL,
      child_run_id TEXT,
      status TEXT NOT NULL DEFAULT 'running' CHECK (status IN ('running', 'completed', 'error', 'cancelled')),
      label TEXT,
      instructions TEXT NOT NULL,
      result_text TEXT,
      error_message TEXT,
      created_at INTEGER NOT NULL,
      finished_at INTEGER
    );
  `,
}

/**
 * Rebuilds the table to admit 'interrupted'. The column lists of INSERT and SELECT pair up by
 * position and must stay in the same order. The event and activation tables do not exist yet at
 * this version, so the DROP cannot cascade into them; version 141 repeats the rebuild when they
 * do.
 */
export const SUBAGENT_INTERRUPTED_STATUS_MIGRATION: Migration = {
  version: 81,
  name: 'subagent_interrupted_status',
  sql: `
    CREATE TABLE ai_assistant_subagents_new (
      id TEXT PRIMARY KEY,
      parent_session_id TEXT NOT NULL,
      parent_run_id TEXT NOT NULL,
      parent_tool_call_id TEXT NOT NULL,
      child_session_id TEXT NOT NULL,
      child_run_id TEXT,
      status TEXT NOT NULL DEFAULT 'running'
        CHECK (status IN ('running', 'completed', 'error', 'cancelled', 'interrupted')),
      label TEXT,
      instructions TEXT NOT NULL,
      result_text TEXT,
      error_message TEXT,
      created_at INTEGER NOT NULL,
      finished_at INTEGER
    );
    INSERT INTO ai_assistant_subagents_new (
      id, parent_session_id, parent_run_id, parent_tool_call_id, child_session_id, child_run_id, status, label,
      instructions, result_text, error_message, created_at, finished_at
    )
    SELECT
      id, parent_session_id, parent_run_id, parent_tool_call_id, child_session_id, child_run_id, status, label,
      instructions, result_text, error_message, created_at, finished_at
    FROM ai_assistant_subagents;
    DROP TABLE ai_assistant_subagents;
    ALTER TABLE ai_assistant_subagents_new RENAME TO ai_assistant_subagents;
    CREATE INDEX IF NOT EXISTS ix_subagents_parent_run ON ai_assistant_subagents(parent_run_id, status);
  `,
}

/**
 * AUTOINCREMENT never hands out a sequence number again, even after the newest event is deleted,
 * so a reader may remember the last number seen and ask for higher ones. event_id rejects a second
 * copy of the same event. 'running' is not accepted as a status, since these rows record an end.
 */
export const SUBAGENT_TERMINAL_EVENTS_MIGRATION: Migration = {
  version: 135,
  name: 'subagent_terminal_events',
  sql: `
    CREATE TABLE ai_assistant_subagent_events (
      sequence INTEGER PRIMARY KEY AUTOINCREMENT,
      event_id TEXT NOT NULL UNIQUE,
      subagent_id TEXT NOT NULL REFERENCES ai_assistant_subagents(id) ON DELETE CASCADE,
      parent_session_id TEXT NOT NULL,
      parent_run_id TEXT NOT NULL,
      child_session_id TEXT NOT NULL,
      child_run_id TEXT,
      status TEXT NOT NULL CHECK (status IN ('completed', 'error', 'cancelled', 'interrupted')),
      created_at INTEGER NOT NULL
    );
  `,
}

/**
 * Existing events get null in all four columns. parent_disposition takes any text here, but
 * version 140 copies it into a column limited to three values, and another value would make that
 * copy fail.
 */
export const SUBAGENT_EVENT_DELIVERY_MIGRATION: Migration = {
  version: 137,
  name: 'subagent_event_delivery',
  sql: `
    ALTER TABLE ai_assistant_subagent_events ADD COLUMN first_prepared_run_id TEXT;
    ALTER TABLE ai_assistant_subagent_events ADD COLUMN first_prepared_request INTEGER;
    ALTER TABLE ai_assistant_subagent_events ADD COLUMN parent_disposition TEXT;
    ALTER TABLE ai_assistant_subagent_events ADD COLUMN disposition_run_id TEXT;
  `,
}

/**
 * One value per delegation, so a later run's delivery replaces the earlier one. Version 142 gives
 * events a column of their own for it.
 */
export const SUBAGENT_DELIVERY_MIGRATION: Migration = {
  version: 138,
  name: 'subagent_delivery',
  sql: `ALTER TABLE ai_assistant_subagents ADD COLUMN delivery_json TEXT`,
}

/**
 * Numbers the runs of one helper from 1. If R1 is activation 1 and R2 activation 2, a third run
 * cannot claim 2 again, though the table would accept a gap such as 4. A child run belongs to one
 * activation only. Version 209 adds number 1 for helpers that have no row here.
 */
export const SUBAGENT_ACTIVATIONS_MIGRATION: Migration = {
  version: 139,
  name: 'subagent_activations',
  sql: `
    CREATE TABLE ai_assistant_subagent_activations (
      child_run_id TEXT PRIMARY KEY,
      subagent_id TEXT NOT NULL REFERENCES ai_assistant_subagents(id) ON DELETE CASCADE,
      parent_run_id TEXT NOT NULL,
      activation INTEGER NOT NULL CHECK (activation > 0),
      UNIQUE (subagent_id, activation)
    );
  `,
}

/**
 * Copied rows name no kind, so they become 'terminal', and their old non-null status satisfies
 * that branch. The IS NOT NULL tests matter because SQLite accepts a CHECK that yields NULL: a
 * null activation would otherwise slip past activation > 0. The copy sets the new counter only to
 * the highest sequence copied. If 9 was issued but 8 and 9 were deleted, it stands at 7 until the
 * UPDATE raises it to 9, so 10 comes next. This must precede the DROP, which removes the old
 * counter; the rename carries the new one along.
 */
export const SUBAGENT_MAILBOX_MIGRATION: Migration = {
  version: 140,
  name: 'subagent_mailbox',
  sql: `
    CREATE TABLE ai_assistant_subagent_events_new (
      sequence INTEGER PRIMARY KEY AUTOINCREMENT,
      event_id TEXT NOT NULL UNIQUE,
      subagent_id TEXT NOT NULL REFERENCES ai_assistant_subagents(id) ON DELETE CASCADE,
      parent_session_id TEXT NOT NULL,
      parent_run_id TEXT NOT NULL,
      child_session_id TEXT NOT NULL,
      child_run_id TEXT,
      status TEXT,
      created_at INTEGER NOT NULL,
      first_prepared_run_id TEXT,
      first_prepared_request INTEGER,
      parent_disposition TEXT
        CHECK (parent_disposition IS NULL OR parent_disposition IN ('integrated', 'needs_followup', 'rejected')),
      disposition_run_id TEXT,
      kind TEXT NOT NULL DEFAULT 'terminal' CHECK (kind IN ('terminal', 'message', 'question', 'reply')),
      sender_session_id TEXT,
      recipient_session_id TEXT,
      sender_run_id TEXT,
      activation INTEGER,
      content TEXT,
      reply_to TEXT,
      handled_run_id TEXT,
      closed_reason TEXT CHECK (closed_reason IS NULL OR closed_reason = 'activation_ended'),
      CHECK (
        (
          kind = 'terminal' AND status IS NOT NULL
          AND status IN ('completed', 'error', 'cancelled', 'interrupted')
        ) OR (
          kind <> 'terminal' AND status IS NULL AND sender_session_id IS NOT NULL
          AND recipient_session_id IS NOT NULL AND sender_run_id IS NOT NULL
          AND activation IS NOT NULL AND activation > 0
          AND content IS NOT NULL AND length(content) BETWEEN 1 AND 2000
        )
      )
    );
    INSERT INTO ai_assistant_subagent_events_new (
      sequence, event_id, subagent_id, parent_session_id, parent_run_id, child_session_id, child_run_id, status,
      created_at, first_prepared_run_id, first_prepared_request, parent_disposition, disposition_run_id
    )
    SELECT
      sequence, event_id, subagent_id, parent_session_id, parent_run_id, child_session_id, child_run_id, status,
      created_at, first_prepared_run_id, first_prepared_request, parent_disposition, disposition_run_id
    FROM ai_assistant_subagent_events;

    -- A number once issued never comes back, even when its event was deleted before this copy.
    INSERT INTO sqlite_sequence (name, seq)
    SELECT 'ai_assistant_subagent_events_new', seq FROM sqlite_sequence
    WHERE name = 'ai_assistant_subagent_events'
      AND NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = 'ai_assistant_subagent_events_new');
    UPDATE sqlite_sequence
    SET seq = max(seq, coalesce((SELECT seq FROM sqlite_sequence WHERE name = 'ai_assistant_subagent_events'), 0))
    WHERE name = 'ai_assistant_subagent_events_new';

    DROP TABLE ai_assistant_subagent_events;
    ALTER TABLE ai_assistant_subagent_events_new RENAME TO ai_assistant_subagent_events;
    CREATE INDEX ix_subagent_events_parent_cursor
      ON ai_assistant_subagent_events(parent_session_id, parent_run_id, sequence);
    CREATE INDEX ix_subagent_events_pending
      ON ai_assistant_subagent_events(parent_session_id, parent_disposition, sequence);
    CREATE INDEX ix_subagent_mailbox_pending
      ON ai_assistant_subagent_events(recipient_session_id, handled_run_id, sequence);
  `,
}

export const SUBAGENT_WAITING_PARENT_MIGRATION: Migration = {
  version: 141,
  name: 'subagent_waiting_parent',
  requiresForeignKeysOff: true,
  sql: `
    CREATE TABLE ai_assistant_subagents_new (
      id TEXT PRIMARY KEY,
      parent_session_id TEXT NOT NULL,
      parent_run_id TEXT NOT NULL,
      parent_tool_call_id TEXT NOT NULL,
      child_session_id TEXT NOT NULL,
      child_run_id TEXT,
      status TEXT NOT NULL DEFAULT 'running'
        CHECK (status IN ('running', 'waiting_parent', 'completed', 'error', 'cancelled', 'interrupted')),
      label TEXT,
      instructions TEXT NOT NULL,
      result_text TEXT,
      error_message TEXT,
      created_at INTEGER NOT NULL,
      finished_at INTEGER,
      delivery_json TEXT
    );
    INSERT INTO ai_assistant_subagents_new (
      id, parent_session_id, parent_run_id, parent_tool_call_id, child_session_id, child_run_id, status, label,
      instructions, result_text, error_message, created_at, finished_at, delivery_json
    )
    SELECT
      id, parent_session_id, parent_run_id, parent_tool_call_id, child_session_id, child_run_id, status, label,
      instructions, result_text, error_message, created_at, finished_at, delivery_json
    FROM ai_assistant_subagents;
    DROP TABLE ai_assistant_subagents;
    ALTER TABLE ai_assistant_subagents_new RENAME TO ai_assistant_subagents;
    CREATE INDEX ix_subagents_parent_run ON ai_assistant_subagents(parent_run_id, status);
  `,
}

/**
 * active_parent_run_id starts as the original parent run; it has no default, so rows inserted
 * later must supply it or hold null. In the delivery copy both the helper and the child run must
 * match: if the helper's row now names run R2, its event for R2 receives the delivery and the one
 * for R1 gets null. A null child_run_id matches nothing. Messages, questions and replies are left
 * out.
 */
export const SUBAGENT_AUTHORIZATION_MIGRATION: Migration = {
  version: 142,
  name: 'subagent_authorization',
  sql: `
    ALTER TABLE ai_assistant_subagents ADD COLUMN authorization_json TEXT;
    ALTER TABLE ai_assistant_subagents ADD COLUMN termination_reason TEXT;
    ALTER TABLE ai_assistant_subagents ADD COLUMN active_parent_run_id TEXT;
    UPDATE ai_assistant_subagents SET active_parent_run_id = parent_run_id;
    ALTER TABLE ai_assistant_subagent_activations ADD COLUMN followup_kind TEXT;
    ALTER TABLE ai_assistant_subagent_events ADD COLUMN delivery_json TEXT;
    -- A delegation keeps only its latest delivery; it belongs to the events of that child run alone.
    UPDATE ai_assistant_subagent_events SET delivery_json = (
      SELECT subagent.delivery_json FROM ai_assistant_subagents subagent
      WHERE subagent.id = ai_assistant_subagent_events.subagent_id
        AND subagent.child_run_id = ai_assistant_subagent_events.child_run_id
    )
    WHERE kind = 'terminal';
  `,
}

/**
 * The index yields one helper's events in sequence order without a sort. Those of version 140
 * start with a session id and do not help there. It also spares a full scan when deleting a helper
 * cascades to its events.
 */
export const SUBAGENT_TRANSPORT_ACK_MIGRATION: Migration = {
  version: 168,
  name: 'subagent_transport_ack',
  sql: `
    ALTER TABLE ai_assistant_subagent_events ADD COLUMN transport_ack_run_id TEXT;
    CREATE INDEX ix_subagent_events_subagent ON ai_assistant_subagent_events(subagent_id, sequence);
  `,
}

/** Helpers from before their runs were counted: each had one, by which it is found. */
export const EARLIER_HELPERS_MIGRATION: Migration = {
  version: 209,
  name: 'earlier_helpers',
  sql: `
    INSERT OR IGNORE INTO ai_assistant_subagent_activations (child_run_id, subagent_id, parent_run_id, activation)
    SELECT child_run_id, id, parent_run_id, 1 FROM ai_assistant_subagents
    WHERE child_run_id IS NOT NULL AND id NOT IN (SELECT subagent_id FROM ai_assistant_subagent_activations);
  `,
}
