CREATE TABLE account_sync_state (
  owner_user_id TEXT NOT NULL,
  channel TEXT NOT NULL CHECK (channel IN ('metadata', 'yjs')),
  sync_generation INTEGER NOT NULL DEFAULT 0,
  acknowledged_gc_epoch INTEGER NOT NULL DEFAULT 0,
  updated_at INTEGER NOT NULL,
  dataset_incarnation TEXT NOT NULL DEFAULT '',
  handshake_required INTEGER NOT NULL DEFAULT 1,
  PRIMARY KEY (owner_user_id, channel)
);

CREATE TABLE activity_logs (
  id TEXT PRIMARY KEY,
  project_id TEXT REFERENCES projects(id) ON DELETE CASCADE,
  activity_type TEXT NOT NULL,
  title TEXT NOT NULL,
  detail TEXT,
  created_at INTEGER NOT NULL
);

CREATE INDEX idx_activity_logs_project ON activity_logs(project_id, created_at DESC);

CREATE INDEX idx_activity_logs_recent ON activity_logs(created_at DESC);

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

CREATE INDEX idx_agent_document_candidates_draft ON agent_document_candidates(draft_id);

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

CREATE TABLE agent_document_edit_receipts (
  session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
  request_hash TEXT NOT NULL,
  draft_id TEXT NOT NULL REFERENCES agent_document_drafts(id) ON DELETE CASCADE,
  revision TEXT NOT NULL,
  result_json TEXT NOT NULL,
  PRIMARY KEY (session_id, request_hash)
);

CREATE INDEX idx_agent_document_edit_receipts_draft ON agent_document_edit_receipts(draft_id);

CREATE TABLE agent_document_references (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
  payload_json TEXT NOT NULL,
  object_kind TEXT,
  object_key TEXT,
  observed_version TEXT,
  observed_at INTEGER,
  UNIQUE (session_id, payload_json)
);

CREATE INDEX idx_agent_document_references_object
  ON agent_document_references(session_id, object_kind, object_key);

CREATE TABLE agent_document_review_snapshots (
  tool_instance_id TEXT PRIMARY KEY REFERENCES ai_assistant_message_parts(id) ON DELETE CASCADE,
  before_text TEXT NOT NULL,
  after_text TEXT NOT NULL,
  char_count INTEGER NOT NULL
);

CREATE TABLE agent_domain_operations (
  session_id TEXT NOT NULL,
  tool_name TEXT NOT NULL,
  operation_id TEXT NOT NULL,
  request_hash TEXT NOT NULL,
  result_json TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  PRIMARY KEY (session_id, tool_name, operation_id)
);

CREATE TABLE agent_loaded_skills (
  session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
  name TEXT NOT NULL,
  revision TEXT NOT NULL,
  PRIMARY KEY (session_id, name)
);

CREATE TABLE agent_memories (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  content TEXT NOT NULL,
  source TEXT DEFAULT 'manual',
  source_chapter_id TEXT,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  deleted_at INTEGER,
  visible_from_chapter_id TEXT
);

CREATE INDEX idx_agent_memories_project ON agent_memories(project_id, updated_at);

CREATE TABLE agent_settings (
  id INTEGER PRIMARY KEY CHECK (id = 1),
  always_allow_tools TEXT DEFAULT ''
);

CREATE TABLE agent_shown_texts (
  session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
  path TEXT NOT NULL,
  revision TEXT NOT NULL,
  shown_until INTEGER NOT NULL,
  calls_json TEXT NOT NULL CHECK (json_valid(calls_json)),
  PRIMARY KEY (session_id, path)
);

CREATE TABLE agent_skill_references (
  id TEXT PRIMARY KEY,
  skill_id TEXT NOT NULL REFERENCES agent_skills(id) ON DELETE CASCADE,
  name TEXT NOT NULL,
  description TEXT NOT NULL,
  body_markdown TEXT NOT NULL,
  description_en TEXT,
  body_markdown_en TEXT,
  original_hash TEXT,
  original_hash_en TEXT,
  position INTEGER NOT NULL DEFAULT 0,
  UNIQUE (skill_id, name)
);

CREATE INDEX idx_agent_skill_references_skill ON agent_skill_references(skill_id, position, name);

CREATE TABLE agent_skills (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  display_name TEXT,
  description TEXT NOT NULL,
  body_markdown TEXT NOT NULL,
  target_agents TEXT NOT NULL,
  default_enabled INTEGER NOT NULL DEFAULT 1,
  enabled INTEGER NOT NULL DEFAULT 1,
  original_hash TEXT,
  source TEXT NOT NULL DEFAULT 'built_in' CHECK (source IN ('built_in', 'user', 'marketplace')),
  activation TEXT NOT NULL DEFAULT 'auto' CHECK (activation IN ('command', 'auto')),
  protected INTEGER NOT NULL DEFAULT 0,
  tools TEXT NOT NULL DEFAULT '',
  description_en TEXT,
  body_markdown_en TEXT,
  original_hash_en TEXT,
  can_auto_trigger INTEGER NOT NULL DEFAULT 1,
  can_command INTEGER NOT NULL DEFAULT 0,
  marketplace_id INTEGER,
  marketplace_origin TEXT,
  marketplace_version INTEGER,
  marketplace_author_label TEXT,
  shared_marketplace_id INTEGER,
  shared_version INTEGER,
  share_status TEXT,
  category TEXT,
  display_name_en TEXT,
  contains_user_prose INTEGER NOT NULL DEFAULT 0,
  quarantined_at INTEGER
);

CREATE UNIQUE INDEX idx_agent_skills_marketplace_id ON agent_skills(marketplace_id)
  WHERE marketplace_id IS NOT NULL;

CREATE INDEX idx_agent_skills_name ON agent_skills(name);

CREATE TABLE agent_template_drafts (
  id TEXT PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
  task_id TEXT REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
  language TEXT NOT NULL,
  title TEXT NOT NULL,
  summary TEXT NOT NULL DEFAULT '',
  use_cases_json TEXT NOT NULL DEFAULT '[]',
  mechanisms_json TEXT NOT NULL DEFAULT '[]',
  components_json TEXT NOT NULL DEFAULT '{}',
  revision INTEGER NOT NULL DEFAULT 0,
  status TEXT NOT NULL DEFAULT 'editing' CHECK (status IN ('editing', 'published')),
  template_id TEXT,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);

CREATE INDEX idx_agent_template_drafts_session ON agent_template_drafts(session_id, updated_at DESC, id DESC);

CREATE UNIQUE INDEX ux_agent_template_drafts_task ON agent_template_drafts(task_id) WHERE task_id IS NOT NULL;

CREATE TABLE agent_tool_intents (
  run_id TEXT NOT NULL REFERENCES ai_assistant_runs(id) ON DELETE CASCADE,
  call_id TEXT NOT NULL,
  tool_name TEXT NOT NULL,
  input_hash TEXT NOT NULL,
  resolved_json TEXT NOT NULL,
  PRIMARY KEY (run_id, call_id)
);

CREATE TABLE ai_assistant_compaction_checkpoints (
  id TEXT PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
  covers_through_ordinal INTEGER NOT NULL,
  summary TEXT NOT NULL,
  source_hash TEXT NOT NULL,
  compiler_version INTEGER NOT NULL,
  summary_prompt_version INTEGER NOT NULL,
  created_at INTEGER NOT NULL,
  retained_part_ids_json TEXT NOT NULL DEFAULT '[]'
  CHECK (json_valid(retained_part_ids_json)),
  execution_facts_json TEXT NOT NULL DEFAULT '[]'
  CHECK (json_valid(execution_facts_json))
);

CREATE INDEX idx_ai_assistant_compaction_checkpoints_session
  ON ai_assistant_compaction_checkpoints(session_id, created_at DESC);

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

CREATE TABLE ai_assistant_message_parts (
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

CREATE INDEX idx_ai_assistant_message_parts_message
  ON ai_assistant_message_parts(message_id, part_sequence);

CREATE INDEX idx_ai_assistant_message_parts_run
  ON ai_assistant_message_parts(run_id, step_sequence, part_sequence);

CREATE INDEX idx_ai_assistant_message_parts_session_ordinal
  ON ai_assistant_message_parts(session_id, ordinal);

CREATE UNIQUE INDEX ux_ai_assistant_message_parts_tool_instance
  ON ai_assistant_message_parts(run_id, step_sequence, provider_call_id)
  WHERE kind = 'tool' AND run_id IS NOT NULL AND provider_call_id IS NOT NULL;

CREATE TABLE ai_assistant_messages (
  id TEXT PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
  sequence INTEGER NOT NULL,
  role TEXT NOT NULL,
  content_text TEXT NOT NULL DEFAULT '',
  status TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  run_id TEXT REFERENCES ai_assistant_runs(id) ON DELETE SET NULL,
  content_hash TEXT NOT NULL DEFAULT ''
);

CREATE INDEX idx_ai_assistant_messages_run ON ai_assistant_messages(run_id);

CREATE INDEX idx_ai_assistant_messages_session ON ai_assistant_messages(session_id, sequence);

CREATE TABLE ai_assistant_run_events (
  run_id TEXT NOT NULL REFERENCES ai_assistant_runs(id) ON DELETE CASCADE,
  sequence INTEGER NOT NULL,
  event_type TEXT NOT NULL,
  payload_json TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  PRIMARY KEY (run_id, sequence)
);

CREATE INDEX idx_ai_assistant_run_events_type ON ai_assistant_run_events(run_id, event_type, sequence);

CREATE TABLE ai_assistant_runs (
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
  finished_at INTEGER,
  role TEXT NOT NULL DEFAULT 'author'
  CHECK (role IN ('author', 'chapter_helper', 'reading_helper', 'web_helper')),
  granted_requests INTEGER NOT NULL DEFAULT 0,
  granted_tools INTEGER NOT NULL DEFAULT 0,
  granted_wrapup INTEGER NOT NULL DEFAULT 0 CHECK (granted_wrapup IN (0, 1))
);

CREATE INDEX idx_ai_assistant_runs_session_turn ON ai_assistant_runs(session_id, turn_sequence);

CREATE INDEX idx_ai_assistant_runs_status ON ai_assistant_runs(status);

CREATE UNIQUE INDEX ux_ai_assistant_runs_one_active_per_session ON ai_assistant_runs(session_id)
  WHERE status IN ('running', 'waiting_user');

CREATE TABLE ai_assistant_sessions (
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
  hosted_batch_id TEXT,
  deconstruction_task_id TEXT,
  template_application_id TEXT,
  tool_preload_json TEXT
);

CREATE TRIGGER applications_end_with_session AFTER DELETE ON ai_assistant_sessions
  BEGIN
  DELETE FROM template_applications WHERE session_id = OLD.id;
END;

CREATE INDEX idx_ai_assistant_sessions_hosted_batch ON ai_assistant_sessions(hosted_batch_id)
  WHERE hosted_batch_id IS NOT NULL;

CREATE INDEX idx_ai_assistant_sessions_scope_updated ON ai_assistant_sessions(scope_type, project_id, updated_at);

CREATE INDEX idx_sessions_deconstruction ON ai_assistant_sessions(deconstruction_task_id);

CREATE TABLE ai_assistant_subagent_activations (
  child_run_id TEXT PRIMARY KEY,
  subagent_id TEXT NOT NULL REFERENCES ai_assistant_subagents(id) ON DELETE CASCADE,
  parent_run_id TEXT NOT NULL,
  activation INTEGER NOT NULL CHECK (activation > 0),
  followup_kind TEXT,
  UNIQUE (subagent_id, activation)
);

CREATE TABLE ai_assistant_subagent_events (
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
  delivery_json TEXT,
  transport_ack_run_id TEXT,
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

CREATE INDEX ix_subagent_events_parent_cursor
  ON ai_assistant_subagent_events(parent_session_id, parent_run_id, sequence);

CREATE INDEX ix_subagent_events_pending
  ON ai_assistant_subagent_events(parent_session_id, parent_disposition, sequence);

CREATE INDEX ix_subagent_events_subagent ON ai_assistant_subagent_events(subagent_id, sequence);

CREATE INDEX ix_subagent_mailbox_pending
  ON ai_assistant_subagent_events(recipient_session_id, handled_run_id, sequence);

CREATE TABLE ai_assistant_subagents (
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
  delivery_json TEXT,
  authorization_json TEXT,
  termination_reason TEXT,
  active_parent_run_id TEXT
);

CREATE INDEX ix_subagents_parent_run ON ai_assistant_subagents(parent_run_id, status);

CREATE TABLE ai_generation_attempts (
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

CREATE INDEX idx_ai_generation_attempts_batch ON ai_generation_attempts(batch_id);

CREATE INDEX idx_ai_generation_attempts_started ON ai_generation_attempts(status)
  WHERE status = 'started';

CREATE TABLE ai_proposals (
  id TEXT PRIMARY KEY,
  project_id TEXT REFERENCES projects(id) ON DELETE CASCADE,
  proposal_type TEXT NOT NULL,
  title TEXT NOT NULL,
  payload_json TEXT NOT NULL DEFAULT '{}',
  status TEXT NOT NULL DEFAULT 'pending',
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);

CREATE TABLE ai_providers (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  type TEXT NOT NULL,
  base_url TEXT,
  api_key_ref TEXT,
  default_model TEXT,
  supports_streaming INTEGER NOT NULL DEFAULT 1,
  supports_tool_calling INTEGER NOT NULL DEFAULT 1,
  supports_image_generation INTEGER NOT NULL DEFAULT 0,
  image_model TEXT,
  metadata_json TEXT DEFAULT '{}',
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  credential_origin TEXT
);

CREATE TABLE asset_character_details (
  asset_id TEXT PRIMARY KEY REFERENCES assets(id) ON DELETE CASCADE,
  created_at INTEGER,
  updated_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  deleted_at INTEGER,
  voice_style TEXT,
  taboos TEXT
);

CREATE TABLE asset_event_details (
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

CREATE INDEX idx_asset_event_details_chronology
  ON asset_event_details(chronology_order, occurred_at_sort);

CREATE INDEX idx_asset_event_details_location_asset_id ON asset_event_details(location_asset_id);

CREATE INDEX idx_asset_event_details_source_chapter ON asset_event_details(source_chapter_id);

CREATE TABLE asset_faction_details (
  asset_id TEXT PRIMARY KEY REFERENCES assets(id) ON DELETE CASCADE,
  created_at INTEGER,
  updated_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  deleted_at INTEGER
);

CREATE TABLE asset_foreshadowing_details (
  asset_id TEXT PRIMARY KEY REFERENCES assets(id) ON DELETE CASCADE,
  created_at INTEGER,
  updated_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  deleted_at INTEGER
);

CREATE TABLE asset_item_details (
  asset_id TEXT PRIMARY KEY REFERENCES assets(id) ON DELETE CASCADE,
  created_at INTEGER,
  updated_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  deleted_at INTEGER,
  limitations TEXT
);

CREATE TABLE asset_location_details (
  asset_id TEXT PRIMARY KEY REFERENCES assets(id) ON DELETE CASCADE,
  created_at INTEGER,
  updated_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  deleted_at INTEGER,
  travel_notes TEXT
);

CREATE TABLE asset_mentions (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
  chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
  mention_text TEXT,
  text_range_start INTEGER,
  text_range_end INTEGER,
  source TEXT DEFAULT 'manual',
  created_at INTEGER NOT NULL,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  deleted_at INTEGER
);

CREATE INDEX idx_asset_mentions_asset ON asset_mentions(asset_id);

CREATE INDEX idx_asset_mentions_chapter ON asset_mentions(project_id, chapter_id);

CREATE INDEX idx_asset_mentions_chapter_id ON asset_mentions(chapter_id);

CREATE TABLE asset_plotline_links (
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

CREATE INDEX idx_asset_plotline_links_asset ON asset_plotline_links(asset_id, deleted_at);

CREATE INDEX idx_asset_plotline_links_plotline ON asset_plotline_links(plotline_id, deleted_at);

CREATE TABLE asset_relation_changes (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  relation_ref TEXT NOT NULL,
  source_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
  target_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
  relation_type TEXT NOT NULL,
  action TEXT NOT NULL CHECK (action IN ('set', 'clear')),
  description TEXT,
  source_chapter_id TEXT REFERENCES chapters(id) ON DELETE CASCADE,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  last_synced_at INTEGER,
  content_hash TEXT
);

CREATE INDEX idx_asset_relation_changes_chapter ON asset_relation_changes(source_chapter_id);

CREATE INDEX idx_asset_relation_changes_project_ref
  ON asset_relation_changes(project_id, relation_ref);

CREATE INDEX idx_asset_relation_changes_project_source
  ON asset_relation_changes(project_id, source_asset_id);

CREATE INDEX idx_asset_relation_changes_project_target
  ON asset_relation_changes(project_id, target_asset_id);

CREATE INDEX idx_asset_relation_changes_source_asset_id ON asset_relation_changes(source_asset_id);

CREATE INDEX idx_asset_relation_changes_target_asset_id ON asset_relation_changes(target_asset_id);

CREATE TABLE asset_relation_current (
  relation_ref TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  source_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
  target_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
  relation_type TEXT NOT NULL,
  description TEXT,
  source_chapter_id TEXT,
  updated_at INTEGER NOT NULL
);

CREATE INDEX idx_asset_relation_current_project_source
  ON asset_relation_current(project_id, source_asset_id);

CREATE INDEX idx_asset_relation_current_project_target
  ON asset_relation_current(project_id, target_asset_id);

CREATE INDEX idx_asset_relation_current_source_asset_id ON asset_relation_current(source_asset_id);

CREATE INDEX idx_asset_relation_current_target_asset_id ON asset_relation_current(target_asset_id);

CREATE TABLE asset_rule_details (
  asset_id TEXT PRIMARY KEY REFERENCES assets(id) ON DELETE CASCADE,
  created_at INTEGER,
  updated_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  deleted_at INTEGER,
  exceptions TEXT
);

CREATE TABLE asset_state_current (
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
  facet TEXT NOT NULL,
  value TEXT NOT NULL,
  source_chapter_id TEXT,
  updated_at INTEGER NOT NULL,
  PRIMARY KEY (project_id, asset_id, facet)
);

CREATE INDEX idx_asset_state_current_asset_id ON asset_state_current(asset_id);

CREATE INDEX idx_asset_state_current_project_facet ON asset_state_current(project_id, facet);

CREATE TABLE asset_state_deltas (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
  facet TEXT NOT NULL,
  action TEXT NOT NULL CHECK (action IN ('set', 'clear')),
  value TEXT,
  supporting_quote TEXT,
  source_chapter_id TEXT REFERENCES chapters(id) ON DELETE CASCADE,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  last_synced_at INTEGER,
  content_hash TEXT
);

CREATE INDEX idx_asset_state_deltas_asset_id ON asset_state_deltas(asset_id);

CREATE INDEX idx_asset_state_deltas_chapter ON asset_state_deltas(source_chapter_id);

CREATE INDEX idx_asset_state_deltas_project_asset_facet
  ON asset_state_deltas(project_id, asset_id, facet);

CREATE INDEX idx_asset_state_deltas_project_facet ON asset_state_deltas(project_id, facet);

CREATE TABLE assets (
  id TEXT PRIMARY KEY,
  project_id TEXT REFERENCES projects(id) ON DELETE CASCADE,
  type TEXT NOT NULL,
  name TEXT NOT NULL,
  core_setting TEXT,
  metadata_json TEXT DEFAULT '{}',
  tags_json TEXT DEFAULT '[]',
  scope TEXT DEFAULT 'project',
  importance INTEGER DEFAULT 3,
  cover_image TEXT,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  supplementary_settings TEXT
);

CREATE INDEX idx_assets_names ON assets(
  project_id, deleted_at, id, type, name, importance, updated_at, metadata_json, tags_json);

CREATE INDEX idx_assets_project_type ON assets(project_id, type, deleted_at);

CREATE TABLE chapter_beat_annotations (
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

CREATE INDEX idx_chapter_beat_annotations_chapter
  ON chapter_beat_annotations(chapter_id, created_at DESC);

CREATE TABLE chapter_cloud_texts (
  chapter_id TEXT PRIMARY KEY REFERENCES chapters(id) ON DELETE CASCADE,
  yjs_state BLOB NOT NULL
);

CREATE TABLE chapter_corrections (
  chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
  section TEXT NOT NULL,
  record_key TEXT NOT NULL CHECK (json_valid(record_key)),
  removed_record TEXT,
  PRIMARY KEY (chapter_id, section, record_key)
);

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
  restore_warnings_json TEXT,
  follows_chapter_id TEXT,
  followed_by_chapter_id TEXT
);

CREATE INDEX idx_chapter_recovery_packages_followed_by ON chapter_recovery_packages(followed_by_chapter_id);

CREATE INDEX idx_chapter_recovery_packages_follows ON chapter_recovery_packages(follows_chapter_id);

CREATE INDEX idx_chapter_recovery_packages_recent ON chapter_recovery_packages(captured_at DESC, id);

CREATE TABLE chapter_revisions (
  id TEXT PRIMARY KEY,
  chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  source TEXT NOT NULL,
  title TEXT NOT NULL,
  outline_summary TEXT,
  content TEXT,
  plain_text TEXT,
  created_at INTEGER NOT NULL
);

CREATE INDEX idx_chapter_revisions_chapter ON chapter_revisions(chapter_id, created_at DESC);

CREATE TABLE chapter_unsettled_updates (
  position INTEGER PRIMARY KEY AUTOINCREMENT,
  id TEXT NOT NULL UNIQUE,
  chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
  update_blob BLOB NOT NULL,
  created_at INTEGER NOT NULL
);

CREATE INDEX idx_chapter_unsettled_updates ON chapter_unsettled_updates(chapter_id, position);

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

CREATE INDEX idx_chapter_yjs_journal_push ON chapter_yjs_journal(chapter_id) WHERE synced_at IS NULL;

CREATE UNIQUE INDEX idx_chapter_yjs_journal_seq ON chapter_yjs_journal(chapter_id, local_seq);

CREATE TABLE chapter_yjs_sync_state (
  chapter_id TEXT PRIMARY KEY REFERENCES chapters(id) ON DELETE CASCADE,
  server_cursor TEXT NOT NULL DEFAULT '0',
  checkpoint_seq INTEGER NOT NULL DEFAULT 0,
  next_local_seq INTEGER NOT NULL DEFAULT 1,
  updated_at INTEGER NOT NULL,
  last_local_edit_at INTEGER,
  last_pushed_at INTEGER,
  synced_bytes_since_snapshot INTEGER NOT NULL DEFAULT 0,
  synced_count_since_snapshot INTEGER NOT NULL DEFAULT 0,
  last_snapshot_bytes INTEGER NOT NULL DEFAULT 0,
  cloud_covered_local_seq INTEGER NOT NULL DEFAULT 0,
  discarded_unpushed_through_seq INTEGER NOT NULL DEFAULT 0,
  last_captured_snapshot_hash TEXT,
  pull_pending INTEGER NOT NULL DEFAULT 0,
  snapshot_pending INTEGER NOT NULL DEFAULT 0,
  last_remote_edit_at INTEGER
);

CREATE TABLE chapters (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  title TEXT NOT NULL,
  content TEXT,
  plain_text TEXT,
  order_index INTEGER DEFAULT 0,
  word_count INTEGER DEFAULT 0,
  continuity_synced INTEGER DEFAULT 0,
  continuity_content_hash TEXT,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  last_synced_at INTEGER,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  body_revision INTEGER NOT NULL DEFAULT 1,
  yjs_state BLOB,
  pov_type TEXT NOT NULL DEFAULT 'unset',
  pov_asset_id TEXT,
  yjs_purged_at INTEGER,
  continuity_synced_at INTEGER,
  volume_id TEXT NOT NULL DEFAULT '',
  outline_summary TEXT,
  estimated_word_count INTEGER NOT NULL DEFAULT 0,
  author_note TEXT,
  text_hash TEXT
);

CREATE INDEX idx_chapters_listing ON chapters(
  project_id, order_index, created_at, id, deleted_at, title, word_count, volume_id, outline_summary,
  estimated_word_count, continuity_synced, continuity_content_hash, updated_at, pov_type, pov_asset_id,
  text_hash, version);

CREATE INDEX idx_chapters_live ON chapters(id, project_id, deleted_at) WHERE deleted_at IS NULL AND id > '';

CREATE INDEX idx_chapters_pending_yjs_purge ON chapters(id)
  WHERE deleted_at IS NOT NULL AND yjs_purged_at IS NULL;

CREATE INDEX idx_chapters_titles ON chapters(project_id, title) WHERE deleted_at IS NULL AND title IS NOT NULL;

CREATE INDEX idx_chapters_volume ON chapters(volume_id);

CREATE TABLE claim_stance_changes (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  character_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
  claim_id TEXT NOT NULL REFERENCES story_claims(id) ON DELETE CASCADE,
  stance TEXT NOT NULL CHECK (stance IN ('believes', 'suspects', 'rejects', 'unknown')),
  supporting_quote TEXT,
  source_chapter_id TEXT REFERENCES chapters(id) ON DELETE CASCADE,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  last_synced_at INTEGER,
  content_hash TEXT
);

CREATE INDEX idx_claim_stance_changes_chapter ON claim_stance_changes(source_chapter_id);

CREATE INDEX idx_claim_stance_changes_character_asset_id ON claim_stance_changes(character_asset_id);

CREATE INDEX idx_claim_stance_changes_claim_id ON claim_stance_changes(claim_id);

CREATE INDEX idx_claim_stance_changes_project_character_claim
  ON claim_stance_changes(project_id, character_asset_id, claim_id);

CREATE INDEX idx_claim_stance_changes_project_claim ON claim_stance_changes(project_id, claim_id);

CREATE TABLE cloud_deletion_outbox (
  id TEXT PRIMARY KEY,
  owner_user_id TEXT NOT NULL,
  kind TEXT NOT NULL CHECK (kind IN ('chapter', 'project', 'media_object')),
  dedupe_key TEXT NOT NULL,
  payload_json TEXT NOT NULL DEFAULT '{}',
  cloud_stage TEXT NOT NULL DEFAULT 'queued'
  CHECK (cloud_stage IN ('queued', 'rehome', 'metadata', 'resources', 'media_gc_pending', 'complete')),
  attempts INTEGER NOT NULL DEFAULT 0,
  next_attempt_at INTEGER NOT NULL DEFAULT 0,
  last_error_code TEXT,
  created_at INTEGER NOT NULL,
  completed_at INTEGER,
  metadata_generation INTEGER,
  expected_version INTEGER NOT NULL DEFAULT 0,
  existing_tombstone_only INTEGER NOT NULL DEFAULT 0,
  display_title TEXT NOT NULL DEFAULT '',
  cloud_command_id TEXT,
  freed_metadata_bytes INTEGER NOT NULL DEFAULT 0,
  dataset_incarnation TEXT NOT NULL DEFAULT ''
);

CREATE INDEX idx_cloud_deletion_outbox_due
  ON cloud_deletion_outbox(owner_user_id, next_attempt_at, created_at, id) WHERE cloud_stage <> 'complete';

CREATE UNIQUE INDEX ux_cloud_deletion_outbox_unfinished
  ON cloud_deletion_outbox(owner_user_id, kind, dedupe_key) WHERE cloud_stage <> 'complete';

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

CREATE TABLE consistency_review_jobs (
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
  updated_at INTEGER NOT NULL,
  batch_id TEXT,
  chapter_content_hash TEXT
);

CREATE INDEX idx_consistency_review_jobs_chapter_id ON consistency_review_jobs(chapter_id);

CREATE UNIQUE INDEX idx_consistency_review_jobs_pending_chapter
  ON consistency_review_jobs(chapter_id) WHERE status = 'pending';

CREATE INDEX idx_consistency_review_jobs_status ON consistency_review_jobs(status, created_at);

CREATE TABLE consistency_scans (
  chapter_id TEXT PRIMARY KEY REFERENCES chapters(id) ON DELETE CASCADE,
  review_input_hash TEXT NOT NULL,
  scanned_at INTEGER NOT NULL
);

CREATE TABLE daily_word_goals (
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

CREATE INDEX idx_daily_word_goals_date ON daily_word_goals(goal_date);

CREATE INDEX idx_daily_word_goals_project_date ON daily_word_goals(project_id, goal_date);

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
  reading_unit TEXT NOT NULL DEFAULT 'chapter',
  source_truncated INTEGER NOT NULL DEFAULT 0,
  UNIQUE (task_id, original_url),
  UNIQUE (task_id, ordinal)
);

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
  structure TEXT NOT NULL DEFAULT 'chapters',
  source_revision_id TEXT
);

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

CREATE INDEX idx_deconstruction_notes_task ON deconstruction_notes(task_id);

CREATE TABLE deconstruction_read_grants (
  task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
  session_id TEXT NOT NULL,
  unit_id TEXT NOT NULL REFERENCES deconstruction_units(id) ON DELETE CASCADE,
  PRIMARY KEY (task_id, session_id, unit_id)
);

CREATE INDEX idx_deconstruction_read_grants_unit ON deconstruction_read_grants(unit_id);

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
  draft_json TEXT,
  draft_revision INTEGER NOT NULL DEFAULT 0,
  UNIQUE (task_id, group_key)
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

CREATE TRIGGER deconstruction_report_immutable BEFORE UPDATE ON deconstruction_reports
  BEGIN
  SELECT RAISE(ABORT, 'Deconstruction reports are immutable');
END;

CREATE INDEX idx_deconstruction_reports ON deconstruction_reports(task_id, created_at DESC, id DESC);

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
  phase TEXT NOT NULL CHECK (phase IN ('acquisition', 'analysis', 'report', 'template')),
  queue_order INTEGER NOT NULL,
  lease_token TEXT,
  reason TEXT,
  plan_json TEXT,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  started_at INTEGER,
  finished_at INTEGER,
  report_revision_id TEXT,
  template_id TEXT,
  deleted_at INTEGER,
  agent_session_id TEXT
);

CREATE TRIGGER deconstruction_config_immutable
  BEFORE UPDATE OF config_json, config_hash, request_hash, create_intent_id ON deconstruction_tasks
  WHEN OLD.deleted_at IS NULL
  BEGIN
  SELECT RAISE(ABORT, 'Deconstruction configuration is immutable');
END;

CREATE INDEX idx_deconstruction_queue ON deconstruction_tasks(status, queue_order);

CREATE TABLE deconstruction_template_staging (
  task_id TEXT PRIMARY KEY REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
  content_json TEXT,
  updated_at INTEGER NOT NULL DEFAULT 0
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

CREATE INDEX idx_deconstruction_units_status ON deconstruction_units(task_id, status);

CREATE TABLE devices (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  platform TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  last_seen_at INTEGER NOT NULL
);

CREATE TABLE event_awareness_changes (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  character_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
  event_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
  awareness TEXT NOT NULL CHECK (awareness IN ('aware', 'unknown')),
  supporting_quote TEXT,
  source_chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  last_synced_at INTEGER,
  content_hash TEXT
);

CREATE INDEX idx_event_awareness_changes_chapter ON event_awareness_changes(source_chapter_id);

CREATE INDEX idx_event_awareness_changes_character_asset_id ON event_awareness_changes(character_asset_id);

CREATE INDEX idx_event_awareness_changes_event_asset_id ON event_awareness_changes(event_asset_id);

CREATE INDEX idx_event_awareness_changes_project_character
  ON event_awareness_changes(project_id, character_asset_id);

CREATE INDEX idx_event_awareness_changes_project_event
  ON event_awareness_changes(project_id, event_asset_id, character_asset_id);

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

CREATE INDEX idx_event_order_constraints_after_event_asset_id ON event_order_constraints(after_event_asset_id);

CREATE INDEX idx_event_order_constraints_before_event_asset_id ON event_order_constraints(before_event_asset_id);

CREATE INDEX idx_event_order_constraints_project ON event_order_constraints(project_id, deleted_at);

CREATE TABLE fork_selection_receipts (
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

CREATE INDEX idx_fork_selection_receipts_anchor ON fork_selection_receipts(anchor_instance_id);

CREATE TABLE hosted_batch_unit_attempts (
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
  budget_epoch INTEGER NOT NULL DEFAULT 0,
  UNIQUE (unit_id, attempt_index)
);

CREATE TABLE hosted_batch_units (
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
  handoff_note TEXT,
  budget_epoch INTEGER NOT NULL DEFAULT 0,
  UNIQUE (batch_id, unit_index)
);

CREATE INDEX idx_hosted_batch_units_chapter ON hosted_batch_units(chapter_id);

CREATE TABLE hosted_batches (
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

CREATE INDEX idx_hosted_batches_project_recent ON hosted_batches(project_id, finished_at DESC);

CREATE UNIQUE INDEX ux_hosted_batches_active_per_project ON hosted_batches(project_id, active_slot)
  WHERE active_slot = 1;

CREATE TABLE local_indexes (
  id TEXT PRIMARY KEY,
  project_id TEXT REFERENCES projects(id) ON DELETE CASCADE,
  source_table TEXT NOT NULL,
  source_id TEXT NOT NULL,
  index_type TEXT NOT NULL,
  plain_text TEXT NOT NULL DEFAULT '',
  updated_at INTEGER NOT NULL
);

CREATE INDEX idx_local_indexes_source ON local_indexes(project_id, source_table, index_type);

CREATE TABLE media_replica_issues (
  owner_user_id TEXT NOT NULL,
  storage_key TEXT NOT NULL,
  source_pointer TEXT NOT NULL,
  replacement_key TEXT,
  state TEXT NOT NULL,
  PRIMARY KEY (owner_user_id, storage_key)
);

CREATE TABLE media_upload_queue (
  storage_key TEXT PRIMARY KEY,
  cache_path TEXT NOT NULL,
  ext TEXT NOT NULL,
  content_hash TEXT NOT NULL,
  size_bytes INTEGER NOT NULL,
  content_type TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'pending' CHECK (status IN ('pending', 'failed', 'done')),
  attempts INTEGER NOT NULL DEFAULT 0,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  failure_code TEXT
);

CREATE INDEX idx_media_upload_queue_status ON media_upload_queue(status, created_at);

CREATE TABLE memory_author_revision (
  id INTEGER PRIMARY KEY CHECK (id = 1),
  revision INTEGER NOT NULL
);

CREATE TABLE memory_provenance (
  user_memory_id TEXT UNIQUE REFERENCES user_memories(id) ON DELETE CASCADE,
  project_memory_id TEXT UNIQUE REFERENCES agent_memories(id) ON DELETE CASCADE,
  content_hash TEXT NOT NULL,
  actor TEXT NOT NULL CHECK (actor IN ('author', 'assistant')),
  evidence_json TEXT NOT NULL DEFAULT '[]',
  recorded_at INTEGER NOT NULL,
  author_revision INTEGER,
  CHECK ((user_memory_id IS NULL) <> (project_memory_id IS NULL))
);

CREATE TABLE metadata_reconciliation_rows (
  owner_user_id TEXT NOT NULL,
  entity_type TEXT NOT NULL,
  local_id TEXT NOT NULL,
  PRIMARY KEY (owner_user_id, entity_type, local_id)
);

CREATE TABLE metadata_reconciliation_runs (
  owner_user_id TEXT PRIMARY KEY,
  phase TEXT NOT NULL,
  proof_json TEXT,
  request_id TEXT,
  received_cursor TEXT NOT NULL DEFAULT '',
  table_index INTEGER NOT NULL DEFAULT 0,
  after_key TEXT NOT NULL DEFAULT '',
  updated_at INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE negative_word_seed_overrides (
  word TEXT PRIMARY KEY,
  disabled INTEGER NOT NULL DEFAULT 1,
  updated_at INTEGER NOT NULL
);

CREATE TABLE negative_word_user_entries (
  word TEXT PRIMARY KEY,
  created_at INTEGER NOT NULL
);

CREATE TABLE notification_revision (
  id INTEGER PRIMARY KEY CHECK (id = 1),
  revision INTEGER NOT NULL
);

CREATE TABLE notifications (
  id TEXT PRIMARY KEY,
  source_key TEXT NOT NULL UNIQUE,
  kind TEXT NOT NULL CHECK (kind IN ('assistant', 'consistency', 'hosted-batch', 'update', 'release-notes')),
  outcome TEXT NOT NULL,
  target_json TEXT NOT NULL,
  item_count INTEGER NOT NULL DEFAULT 0,
  attention TEXT NOT NULL CHECK (attention IN ('silent', 'unread', 'action')),
  occurred_at INTEGER NOT NULL,
  read_at INTEGER,
  cleared_at INTEGER,
  event_key TEXT NOT NULL DEFAULT '',
  reason_code TEXT,
  timeline_json TEXT NOT NULL DEFAULT '[]',
  revision INTEGER NOT NULL DEFAULT 1
);

CREATE INDEX idx_notifications_recent ON notifications(occurred_at DESC, id DESC) WHERE cleared_at IS NULL;

CREATE TRIGGER notifications_revision_delete AFTER DELETE ON notifications
  BEGIN
  UPDATE notification_revision SET revision = revision + 1;
END;

CREATE TRIGGER notifications_revision_insert AFTER INSERT ON notifications
  BEGIN
  UPDATE notification_revision SET revision = revision + 1;
END;

CREATE TRIGGER notifications_revision_update AFTER UPDATE ON notifications
  BEGIN
  UPDATE notification_revision SET revision = revision + 1;
END;

CREATE TABLE official_report_imports (
  pair_id TEXT PRIMARY KEY,
  report_id TEXT NOT NULL UNIQUE REFERENCES research_reports(id) ON DELETE CASCADE,
  book_id TEXT NOT NULL,
  source_url TEXT,
  book_json TEXT NOT NULL
);

CREATE TABLE outline_nodes (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  parent_id TEXT,
  chapter_id TEXT,
  node_type TEXT NOT NULL,
  title TEXT NOT NULL,
  summary TEXT,
  order_index INTEGER DEFAULT 0,
  estimated_word_count INTEGER DEFAULT 0,
  status TEXT DEFAULT 'draft',
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  deleted_at INTEGER
);

CREATE INDEX idx_outline_nodes_chapter ON outline_nodes(chapter_id);

CREATE INDEX idx_outline_nodes_project ON outline_nodes(project_id, parent_id, order_index);

CREATE TABLE pitch_briefs (
  id TEXT PRIMARY KEY,
  session_id TEXT UNIQUE,
  sections_json TEXT NOT NULL,
  consumed_project_id TEXT,
  consumed_snapshot_json TEXT,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);

CREATE INDEX idx_pitch_briefs_consumed_project ON pitch_briefs(consumed_project_id)
  WHERE consumed_project_id IS NOT NULL;

CREATE TABLE plotline_asset_links (
  plotline_id TEXT NOT NULL REFERENCES plotlines(id) ON DELETE CASCADE,
  asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  link_role TEXT,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  last_synced_at INTEGER,
  content_hash TEXT
  ,
  PRIMARY KEY (plotline_id, asset_id)
);

CREATE INDEX idx_plotline_asset_links_asset ON plotline_asset_links(asset_id, deleted_at);

CREATE INDEX idx_plotline_asset_links_project ON plotline_asset_links(project_id, deleted_at);

CREATE TABLE plotline_effects (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  plotline_id TEXT NOT NULL REFERENCES plotlines(id) ON DELETE CASCADE,
  source_chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
  meaning TEXT NOT NULL,
  new_current_state TEXT,
  lifecycle_action TEXT CHECK (lifecycle_action IN ('resolve', 'reopen')),
  event_refs_json TEXT,
  supporting_quote TEXT,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  last_synced_at INTEGER,
  content_hash TEXT
);

CREATE INDEX idx_plotline_effects_chapter
  ON plotline_effects(project_id, source_chapter_id, deleted_at);

CREATE INDEX idx_plotline_effects_plotline_id ON plotline_effects(plotline_id);

CREATE INDEX idx_plotline_effects_project_plotline
  ON plotline_effects(project_id, plotline_id, deleted_at);

CREATE INDEX idx_plotline_effects_source_chapter_id ON plotline_effects(source_chapter_id);

CREATE TABLE plotline_promises (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  plotline_id TEXT NOT NULL REFERENCES plotlines(id) ON DELETE CASCADE,
  opened_effect_id TEXT NOT NULL REFERENCES plotline_effects(id) ON DELETE CASCADE,
  description TEXT NOT NULL,
  due_chapter_order_index INTEGER,
  paid_off_effect_id TEXT,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  last_synced_at INTEGER,
  content_hash TEXT
);

CREATE INDEX idx_plotline_promises_opened_effect
  ON plotline_promises(opened_effect_id, deleted_at);

CREATE INDEX idx_plotline_promises_paid_effect
  ON plotline_promises(paid_off_effect_id, deleted_at);

CREATE INDEX idx_plotline_promises_plotline_id ON plotline_promises(plotline_id);

CREATE INDEX idx_plotline_promises_project_plotline
  ON plotline_promises(project_id, plotline_id, deleted_at);

CREATE TABLE plotline_proposals (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  source_chapter_id TEXT NOT NULL,
  suggested_name TEXT NOT NULL,
  intent_summary TEXT,
  entry_summary TEXT NOT NULL,
  entry_state_after TEXT,
  idempotency_key TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  supporting_quote TEXT,
  UNIQUE (project_id, idempotency_key)
);

CREATE TABLE plotlines (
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
  content_hash TEXT,
  priority INTEGER DEFAULT 0,
  tags_json TEXT DEFAULT '[]',
  intent_summary TEXT,
  expected_resolution_outline_node_id TEXT,
  reveal_not_before_outline_node_id TEXT,
  agent_guidance TEXT,
  abandoned INTEGER DEFAULT 0
);

CREATE INDEX idx_plotlines_expected_resolution_chapter_id ON plotlines(expected_resolution_chapter_id);

CREATE INDEX idx_plotlines_last_advanced_chapter_id ON plotlines(last_advanced_chapter_id);

CREATE INDEX idx_plotlines_managed_kind ON plotlines(managed_kind, deleted_at);

CREATE INDEX idx_plotlines_project_status ON plotlines(project_id, status, deleted_at);

CREATE INDEX idx_plotlines_start_chapter_id ON plotlines(start_chapter_id);

CREATE TABLE project_assets (
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
  scope TEXT DEFAULT 'project',
  role TEXT,
  order_index INTEGER DEFAULT 0,
  link_type TEXT DEFAULT 'owned',
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT
  ,
  PRIMARY KEY (project_id, asset_id)
);

CREATE INDEX idx_project_assets_asset ON project_assets(asset_id);

CREATE TABLE project_instructions (
  project_id TEXT PRIMARY KEY REFERENCES projects(id) ON DELETE CASCADE,
  content TEXT NOT NULL DEFAULT '',
  updated_at INTEGER NOT NULL,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  deleted_at INTEGER
);

CREATE TABLE project_open_state (
  project_id TEXT PRIMARY KEY REFERENCES projects(id) ON DELETE CASCADE,
  last_open_chapter_id TEXT,
  last_cursor_position_json TEXT,
  last_destination TEXT,
  writing_assistant_preferences_json TEXT,
  last_opened_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  ai_assistant_workspace_json TEXT,
  writing_resume_note TEXT DEFAULT ''
);

CREATE TABLE project_research_reports (
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  report_id TEXT NOT NULL REFERENCES research_reports(id) ON DELETE CASCADE,
  created_at INTEGER NOT NULL,
  PRIMARY KEY (project_id, report_id)
);

CREATE INDEX idx_project_research_reports_report ON project_research_reports(report_id);

CREATE TABLE project_skill_bindings (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  skill_ref_kind TEXT NOT NULL CHECK (skill_ref_kind IN ('built_in', 'user', 'marketplace')),
  skill_ref TEXT NOT NULL,
  resolved_skill_id TEXT,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT
);

CREATE INDEX idx_project_skill_bindings_project
  ON project_skill_bindings(project_id, deleted_at, created_at, id);

CREATE INDEX idx_project_skill_bindings_ref ON project_skill_bindings(skill_ref_kind, skill_ref, deleted_at);

CREATE INDEX idx_project_skill_bindings_resolved ON project_skill_bindings(resolved_skill_id)
  WHERE resolved_skill_id IS NOT NULL;

CREATE TABLE projects (
  id TEXT PRIMARY KEY,
  title TEXT NOT NULL,
  description TEXT,
  genre TEXT DEFAULT '自定义',
  language TEXT DEFAULT 'zh-CN',
  status TEXT DEFAULT 'writing',
  cover_url TEXT,
  estimated_word_count INTEGER DEFAULT 0,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  story_eras_json TEXT DEFAULT '[]',
  submission_platform TEXT,
  banned_lexicon_config TEXT,
  permanently_deleted INTEGER NOT NULL DEFAULT 0,
  last_restored_version INTEGER NOT NULL DEFAULT 0
);

CREATE INDEX idx_projects_deleted ON projects(deleted_at) WHERE deleted_at IS NOT NULL;

CREATE TABLE reference_import_stages (
  id TEXT PRIMARY KEY,
  owner_id TEXT NOT NULL,
  name TEXT NOT NULL,
  raw_bytes BLOB,
  parsed_json TEXT,
  committed_revision_id TEXT,
  created_at INTEGER NOT NULL
);

CREATE INDEX idx_reference_stage_owner ON reference_import_stages(owner_id);

CREATE TABLE reference_source_chapters (
  id TEXT PRIMARY KEY,
  revision_id TEXT NOT NULL REFERENCES reference_source_revisions(id),
  ordinal INTEGER NOT NULL,
  title TEXT NOT NULL,
  char_count INTEGER NOT NULL,
  UNIQUE (revision_id, ordinal)
);

CREATE TABLE reference_source_chunks (
  chapter_id TEXT NOT NULL REFERENCES reference_source_chapters(id) ON DELETE CASCADE,
  start_offset INTEGER NOT NULL,
  body_utf16 BLOB NOT NULL,
  PRIMARY KEY (chapter_id, start_offset)
);

CREATE TABLE reference_source_revisions (
  id TEXT PRIMARY KEY,
  source_id TEXT NOT NULL REFERENCES reference_sources(id),
  title TEXT NOT NULL,
  book_author TEXT NOT NULL,
  format TEXT NOT NULL CHECK (format IN ('txt', 'md', 'epub', 'docx', 'web')),
  structure TEXT NOT NULL CHECK (structure IN ('chapters', 'text')),
  content_hash TEXT NOT NULL,
  parser_version TEXT NOT NULL,
  acquisition_json TEXT,
  chapter_count INTEGER NOT NULL,
  char_count INTEGER NOT NULL,
  created_at INTEGER NOT NULL
);

CREATE INDEX idx_reference_revisions_source ON reference_source_revisions(source_id);

CREATE TABLE reference_sources (
  id TEXT PRIMARY KEY,
  latest_revision_id TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  deleted_at INTEGER
);

CREATE TABLE report_notes (
  id TEXT PRIMARY KEY,
  report_id TEXT NOT NULL REFERENCES research_reports(id) ON DELETE CASCADE,
  section_id TEXT NOT NULL,
  start_offset INTEGER NOT NULL,
  end_offset INTEGER NOT NULL,
  quote TEXT NOT NULL,
  comment TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);

CREATE INDEX idx_report_notes_report ON report_notes(report_id, section_id, start_offset);

CREATE TABLE report_template_links (
  report_revision_id TEXT NOT NULL,
  template_id TEXT NOT NULL REFERENCES templates(id) ON DELETE CASCADE,
  created_at INTEGER NOT NULL,
  PRIMARY KEY (report_revision_id, template_id)
);

CREATE INDEX idx_report_template_links_template ON report_template_links(template_id);

CREATE TABLE research_analysis_drafts (
  task_id TEXT PRIMARY KEY REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
  session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
  title TEXT NOT NULL,
  analysis_json TEXT NOT NULL CHECK (json_valid(analysis_json)),
  revision INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);

CREATE INDEX idx_research_analysis_drafts_session ON research_analysis_drafts(session_id);

CREATE TABLE research_book_identities (
  report_id TEXT PRIMARY KEY REFERENCES research_reports(id) ON DELETE CASCADE,
  book_id TEXT NOT NULL
);

CREATE TABLE research_cleanup_jobs (
  source_id TEXT PRIMARY KEY REFERENCES reference_sources(id),
  delete_reports INTEGER NOT NULL DEFAULT 0,
  state TEXT NOT NULL DEFAULT 'pending' CHECK (state IN ('pending', 'completed')),
  created_at INTEGER NOT NULL,
  completed_at INTEGER
);

CREATE TABLE research_read_spans (
  id TEXT PRIMARY KEY,
  task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
  session_id TEXT NOT NULL,
  run_id TEXT NOT NULL,
  chapter_id TEXT NOT NULL,
  start_offset INTEGER NOT NULL CHECK (start_offset >= 0),
  end_offset INTEGER NOT NULL,
  text_hash TEXT NOT NULL,
  source_fingerprint TEXT,
  requires_delivery INTEGER NOT NULL DEFAULT 0,
  created_at INTEGER NOT NULL,
  CHECK (end_offset > start_offset)
);

CREATE INDEX idx_research_read_spans_run ON research_read_spans(run_id);

CREATE INDEX idx_research_read_spans_task ON research_read_spans(task_id, chapter_id, start_offset);

CREATE TABLE research_reader_delegations (
  child_session_id TEXT PRIMARY KEY REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
  task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
  parent_session_id TEXT NOT NULL
);

CREATE INDEX idx_research_reader_delegations_task
  ON research_reader_delegations(task_id, parent_session_id);

CREATE TABLE research_report_deletions (
  report_id TEXT PRIMARY KEY,
  task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
  state TEXT NOT NULL DEFAULT 'pending' CHECK (state IN ('pending', 'completed'))
);

CREATE INDEX idx_research_report_deletions_task ON research_report_deletions(task_id, state);

CREATE TABLE research_reports (
  id TEXT PRIMARY KEY,
  task_id TEXT NOT NULL UNIQUE REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
  title TEXT NOT NULL,
  book_title TEXT NOT NULL,
  book_author TEXT NOT NULL,
  language TEXT NOT NULL CHECK (language IN ('zh-CN', 'en-US', 'vi-VN', 'th-TH', 'ja-JP', 'ko-KR')),
  snapshot_json TEXT NOT NULL CHECK (
  CASE WHEN json_valid(snapshot_json) THEN coalesce(json_extract(snapshot_json, '$.version') IN (3, 4), 0) ELSE 0 END
  ),
  request_hash TEXT NOT NULL,
  created_at INTEGER NOT NULL
);

CREATE INDEX idx_research_reports_recent ON research_reports(created_at DESC, id DESC);

CREATE TRIGGER research_report_snapshot_immutable BEFORE UPDATE ON research_reports
  BEGIN
  SELECT RAISE(ABORT, 'Research report snapshots are immutable');
END;

CREATE TABLE research_run_owners (
  task_id TEXT PRIMARY KEY REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
  session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
  run_id TEXT NOT NULL,
  source_key TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);

CREATE INDEX idx_research_run_owners_run ON research_run_owners(run_id);

CREATE INDEX idx_research_run_owners_session ON research_run_owners(session_id, updated_at DESC, task_id DESC);

CREATE TABLE research_span_deliveries (
  span_id TEXT NOT NULL REFERENCES research_read_spans(id) ON DELETE CASCADE,
  instance_id TEXT NOT NULL,
  PRIMARY KEY (span_id, instance_id)
);

CREATE TABLE research_task_deletions (
  task_id TEXT PRIMARY KEY REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
  state TEXT NOT NULL DEFAULT 'pending' CHECK (state IN ('pending', 'completed'))
);

CREATE TABLE restored_events (
  deleted_asset_id TEXT PRIMARY KEY,
  asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE
);

CREATE INDEX idx_restored_events_asset_id ON restored_events(asset_id);

CREATE TABLE schema_migrations (
  version INTEGER PRIMARY KEY,
  name TEXT NOT NULL,
  applied_at INTEGER NOT NULL
);

CREATE TABLE story_claims (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  claim_text TEXT NOT NULL,
  normalized_text TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  last_synced_at INTEGER,
  content_hash TEXT
);

CREATE INDEX idx_story_claims_project ON story_claims(project_id);

CREATE TABLE style_profile_entries (
  id TEXT PRIMARY KEY,
  scope TEXT NOT NULL CHECK (scope IN ('project', 'global')),
  project_id TEXT REFERENCES projects(id) ON DELETE CASCADE,
  kind TEXT NOT NULL CHECK (kind IN ('category_suppression', 'term_suppression', 'model_preference')),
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

CREATE INDEX idx_style_profile_entries_scope
  ON style_profile_entries(scope, project_id, deleted_at, revoked_at);

CREATE INDEX idx_style_profile_entries_target ON style_profile_entries(target_key);

CREATE TABLE sync_backfill_state (
  owner_user_id TEXT NOT NULL,
  run_kind TEXT NOT NULL CHECK (run_kind IN ('initial', 'manual')),
  table_index INTEGER NOT NULL DEFAULT 0,
  after_key TEXT NOT NULL DEFAULT '',
  recorded_count INTEGER NOT NULL DEFAULT 0,
  scanned_count INTEGER NOT NULL DEFAULT 0,
  complete INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (owner_user_id, run_kind)
);

CREATE TABLE sync_cloud_resource_usage (
  owner_user_id TEXT PRIMARY KEY,
  usage_json TEXT NOT NULL,
  updated_at INTEGER NOT NULL
);

CREATE TABLE sync_conflicts (
  id TEXT PRIMARY KEY,
  entity_table TEXT NOT NULL,
  entity_id TEXT NOT NULL,
  local_operation_id TEXT,
  remote_operation_id TEXT,
  conflict_type TEXT NOT NULL,
  local_payload_json TEXT NOT NULL,
  remote_payload_json TEXT NOT NULL,
  resolved_at INTEGER,
  resolution_json TEXT,
  created_at INTEGER NOT NULL
);

CREATE INDEX idx_sync_conflicts_entity ON sync_conflicts(entity_table, entity_id, resolved_at);

CREATE INDEX idx_sync_conflicts_open ON sync_conflicts(created_at DESC, id) WHERE resolved_at IS NULL;

CREATE TABLE sync_cursors (
  scope TEXT PRIMARY KEY,
  cursor_value TEXT NOT NULL,
  updated_at INTEGER NOT NULL
);

CREATE TABLE sync_entity_evidence (
  owner_user_id TEXT NOT NULL DEFAULT '',
  entity_type TEXT NOT NULL,
  local_id TEXT NOT NULL,
  origin TEXT NOT NULL DEFAULT 'legacy-unknown' CHECK (origin IN ('never-sent', 'legacy-unknown')),
  attempted_version INTEGER,
  attempted_hash TEXT,
  attempted_generation INTEGER,
  confirmed_version INTEGER,
  confirmed_hash TEXT,
  confirmed_deleted INTEGER,
  confirmed_generation INTEGER,
  confirmed_words TEXT,
  PRIMARY KEY (owner_user_id, entity_type, local_id)
);

CREATE TABLE sync_operations (
  id TEXT PRIMARY KEY,
  device_id TEXT NOT NULL,
  entity_table TEXT NOT NULL,
  entity_id TEXT NOT NULL,
  operation_type TEXT NOT NULL CHECK (operation_type IN ('create', 'update', 'delete', 'restore')),
  base_version INTEGER,
  next_version INTEGER NOT NULL,
  payload_json TEXT NOT NULL,
  content_hash TEXT,
  created_at INTEGER NOT NULL,
  dead_at INTEGER,
  dead_reason TEXT,
  attempt_count INTEGER NOT NULL DEFAULT 0,
  next_attempt_at INTEGER NOT NULL DEFAULT 0,
  failure_code TEXT
);

CREATE INDEX idx_sync_operations_dead ON sync_operations(dead_at) WHERE dead_at IS NOT NULL;

CREATE INDEX idx_sync_operations_due
  ON sync_operations(operation_type <> 'delete', next_attempt_at, created_at, id) WHERE dead_at IS NULL;

CREATE INDEX idx_sync_operations_entity
  ON sync_operations(entity_table, entity_id, next_version, created_at, id);

CREATE TABLE sync_pull_progress (
  cursor_scope TEXT PRIMARY KEY,
  needs_more INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE sync_recovery_entries (
  id TEXT PRIMARY KEY,
  owner_user_id TEXT NOT NULL,
  entity_type TEXT NOT NULL,
  source_id TEXT NOT NULL,
  reason TEXT NOT NULL,
  payload_json TEXT NOT NULL,
  snapshot_hash TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  UNIQUE (owner_user_id, entity_type, source_id, snapshot_hash)
);

CREATE INDEX idx_sync_recovery_entries_owner ON sync_recovery_entries(owner_user_id, created_at DESC, id);

CREATE TABLE sync_remote_inbox (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  entity_type TEXT NOT NULL,
  local_id TEXT NOT NULL,
  payload_json TEXT NOT NULL,
  version INTEGER NOT NULL,
  deleted INTEGER NOT NULL DEFAULT 0,
  updated_by_device_id TEXT,
  received_at INTEGER NOT NULL,
  apply_state TEXT NOT NULL DEFAULT 'pending' CHECK (apply_state IN ('pending', 'dead')),
  attempts INTEGER NOT NULL DEFAULT 0,
  last_error TEXT,
  permanently_deleted INTEGER NOT NULL DEFAULT 0,
  content_hash TEXT,
  UNIQUE (entity_type, local_id, version)
);

CREATE INDEX idx_sync_remote_inbox_next ON sync_remote_inbox(apply_state, attempts, id);

CREATE INDEX idx_sync_remote_inbox_state ON sync_remote_inbox(apply_state, id);

CREATE TABLE sync_replica_scan_state (
  owner_user_id TEXT NOT NULL,
  channel TEXT NOT NULL,
  table_index INTEGER NOT NULL DEFAULT 0,
  after_key TEXT NOT NULL DEFAULT '',
  last_completed_at INTEGER NOT NULL DEFAULT 0,
  checked_count INTEGER NOT NULL DEFAULT 0,
  repair_count INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (owner_user_id, channel)
);

CREATE TABLE sync_run_state (
  owner_user_id TEXT NOT NULL,
  channel TEXT NOT NULL CHECK (channel IN ('metadata', 'yjs', 'media')),
  scope_id TEXT NOT NULL,
  attempt_count INTEGER NOT NULL DEFAULT 0,
  last_attempt_at INTEGER NOT NULL,
  last_success_at INTEGER,
  failure_code TEXT,
  retry_at INTEGER,
  unresolved_count INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (owner_user_id, channel, scope_id)
);

CREATE INDEX idx_sync_run_state_failed ON sync_run_state(owner_user_id) WHERE failure_code IS NOT NULL;

CREATE TABLE sync_work_cursors (
  owner_user_id TEXT NOT NULL,
  kind TEXT NOT NULL,
  after_key TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (owner_user_id, kind)
);

CREATE TABLE template_application_steps (
  application_id TEXT NOT NULL REFERENCES template_applications(id) ON DELETE CASCADE,
  step_key TEXT NOT NULL,
  input_hash TEXT NOT NULL,
  result_json TEXT NOT NULL,
  PRIMARY KEY (application_id, step_key)
);

CREATE TABLE template_application_turns (
  run_id TEXT NOT NULL REFERENCES ai_assistant_runs(id) ON DELETE CASCADE,
  application_id TEXT NOT NULL REFERENCES template_applications(id) ON DELETE CASCADE,
  author_decision TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  plan_basis_hash TEXT,
  plan_basis_revision INTEGER,
  PRIMARY KEY (run_id, application_id)
);

CREATE INDEX idx_application_turns_application ON template_application_turns(application_id);

CREATE TABLE template_applications (
  id TEXT PRIMARY KEY,
  session_id TEXT NOT NULL,
  trigger_message_id TEXT NOT NULL,
  template_id TEXT NOT NULL,
  snapshot_json TEXT,
  mode TEXT NOT NULL CHECK (mode IN ('new_novel', 'existing_project')),
  project_id TEXT,
  created_at INTEGER NOT NULL,
  plan_json TEXT,
  plan_revision INTEGER NOT NULL DEFAULT 0,
  plan_hash TEXT,
  confirmed_hash TEXT,
  plan_status TEXT
  CHECK (plan_status IS NULL OR plan_status IN ('ready_for_review', 'cancelled', 'completed')),
  adoption_json TEXT,
  creation_result_json TEXT,
  plan_input_json TEXT,
  plan_source_json TEXT
);

CREATE INDEX idx_applications_trigger ON template_applications(session_id, trigger_message_id);

CREATE TABLE templates (
  id TEXT PRIMARY KEY,
  creation_intent_id TEXT NOT NULL UNIQUE,
  creation_hash TEXT NOT NULL,
  origin TEXT NOT NULL CHECK (origin IN ('manual', 'deconstruction', 'copy')),
  provenance_json TEXT,
  derived_from_json TEXT,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  copy_input_hash TEXT,
  title TEXT NOT NULL DEFAULT '',
  sections_json TEXT NOT NULL DEFAULT '[]',
  structure_json TEXT,
  content_hash TEXT NOT NULL DEFAULT ''
);

CREATE INDEX idx_templates_recent ON templates(updated_at DESC, id DESC);

CREATE TABLE tool_write_receipts (
  tool_instance_id TEXT PRIMARY KEY,
  run_id TEXT,
  tool_name TEXT NOT NULL,
  receipt_json TEXT NOT NULL CHECK (json_valid(receipt_json)),
  created_at INTEGER NOT NULL
);

CREATE INDEX idx_tool_write_receipts_run ON tool_write_receipts(run_id);

CREATE TABLE unsaved_texts (
  key TEXT PRIMARY KEY,
  kept_at INTEGER NOT NULL,
  -- Null once the text was saved or given up.
  json TEXT
);

CREATE TABLE user_memories (
  id TEXT PRIMARY KEY,
  content TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT,
  deleted_at INTEGER
);

CREATE TABLE user_settings (
  key TEXT PRIMARY KEY,
  value_json TEXT NOT NULL,
  updated_at INTEGER NOT NULL
);

CREATE TABLE user_skill_contents (
  id TEXT PRIMARY KEY,
  name TEXT,
  display_name TEXT,
  display_name_en TEXT,
  description TEXT,
  description_en TEXT,
  body_markdown TEXT,
  body_markdown_en TEXT,
  target_agents TEXT,
  can_auto_trigger INTEGER,
  can_command INTEGER,
  category TEXT,
  contains_user_prose INTEGER,
  reference_manifest_json TEXT,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT
);

CREATE TABLE user_skill_reference_contents (
  id TEXT PRIMARY KEY,
  skill_id TEXT,
  name TEXT,
  description TEXT,
  description_en TEXT,
  body_markdown TEXT,
  body_markdown_en TEXT,
  position INTEGER,
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT
);

CREATE INDEX idx_user_skill_reference_contents_skill ON user_skill_reference_contents(skill_id, deleted_at);

CREATE VIEW visible_asset_state_deltas AS SELECT * FROM asset_state_deltas;

CREATE VIEW visible_claim_stance_changes AS SELECT * FROM claim_stance_changes;

CREATE VIEW visible_event_awareness_changes AS SELECT * FROM event_awareness_changes;

CREATE VIEW visible_plotline_asset_links AS SELECT * FROM plotline_asset_links;

CREATE VIEW visible_plotline_effects AS SELECT * FROM plotline_effects;

CREATE VIEW visible_plotline_promises AS SELECT * FROM plotline_promises;

CREATE VIEW visible_story_claims AS SELECT * FROM story_claims;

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
