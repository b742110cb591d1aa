/*
 * Declares the schema steps behind AI conversations: sessions, their runs and messages, the parts
 * of a message, summaries of earlier parts, and records kept beside them. Each step is plain data,
 * a version and a name with the SQL to execute, and nothing runs here. The steps build on one
 * another and need ascending order, since later ones alter, copy or drop what earlier ones added.
 * Two rebuild a whole table and ask for foreign keys to be off. Most only change the schema, but
 * some of the later ones also rewrite stored rows, so that old conversations fit what the new
 * columns expect.
 */
import type { Migration } from '../migration.ts'

/**
 * IF EXISTS lets the step pass where the table was never made. Where it is there, its rows are
 * lost with it.
 */
export const DROP_AGENT_TASK_STAGING_MIGRATION: Migration = {
  version: 33,
  name: 'drop_agent_task_staging',
  sql: `DROP TABLE IF EXISTS agent_task_staging`,
}

/**
 * SQLite adds a NOT NULL column only with a default that is not NULL, so sessions already stored
 * become 'manual'; their other new columns read NULL. The status of a tool call has no CHECK,
 * unlike approval_mode, so the database accepts any text there.
 */
export const ASSISTANT_TOOL_CALLS_AND_PLAN_MIGRATION: Migration = {
  version: 34,
  name: 'assistant_tool_calls_and_plan',
  sql: `
    ALTER TABLE ai_assistant_sessions ADD COLUMN approval_mode TEXT NOT NULL DEFAULT 'manual'
      CHECK (approval_mode IN ('manual', 'auto'));
    ALTER TABLE ai_assistant_sessions ADD COLUMN active_command TEXT;
    ALTER TABLE ai_assistant_sessions ADD COLUMN active_command_project_id TEXT;
    ALTER TABLE ai_assistant_sessions ADD COLUMN active_plan_json TEXT;
    ALTER TABLE ai_assistant_sessions ADD COLUMN active_plan_chapter_id TEXT;
    CREATE TABLE ai_assistant_tool_calls (
      id TEXT PRIMARY KEY,
      session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      tool_name TEXT NOT NULL,
      arguments_json TEXT NOT NULL,
      result_json TEXT,
      status TEXT NOT NULL,
      created_at INTEGER NOT NULL
    );
  `,
}

/**
 * The partial unique index allows a session one run that is 'running' or 'waiting_user', beside
 * any number of ended ones; a second active run fails until the first changes its status. Deleting
 * a run removes its events and tool calls, but messages stay with run_id NULL. An event's sequence
 * can be used once within its run. The guard table can hold only the row with id 1. While its
 * is_open is 0, the trigger aborts an UPDATE of context items; inserting and deleting are not
 * covered by it.
 */
export const DURABLE_ASSISTANT_RUNS_MIGRATION: Migration = {
  version: 39,
  name: 'durable_assistant_runs',
  sql: `
    CREATE TABLE ai_assistant_runs (
      id TEXT PRIMARY KEY,
      session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      turn_sequence INTEGER NOT NULL,
      status TEXT NOT NULL
        CHECK (status IN ('running', 'waiting_user', 'completed', 'error', 'cancelled', 'interrupted')),
      provider_id TEXT NOT NULL,
      model_id TEXT NOT NULL,
      api_mode TEXT NOT NULL DEFAULT 'chat_completions' CHECK (api_mode IN ('chat_completions', 'responses')),
      active_task_id TEXT,
      waiting_interaction_kind TEXT
        CHECK (waiting_interaction_kind IS NULL OR waiting_interaction_kind IN ('approval', 'ask')),
      last_event_sequence INTEGER NOT NULL DEFAULT 0 CHECK (last_event_sequence >= 0),
      error_code TEXT,
      error_message TEXT,
      input_tokens INTEGER,
      output_tokens INTEGER,
      cached_input_tokens INTEGER,
      tool_bundle_hash TEXT,
      context_lineage_id TEXT,
      context_revision INTEGER,
      prefix_hash TEXT,
      started_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      finished_at INTEGER
    );
    CREATE UNIQUE INDEX ux_ai_assistant_runs_one_active_per_session ON ai_assistant_runs(session_id)
      WHERE status IN ('running', 'waiting_user');
    CREATE INDEX idx_ai_assistant_runs_session_turn ON ai_assistant_runs(session_id, turn_sequence);
    CREATE INDEX idx_ai_assistant_runs_status ON ai_assistant_runs(status);

    CREATE TABLE ai_assistant_run_events (
      run_id TEXT NOT NULL REFERENCES ai_assistant_runs(id) ON DELETE CASCADE,
      sequence INTEGER NOT NULL,
      event_type TEXT NOT NULL,
      payload_json TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      PRIMARY KEY (run_id, sequence)
    );
    CREATE INDEX idx_ai_assistant_run_events_type ON ai_assistant_run_events(run_id, event_type, sequence);

    ALTER TABLE ai_assistant_sessions ADD COLUMN last_seen_terminal_run_id TEXT;
    ALTER TABLE ai_assistant_messages ADD COLUMN run_id TEXT REFERENCES ai_assistant_runs(id) ON DELETE SET NULL;
    ALTER TABLE ai_assistant_messages ADD COLUMN content_hash TEXT NOT NULL DEFAULT '';
    CREATE INDEX idx_ai_assistant_messages_run ON ai_assistant_messages(run_id);
    ALTER TABLE ai_assistant_tool_calls ADD COLUMN run_id TEXT REFERENCES ai_assistant_runs(id) ON DELETE CASCADE;

    CREATE TABLE ai_assistant_context_lineages (
      id TEXT PRIMARY KEY,
      session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      created_at INTEGER NOT NULL
    );
    CREATE TABLE ai_assistant_context_items (
      lineage_id TEXT NOT NULL REFERENCES ai_assistant_context_lineages(id) ON DELETE CASCADE,
      position INTEGER NOT NULL,
      item_json TEXT NOT NULL,
      PRIMARY KEY (lineage_id, position)
    );
    CREATE TABLE ai_assistant_context_guard (
      id INTEGER PRIMARY KEY CHECK (id = 1),
      is_open INTEGER NOT NULL
    );
    INSERT INTO ai_assistant_context_guard (id, is_open) VALUES (1, 0);
    CREATE TRIGGER ai_assistant_context_items_guard BEFORE UPDATE ON ai_assistant_context_items
    WHEN (SELECT is_open FROM ai_assistant_context_guard) = 0
    BEGIN
      SELECT RAISE(ABORT, 'Context items are immutable');
    END;
  `,
}

/**
 * Sessions already stored read NULL here. The rebuild in version 110 names this column in its
 * copy; left out there, the values would be lost.
 */
export const AI_ASSISTANT_SESSION_PINNED_MIGRATION: Migration = {
  version: 48,
  name: 'ai_assistant_session_pinned',
  sql: `ALTER TABLE ai_assistant_sessions ADD COLUMN pinned_at INTEGER`,
}

/**
 * Both columns are NULL for sessions already stored, and version 206 later fills them from the
 * latest run where model_provider_id is still NULL. They carry no foreign key, so a session can go
 * on naming a provider that has been removed.
 */
export const AI_ASSISTANT_SESSION_MODEL_MIGRATION: Migration = {
  version: 51,
  name: 'ai_assistant_session_model',
  sql: `
    ALTER TABLE ai_assistant_sessions ADD COLUMN model_provider_id TEXT;
    ALTER TABLE ai_assistant_sessions ADD COLUMN model_id TEXT;
  `,
}

/**
 * No json_valid check guards this column, unlike payload_json in version 87, so whoever reads it
 * must be ready for text that does not parse, and for NULL in older runs.
 */
export const AI_ASSISTANT_RUN_TURN_CONTEXT_MIGRATION: Migration = {
  version: 55,
  name: 'ai_assistant_run_turn_context',
  sql: `ALTER TABLE ai_assistant_runs ADD COLUMN turn_context_json TEXT`,
}

/**
 * Version 89 drops this column again, and DROP COLUMN fails on a column that is not there. A
 * database coming from below 77 therefore still needs this step.
 */
export const ASSISTANT_SUMMARY_CUTOFF_MIGRATION: Migration = {
  version: 77,
  name: 'assistant_summary_cutoff',
  sql: `ALTER TABLE ai_assistant_sessions ADD COLUMN summary_covers_until_message_id TEXT`,
}

/**
 * There is no foreign key, so the id can outlast its message. Version 89 copies the column into
 * the rebuilt table, and version 203 fills it for some runs where it is NULL.
 */
export const ASSISTANT_RUN_USER_MESSAGE_MIGRATION: Migration = {
  version: 78,
  name: 'assistant_run_user_message',
  sql: `ALTER TABLE ai_assistant_runs ADD COLUMN user_message_id TEXT`,
}

/**
 * NULL for every session already stored; version 110 carries the value over by name.
 */
export const ASSISTANT_SESSION_REVOKED_MIGRATION: Migration = {
  version: 84,
  name: 'assistant_session_revoked',
  sql: `ALTER TABLE ai_assistant_sessions ADD COLUMN revoked_at INTEGER`,
}

/**
 * A part has its place in the conversation by ordinal, which must be unique within the session;
 * versions 203 and 211 renumber in two passes because of that. The tool index lets a
 * provider_call_id recur in another step of a run, but not twice in one step. When a run is
 * deleted its parts stay with run_id NULL and leave that index. Receipts have no foreign key and
 * so outlive their run. The IF NOT EXISTS clauses tolerate tables that are already there, but
 * adding last_step_sequence fails if the column exists.
 */
export const ASSISTANT_MESSAGE_PARTS_MIGRATION: Migration = {
  version: 87,
  name: 'assistant_message_parts',
  sql: `
    CREATE TABLE IF NOT EXISTS ai_assistant_message_parts (
      id TEXT PRIMARY KEY,
      session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      message_id TEXT NOT NULL REFERENCES ai_assistant_messages(id) ON DELETE CASCADE,
      run_id TEXT REFERENCES ai_assistant_runs(id) ON DELETE SET NULL,
      turn_sequence INTEGER NOT NULL DEFAULT 0,
      step_sequence INTEGER NOT NULL DEFAULT 0,
      part_sequence INTEGER NOT NULL DEFAULT 0,
      ordinal INTEGER NOT NULL,
      kind TEXT NOT NULL,
      tool_name TEXT,
      provider_call_id TEXT,
      lifecycle_status TEXT,
      effect_class TEXT,
      execution_outcome TEXT,
      interaction_kind TEXT,
      interaction_json TEXT,
      payload_json TEXT NOT NULL CHECK (json_valid(payload_json)),
      result_preview TEXT,
      provider_payload_json TEXT,
      provider_identity_json TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      UNIQUE (session_id, ordinal)
    );
    CREATE UNIQUE INDEX IF NOT EXISTS ux_ai_assistant_message_parts_tool_instance
      ON ai_assistant_message_parts(run_id, step_sequence, provider_call_id)
      WHERE kind = 'tool' AND run_id IS NOT NULL AND provider_call_id IS NOT NULL;
    CREATE INDEX IF NOT EXISTS idx_ai_assistant_message_parts_message
      ON ai_assistant_message_parts(message_id, part_sequence);
    CREATE INDEX IF NOT EXISTS idx_ai_assistant_message_parts_session_ordinal
      ON ai_assistant_message_parts(session_id, ordinal);
    CREATE INDEX IF NOT EXISTS idx_ai_assistant_message_parts_run
      ON ai_assistant_message_parts(run_id, step_sequence, part_sequence);

    ALTER TABLE ai_assistant_runs ADD COLUMN last_step_sequence INTEGER NOT NULL DEFAULT 0;

    CREATE TABLE IF NOT EXISTS tool_write_receipts (
      tool_instance_id TEXT PRIMARY KEY,
      run_id TEXT,
      tool_name TEXT NOT NULL,
      receipt_json TEXT NOT NULL CHECK (json_valid(receipt_json)),
      created_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_tool_write_receipts_run ON tool_write_receipts(run_id);
  `,
}

/**
 * covers_through_ordinal counts in the ordinals of ai_assistant_message_parts, without a foreign
 * key to hold them together. Whatever renumbers parts must therefore shift or delete the
 * checkpoints too, as versions 211 and 203 do. The index gives a session's newest checkpoint
 * first.
 */
export const ASSISTANT_COMPACTION_CHECKPOINTS_MIGRATION: Migration = {
  version: 88,
  name: 'assistant_compaction_checkpoints',
  sql: `
    CREATE TABLE IF NOT EXISTS ai_assistant_compaction_checkpoints (
      id TEXT PRIMARY KEY,
      session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      covers_through_ordinal INTEGER NOT NULL,
      summary TEXT NOT NULL,
      source_hash TEXT NOT NULL,
      compiler_version INTEGER NOT NULL,
      summary_prompt_version INTEGER NOT NULL,
      created_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_ai_assistant_compaction_checkpoints_session
      ON ai_assistant_compaction_checkpoints(session_id, created_at DESC);
  `,
}

/**
 * The runs table is rebuilt to lose context_lineage_id, context_revision and prefix_hash. With
 * foreign keys on, dropping the old table would first delete its rows, which would cascade to the
 * run events and clear run_id in messages and parts. References in other tables go by name and fit
 * again once the new table takes the old one. The copy names its columns because their order
 * differs, and a column missing from either list would lose its data. Indexes vanish with the old
 * table, so they are created after the drop, when their names are free.
 */
export const DROP_ASSISTANT_CONTEXT_LINEAGE_MIGRATION: Migration = {
  version: 89,
  name: 'drop_assistant_context_lineage',
  requiresForeignKeysOff: true,
  sql: `
    -- Tool calls refer to runs, and a trigger on the context items consults the guard table.
    DROP TABLE IF EXISTS ai_assistant_tool_calls;
    DROP TABLE IF EXISTS ai_assistant_context_items;
    DROP TABLE IF EXISTS ai_assistant_context_lineages;
    DROP TABLE IF EXISTS ai_assistant_context_guard;

    CREATE TABLE ai_assistant_runs_new (
      id TEXT PRIMARY KEY,
      session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      turn_sequence INTEGER NOT NULL,
      status TEXT NOT NULL
        CHECK (status IN ('running', 'waiting_user', 'completed', 'error', 'cancelled', 'interrupted')),
      provider_id TEXT NOT NULL,
      model_id TEXT NOT NULL,
      api_mode TEXT NOT NULL DEFAULT 'chat_completions' CHECK (api_mode IN ('chat_completions', 'responses')),
      user_message_id TEXT,
      active_task_id TEXT,
      waiting_interaction_kind TEXT
        CHECK (waiting_interaction_kind IS NULL OR waiting_interaction_kind IN ('approval', 'ask')),
      last_event_sequence INTEGER NOT NULL DEFAULT 0 CHECK (last_event_sequence >= 0),
      last_step_sequence INTEGER NOT NULL DEFAULT 0,
      error_code TEXT,
      error_message TEXT,
      input_tokens INTEGER,
      output_tokens INTEGER,
      cached_input_tokens INTEGER,
      tool_bundle_hash TEXT,
      turn_context_json TEXT,
      started_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      finished_at INTEGER
    );
    INSERT INTO ai_assistant_runs_new (
      id, session_id, turn_sequence, status, provider_id, model_id, api_mode, user_message_id, active_task_id,
      waiting_interaction_kind, last_event_sequence, last_step_sequence, error_code, error_message, input_tokens,
      output_tokens, cached_input_tokens, tool_bundle_hash, turn_context_json, started_at, updated_at, finished_at
    )
    SELECT
      id, session_id, turn_sequence, status, provider_id, model_id, api_mode, user_message_id, active_task_id,
      waiting_interaction_kind, last_event_sequence, last_step_sequence, error_code, error_message, input_tokens,
      output_tokens, cached_input_tokens, tool_bundle_hash, turn_context_json, started_at, updated_at, finished_at
    FROM ai_assistant_runs;
    DROP TABLE ai_assistant_runs;
    ALTER TABLE ai_assistant_runs_new RENAME TO ai_assistant_runs;
    CREATE UNIQUE INDEX IF NOT EXISTS ux_ai_assistant_runs_one_active_per_session ON ai_assistant_runs(session_id)
      WHERE status IN ('running', 'waiting_user');
    CREATE INDEX IF NOT EXISTS idx_ai_assistant_runs_session_turn ON ai_assistant_runs(session_id, turn_sequence);
    CREATE INDEX IF NOT EXISTS idx_ai_assistant_runs_status ON ai_assistant_runs(status);

    ALTER TABLE ai_assistant_messages DROP COLUMN parts_json;
    ALTER TABLE ai_assistant_sessions DROP COLUMN latest_summary;
    ALTER TABLE ai_assistant_sessions DROP COLUMN summary_covers_until_message_id;
  `,
}

/**
 * A session can have one brief at most, yet any number of briefs may have no session, since SQLite
 * treats NULLs as distinct under UNIQUE. Neither id is a foreign key, so a brief stays when its
 * session or project is deleted. The index holds only briefs with a consumed_project_id.
 */
export const PITCH_BRIEFS_MIGRATION: Migration = {
  version: 97,
  name: 'pitch_briefs',
  sql: `
    CREATE TABLE IF NOT EXISTS pitch_briefs (
      id TEXT PRIMARY KEY,
      session_id TEXT UNIQUE,
      sections_json TEXT NOT NULL,
      consumed_project_id TEXT,
      consumed_snapshot_json TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_pitch_briefs_consumed_project ON pitch_briefs(consumed_project_id)
      WHERE consumed_project_id IS NOT NULL;
  `,
}

/**
 * Neither table has foreign keys, so these records remain when the run, chapter or attempt they
 * name is gone. The second index contains only attempts whose status is exactly 'started', which
 * keeps finding them cheap however many have ended; a row leaves it as soon as its status changes.
 */
export const GENERATION_ATTEMPTS_MIGRATION: Migration = {
  version: 98,
  name: 'generation_attempts',
  sql: `
    CREATE TABLE IF NOT EXISTS ai_generation_attempts (
      id TEXT PRIMARY KEY,
      batch_id TEXT NOT NULL,
      candidate_id TEXT NOT NULL,
      surface TEXT NOT NULL,
      anchor_instance_id TEXT,
      run_id TEXT,
      step_sequence INTEGER,
      provider_id TEXT NOT NULL,
      model_id TEXT NOT NULL,
      api_mode TEXT NOT NULL,
      variation_hint TEXT,
      status TEXT NOT NULL,
      input_tokens INTEGER NOT NULL DEFAULT 0,
      output_tokens INTEGER NOT NULL DEFAULT 0,
      error_code TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      settled_at INTEGER
    );
    CREATE INDEX IF NOT EXISTS idx_ai_generation_attempts_batch ON ai_generation_attempts(batch_id);
    CREATE INDEX IF NOT EXISTS idx_ai_generation_attempts_started ON ai_generation_attempts(status)
      WHERE status = 'started';

    CREATE TABLE IF NOT EXISTS fork_selection_receipts (
      id TEXT PRIMARY KEY,
      anchor_instance_id TEXT NOT NULL,
      attempt_id TEXT NOT NULL,
      chapter_id TEXT NOT NULL,
      mode TEXT NOT NULL,
      base_body_revision INTEGER NOT NULL,
      post_body_revision INTEGER NOT NULL,
      content_hash TEXT NOT NULL,
      content_producer_identity TEXT NOT NULL,
      created_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_fork_selection_receipts_anchor ON fork_selection_receipts(anchor_instance_id);
  `,
}

/**
 * Sessions are rebuilt because SQLite cannot alter a CHECK in place; active_command has none in
 * the new table and takes any text. With foreign keys on, the drop would cascade to runs,
 * messages, parts and checkpoints. The copy does not name title_provenance or the title_generation
 * columns, so each copied session gets their defaults: 'provisional', 0 attempts, 'zh-CN', and
 * NULL for the claim and completion. A later attempt count above 3 is refused. Both indexes must
 * be made anew after the drop.
 */
export const ACTIVE_COMMAND_ANY_SKILL_MIGRATION: Migration = {
  version: 110,
  name: 'active_command_any_skill',
  requiresForeignKeysOff: true,
  sql: `
    CREATE TABLE ai_assistant_sessions_v110 (
      id TEXT PRIMARY KEY,
      scope_type TEXT NOT NULL,
      project_id TEXT REFERENCES projects(id) ON DELETE CASCADE,
      title TEXT NOT NULL,
      title_provenance TEXT NOT NULL DEFAULT 'provisional'
        CHECK (title_provenance IN ('provisional', 'generated', 'manual')),
      title_generation_attempts INTEGER NOT NULL DEFAULT 0 CHECK (title_generation_attempts BETWEEN 0 AND 3),
      title_generation_claim_id TEXT,
      title_generation_language TEXT NOT NULL DEFAULT 'zh-CN'
        CHECK (title_generation_language IN ('zh-CN', 'en-US')),
      title_generation_completed_at INTEGER,
      latest_marker_message_id TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      parent_session_id TEXT,
      approval_mode TEXT NOT NULL DEFAULT 'manual' CHECK (approval_mode IN ('manual', 'auto')),
      active_command TEXT,
      active_command_project_id TEXT,
      active_plan_json TEXT,
      active_plan_chapter_id TEXT,
      last_seen_terminal_run_id TEXT,
      pinned_at INTEGER,
      model_provider_id TEXT,
      model_id TEXT,
      revoked_at INTEGER,
      hosted_batch_id TEXT
    );
    INSERT INTO ai_assistant_sessions_v110 (
      id, scope_type, project_id, title, latest_marker_message_id, created_at, updated_at, parent_session_id,
      approval_mode, active_command, active_command_project_id, active_plan_json, active_plan_chapter_id,
      last_seen_terminal_run_id, pinned_at, model_provider_id, model_id, revoked_at, hosted_batch_id
    )
    SELECT
      id, scope_type, project_id, title, latest_marker_message_id, created_at, updated_at, parent_session_id,
      approval_mode, active_command, active_command_project_id, active_plan_json, active_plan_chapter_id,
      last_seen_terminal_run_id, pinned_at, model_provider_id, model_id, revoked_at, hosted_batch_id
    FROM ai_assistant_sessions;
    DROP TABLE ai_assistant_sessions;
    ALTER TABLE ai_assistant_sessions_v110 RENAME TO ai_assistant_sessions;
    CREATE INDEX idx_ai_assistant_sessions_scope_updated ON ai_assistant_sessions(scope_type, project_id, updated_at);
    CREATE INDEX idx_ai_assistant_sessions_hosted_batch ON ai_assistant_sessions(hosted_batch_id)
      WHERE hosted_batch_id IS NOT NULL;
  `,
}

/**
 * SQLite tests the rows already stored against the new CHECK, so the default has to be valid JSON
 * itself; earlier checkpoints read as an empty list. The check only asks for JSON, so an object
 * would pass as well as an array.
 */
export const COMPACTION_RETAINED_PARTS_MIGRATION: Migration = {
  version: 136,
  name: 'compaction_retained_parts',
  sql: `
    ALTER TABLE ai_assistant_compaction_checkpoints ADD COLUMN retained_part_ids_json TEXT NOT NULL DEFAULT '[]'
      CHECK (json_valid(retained_part_ids_json));
  `,
}

/**
 * NOT NULL is needed beside the CHECK: json_valid(NULL) is NULL, and a CHECK rejects only a result
 * of false.
 */
export const COMPACTION_EXECUTION_FACTS_MIGRATION: Migration = {
  version: 169,
  name: 'compaction_execution_facts',
  sql: `
    ALTER TABLE ai_assistant_compaction_checkpoints ADD COLUMN execution_facts_json TEXT NOT NULL DEFAULT '[]'
      CHECK (json_valid(execution_facts_json));
  `,
}

/**
 * The run is the only foreign key, and bindings go with it. Target and message ids are plain text,
 * so deleting a chapter or asset is neither blocked nor followed here. The database does not tie
 * target_scope to target_project_id: a 'project' binding without a project id would be stored.
 */
export const ASSISTANT_ENTITY_BINDINGS_MIGRATION: Migration = {
  version: 170,
  name: 'assistant_entity_bindings',
  // A binding outlives its target: that the target is gone is what has to be reported.
  sql: `
    CREATE TABLE ai_assistant_entity_bindings (
      id TEXT PRIMARY KEY,
      run_id TEXT NOT NULL REFERENCES ai_assistant_runs(id) ON DELETE CASCADE,
      user_message_id TEXT NOT NULL,
      target_kind TEXT NOT NULL CHECK (target_kind IN ('chapter', 'asset')),
      requested_name TEXT NOT NULL,
      candidate_snapshot TEXT NOT NULL,
      target_id TEXT NOT NULL,
      target_scope TEXT NOT NULL CHECK (target_scope IN ('project', 'global')),
      target_project_id TEXT,
      target_revision INTEGER NOT NULL,
      target_json TEXT NOT NULL,
      created_at INTEGER NOT NULL
    );
    CREATE INDEX idx_ai_assistant_entity_bindings_run
      ON ai_assistant_entity_bindings(run_id, target_kind, created_at);
  `,
}

/**
 * A session holds one revision per skill name, so loading another revision has to replace the row;
 * a plain second insert fails. An intent is keyed by run and call alone, so a call_id can be
 * stored once in a run whatever its step. Document references already stored get NULL in the four
 * new columns, and a search by object_kind and object_key does not find them, since NULL equals
 * nothing.
 */
export const AGENT_HARNESS_MIGRATION: Migration = {
  version: 186,
  name: 'agent_harness',
  sql: `
    ALTER TABLE ai_assistant_sessions ADD COLUMN tool_preload_json TEXT;
    CREATE TABLE agent_loaded_skills (
      session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      name TEXT NOT NULL,
      revision TEXT NOT NULL,
      PRIMARY KEY (session_id, name)
    );
    CREATE TABLE agent_tool_intents (
      run_id TEXT NOT NULL REFERENCES ai_assistant_runs(id) ON DELETE CASCADE,
      call_id TEXT NOT NULL,
      tool_name TEXT NOT NULL,
      input_hash TEXT NOT NULL,
      resolved_json TEXT NOT NULL,
      PRIMARY KEY (run_id, call_id)
    );
    ALTER TABLE agent_document_references ADD COLUMN object_kind TEXT;
    ALTER TABLE agent_document_references ADD COLUMN object_key TEXT;
    ALTER TABLE agent_document_references ADD COLUMN observed_version TEXT;
    ALTER TABLE agent_document_references ADD COLUMN observed_at INTEGER;
    CREATE INDEX idx_agent_document_references_object
      ON agent_document_references(session_id, object_kind, object_key);
  `,
}

/**
 * The default first makes every stored run 'author'; the UPDATE then corrects those whose session
 * has a parent. If 'child' has 'talk' as its parent, the runs of 'child' become 'reading_helper'
 * and those of 'talk' stay 'author'. A further role would need a rebuilt table, because the CHECK
 * cannot be altered.
 */
export const RUN_ROLE_MIGRATION: Migration = {
  version: 192,
  name: 'assistant_run_role',
  // What earlier helpers were sent out for is not known. They have ended, and the least is right for them.
  sql: `
    ALTER TABLE ai_assistant_runs ADD COLUMN role TEXT NOT NULL DEFAULT 'author'
      CHECK (role IN ('author', 'chapter_helper', 'reading_helper', 'web_helper'));
    UPDATE ai_assistant_runs SET role = 'reading_helper'
      WHERE session_id IN (SELECT id FROM ai_assistant_sessions WHERE parent_session_id IS NOT NULL);
  `,
}

/**
 * Both temporary tables are filled first, because the INSERT gives these messages parts and they
 * would no longer match. Take three earlier messages and parts at 1 and 2: words is 3, the parts
 * go to -4 and -5, then to 4 and 5, and the messages take 1 to 3. Had the parts begun at 0, words
 * would be 4, so the first still lands on 4. Without parts, min is NULL and coalesce adds 0. Each
 * new part reuses its message's id; messages with empty text get none.
 */
export const EARLIER_WORDS_MIGRATION: Migration = {
  version: 203,
  name: 'assistant_earlier_words',
  // Before messages had parts, what was said stood in the message alone. It comes before all that has parts, and a summary
  // that was made without it knows nothing of it.
  sql: `
    CREATE TEMP TABLE earlier_words AS
    SELECT m.id, m.session_id, row_number() OVER (
      PARTITION BY m.session_id ORDER BY m.sequence, m.created_at, m.rowid) AS ordinal
    FROM ai_assistant_messages m
    WHERE m.role IN ('user', 'assistant') AND m.content_text <> ''
      AND NOT EXISTS (SELECT 1 FROM ai_assistant_message_parts p WHERE p.message_id = m.id);
    CREATE TEMP TABLE earlier_conversations AS
    SELECT session_id, count(*) + coalesce((
      SELECT max(0, 1 - min(p.ordinal)) FROM ai_assistant_message_parts p
      WHERE p.session_id = earlier_words.session_id), 0) AS words
    FROM earlier_words GROUP BY session_id;

    DELETE FROM ai_assistant_compaction_checkpoints
    WHERE session_id IN (SELECT session_id FROM earlier_conversations);
    -- In two steps, since no two parts may share a place meanwhile.
    UPDATE ai_assistant_message_parts SET ordinal = -ordinal - earlier.words
    FROM earlier_conversations earlier WHERE earlier.session_id = ai_assistant_message_parts.session_id;
    UPDATE ai_assistant_message_parts SET ordinal = -ordinal
    WHERE session_id IN (SELECT session_id FROM earlier_conversations);

    INSERT INTO ai_assistant_message_parts
      (id, session_id, message_id, run_id, turn_sequence, part_sequence, ordinal, kind, payload_json, created_at, updated_at)
    SELECT m.id, m.session_id, m.id, m.run_id, coalesce(r.turn_sequence, 0), 1, words.ordinal, 'text',
      CASE WHEN m.role = 'user' THEN json_object('text', m.content_text, 'provenance', json_object(
        'version', 1, 'origin', iif(s.parent_session_id IS NULL, 'author', 'agent_delegation')))
      WHEN m.status IN ('error', 'cancelled', 'interrupted') THEN
        json_object('text', m.content_text, 'terminalKind', m.status)
      ELSE json_object('text', m.content_text) END,
      m.created_at, m.updated_at
    FROM earlier_words words
    JOIN ai_assistant_messages m ON m.id = words.id
    JOIN ai_assistant_sessions s ON s.id = m.session_id
    LEFT JOIN ai_assistant_runs r ON r.id = m.run_id;

    -- Only the message with which a run began can be taken back.
    UPDATE ai_assistant_runs SET user_message_id = (
      SELECT m.id FROM ai_assistant_messages m
      WHERE m.run_id = ai_assistant_runs.id AND m.role = 'user' ORDER BY m.sequence LIMIT 1)
    WHERE user_message_id IS NULL AND session_id IN (SELECT session_id FROM earlier_conversations);

    DROP TABLE earlier_words;
    DROP TABLE earlier_conversations;
  `,
}

/**
 * Grants are counted from the events already stored. For 'request', 'request', 'tool' and one
 * unreadable payload, a run gets 2 requests, 1 tool and wrapup 0. IS matters here: it yields 0 for
 * a NULL kind, where = would yield NULL, and a sum over nothing but NULLs would break NOT NULL.
 * max keeps wrapup at 1 even after two such events, as its CHECK demands. Runs without a claim
 * event keep their zeros.
 */
export const GRANTED_BUDGET_MIGRATION: Migration = {
  version: 204,
  name: 'assistant_granted_budget',
  sql: `
    ALTER TABLE ai_assistant_runs ADD COLUMN granted_requests INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE ai_assistant_runs ADD COLUMN granted_tools INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE ai_assistant_runs ADD COLUMN granted_wrapup INTEGER NOT NULL DEFAULT 0 CHECK (granted_wrapup IN (0, 1));
    UPDATE ai_assistant_runs SET granted_requests = granted.requests, granted_tools = granted.tools,
      granted_wrapup = granted.wrapup
    FROM (SELECT run_id, sum(kind IS 'request') AS requests, sum(kind IS 'tool') AS tools, max(kind IS 'wrapup') AS wrapup
      FROM (SELECT run_id, iif(json_valid(payload_json), json_extract(payload_json, '$.kind'), NULL) AS kind
        FROM ai_assistant_run_events WHERE event_type = 'run_budget_claim') GROUP BY run_id) granted
    WHERE granted.run_id = ai_assistant_runs.id;
  `,
}

/** Conversations from before they kept their model would go on with whatever is chosen by now. */
export const EARLIER_SESSION_MODELS_MIGRATION: Migration = {
  version: 206,
  name: 'earlier_session_models',
  sql: `
    UPDATE ai_assistant_sessions SET model_provider_id = latest.provider_id, model_id = latest.model_id
    FROM (SELECT session_id, provider_id, model_id, max(turn_sequence) FROM ai_assistant_runs
      WHERE provider_id <> '' GROUP BY session_id) latest
    WHERE latest.session_id = ai_assistant_sessions.id AND model_provider_id IS NULL;
  `,
}

/** Conversations that counted from nought: today's readers begin at 1. */
export const FIRST_PLACES_MIGRATION: Migration = {
  version: 211,
  name: 'assistant_first_places',
  sql: `
    CREATE TEMP TABLE early_places AS
    SELECT session_id, 1 - min(ordinal) AS shift FROM ai_assistant_message_parts GROUP BY session_id HAVING min(ordinal) < 1;
    UPDATE ai_assistant_compaction_checkpoints SET covers_through_ordinal = covers_through_ordinal + early.shift
    FROM early_places early WHERE early.session_id = ai_assistant_compaction_checkpoints.session_id;
    UPDATE ai_assistant_message_parts SET ordinal = -ordinal - early.shift
    FROM early_places early WHERE early.session_id = ai_assistant_message_parts.session_id;
    UPDATE ai_assistant_message_parts SET ordinal = -ordinal
    WHERE session_id IN (SELECT session_id FROM early_places);
    DROP TABLE early_places;
  `,
}
