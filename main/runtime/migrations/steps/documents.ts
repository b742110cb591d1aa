/*
 * Stores the documents an assistant session works on, from draft to candidate to the texts shown
 * before and after. Most tables hang on the session through cascading references, so deleting it
 * also clears drafts and, through them, their files, resources, receipts and candidates. The
 * domain operation receipts are the exception.
 */
import type { Migration } from '../migration.ts'

/**
 * A receipt is keyed by session and request hash, so the same edit sent again can be answered from
 * result_json instead of being applied twice. A candidate belongs to one tool call and records the
 * draft_revision it was made from, which tells whether the draft has moved on since.
 */
export const AGENT_DOCUMENT_WORKSPACE_MIGRATION: Migration = {
  version: 156,
  name: 'agent_document_workspace',
  sql: `
    CREATE TABLE agent_document_drafts (
      id TEXT PRIMARY KEY,
      session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      project_id TEXT REFERENCES projects(id) ON DELETE CASCADE,
      target_path TEXT NOT NULL,
      creation_directory TEXT,
      kind TEXT NOT NULL,
      format_version INTEGER NOT NULL CHECK (format_version > 0),
      operation TEXT NOT NULL CHECK (operation IN ('create', 'update', 'delete')),
      base_revision TEXT,
      content TEXT NOT NULL,
      revision TEXT NOT NULL,
      generation INTEGER NOT NULL CHECK (generation > 0),
      status TEXT NOT NULL DEFAULT 'editing' CHECK (status IN ('editing', 'committed', 'discarded')),
      commit_result_json TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
    CREATE INDEX agent_document_drafts_session ON agent_document_drafts(session_id, status, id);
    CREATE TABLE agent_document_draft_files (
      draft_id TEXT NOT NULL REFERENCES agent_document_drafts(id) ON DELETE CASCADE,
      relative_path TEXT NOT NULL,
      content TEXT NOT NULL,
      position INTEGER NOT NULL CHECK (position >= 0),
      PRIMARY KEY (draft_id, relative_path)
    );
    CREATE TABLE agent_document_draft_resources (
      draft_id TEXT NOT NULL REFERENCES agent_document_drafts(id) ON DELETE CASCADE,
      filename TEXT NOT NULL,
      content TEXT NOT NULL,
      PRIMARY KEY (draft_id, filename)
    );
    CREATE TABLE agent_document_edit_receipts (
      session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      request_hash TEXT NOT NULL,
      draft_id TEXT NOT NULL REFERENCES agent_document_drafts(id) ON DELETE CASCADE,
      revision TEXT NOT NULL,
      result_json TEXT NOT NULL,
      PRIMARY KEY (session_id, request_hash)
    );
    CREATE TABLE agent_document_candidates (
      tool_instance_id TEXT PRIMARY KEY REFERENCES ai_assistant_message_parts(id) ON DELETE CASCADE,
      draft_id TEXT NOT NULL REFERENCES agent_document_drafts(id) ON DELETE CASCADE,
      draft_revision TEXT NOT NULL,
      base_revision TEXT,
      content_hash TEXT NOT NULL,
      capability TEXT NOT NULL,
      needs_approval INTEGER NOT NULL CHECK (needs_approval IN (0, 1)),
      candidate_json TEXT NOT NULL,
      created_at INTEGER NOT NULL
    );
  `,
}

/**
 * The two indexes serve the cascade from a deleted draft: receipts and candidates have primary
 * keys that don't start with draft_id. Draft files and resources do, so they need none.
 */
export const DOCUMENT_REVIEW_SNAPSHOTS_MIGRATION: Migration = {
  version: 160,
  name: 'document_review_snapshots',
  sql: `
    CREATE TABLE agent_document_review_snapshots (
      tool_instance_id TEXT PRIMARY KEY REFERENCES ai_assistant_message_parts(id) ON DELETE CASCADE,
      before_text TEXT NOT NULL,
      after_text TEXT NOT NULL,
      char_count INTEGER NOT NULL
    );
    CREATE INDEX idx_agent_document_edit_receipts_draft ON agent_document_edit_receipts(draft_id);
    CREATE INDEX idx_agent_document_candidates_draft ON agent_document_candidates(draft_id);
  `,
}

/**
 * session_id has no foreign key, which is what lets a row survive its session. request_hash stays
 * outside the key: reusing an operation_id for a different request collides, and the stored hash
 * shows the difference.
 */
export const AGENT_DOMAIN_OPERATIONS_MIGRATION: Migration = {
  version: 163,
  name: 'agent_domain_operations',
  // These receipts keep an operation from running twice, so they also outlive their session.
  sql: `
    CREATE TABLE agent_domain_operations (
      session_id TEXT NOT NULL,
      tool_name TEXT NOT NULL,
      operation_id TEXT NOT NULL,
      request_hash TEXT NOT NULL,
      result_json TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      PRIMARY KEY (session_id, tool_name, operation_id)
    );
  `,
}

/**
 * AUTOINCREMENT never hands out a deleted id again, so an old id can't come to mean another
 * reference. Uniqueness compares the payload as text: the same JSON with its keys in another order
 * counts as new.
 */
export const AGENT_DOCUMENT_REFERENCES_MIGRATION: Migration = {
  version: 176,
  name: 'agent_document_references',
  sql: `
    CREATE TABLE agent_document_references (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      payload_json TEXT NOT NULL,
      UNIQUE (session_id, payload_json)
    );
  `,
}

/**
 * One row per path and session, so showing a newer revision must replace the row, not add one.
 */
export const AGENT_SHOWN_TEXTS_MIGRATION: Migration = {
  version: 188,
  name: 'agent_shown_texts',
  sql: `
    CREATE TABLE agent_shown_texts (
      session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      path TEXT NOT NULL,
      revision TEXT NOT NULL,
      shown_until INTEGER NOT NULL,
      calls_json TEXT NOT NULL CHECK (json_valid(calls_json)),
      PRIMARY KEY (session_id, path)
    );
  `,
}
