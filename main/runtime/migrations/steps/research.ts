import type { Database } from 'better-sqlite3'
import { legacyResearchReportSchema, legacyResearchReportText } from '../../../../shared/research/index.ts'
import type { Migration } from '../migration.ts'

export const CREATIVE_REFERENCE_SOURCES_MIGRATION: Migration = {
  version: 143,
  name: 'creative_reference_sources',
  sql: `
    CREATE TABLE reference_sources (
      id TEXT PRIMARY KEY,
      latest_revision_id TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      deleted_at INTEGER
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
  `,
}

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

export const RESEARCH_DELETION_MIGRATION: Migration = {
  version: 147,
  name: 'research_deletion',
  // Deletions are recorded first and finished after a restart. The report is gone by then, its task is not.
  sql: `
    CREATE TABLE research_cleanup_jobs (
      source_id TEXT PRIMARY KEY REFERENCES reference_sources(id),
      delete_reports INTEGER NOT NULL DEFAULT 0,
      state TEXT NOT NULL DEFAULT 'pending' CHECK (state IN ('pending', 'completed')),
      created_at INTEGER NOT NULL,
      completed_at INTEGER
    );
    CREATE TABLE research_task_deletions (
      task_id TEXT PRIMARY KEY REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
      state TEXT NOT NULL DEFAULT 'pending' CHECK (state IN ('pending', 'completed'))
    );
    CREATE TABLE research_report_deletions (
      report_id TEXT PRIMARY KEY,
      task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
      state TEXT NOT NULL DEFAULT 'pending' CHECK (state IN ('pending', 'completed'))
    );
    CREATE INDEX idx_research_report_deletions_task ON research_report_deletions(task_id, state);
  `,
}

export const DECONSTRUCTION_SUMMARY_MIGRATION: Migration = {
  version: 148,
  name: 'deconstruction_summary',
  // The summary of a task counts its units by status.
  sql: `CREATE INDEX idx_deconstruction_units_status ON deconstruction_units(task_id, status)`,
}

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
  `,
}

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

export const TEMPLATE_ONLY_STAGING_MIGRATION: Migration = {
  version: 154,
  name: 'template_only_staging',
  sql: `ALTER TABLE deconstruction_template_staging DROP COLUMN report_json`,
}

export const ACQUISITION_GUARDRAILS_MIGRATION: Migration = {
  version: 155,
  name: 'acquisition_guardrails',
  sql: `ALTER TABLE deconstruction_acquisitions ADD COLUMN source_revision_id TEXT`,
}

export const RESEARCH_RUN_OWNERSHIP_MIGRATION: Migration = {
  version: 158,
  name: 'research_run_ownership',
  // The run may be deleted and its task claimed again, so it is named without a reference.
  sql: `
    CREATE TABLE research_run_owners (
      task_id TEXT PRIMARY KEY REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
      session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      run_id TEXT NOT NULL,
      source_key TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
    CREATE INDEX idx_research_run_owners_session ON research_run_owners(session_id, updated_at DESC, task_id DESC);
    CREATE INDEX idx_research_run_owners_run ON research_run_owners(run_id);
  `,
}

export const RESEARCH_SOURCE_READ_RUN_MIGRATION: Migration = {
  version: 162,
  name: 'research_source_read_run',
  sql: `
    CREATE TABLE research_reader_delegations (
      child_session_id TEXT PRIMARY KEY REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      task_id TEXT NOT NULL REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
      parent_session_id TEXT NOT NULL
    );
    CREATE INDEX idx_research_reader_delegations_task
      ON research_reader_delegations(task_id, parent_session_id);
  `,
}

export const RESEARCH_READ_SPANS_MIGRATION: Migration = {
  version: 164,
  name: 'research_read_spans',
  sql: `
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
    CREATE INDEX idx_research_read_spans_task ON research_read_spans(task_id, chapter_id, start_offset);
    CREATE INDEX idx_research_read_spans_run ON research_read_spans(run_id);
    CREATE TABLE research_span_deliveries (
      span_id TEXT NOT NULL REFERENCES research_read_spans(id) ON DELETE CASCADE,
      instance_id TEXT NOT NULL,
      PRIMARY KEY (span_id, instance_id)
    );
  `,
}

export const DECONSTRUCTION_GROUP_DRAFTS_MIGRATION: Migration = {
  version: 165,
  name: 'deconstruction_group_drafts',
  sql: `
    ALTER TABLE deconstruction_reading_groups ADD COLUMN draft_json TEXT;
    ALTER TABLE deconstruction_reading_groups ADD COLUMN draft_revision INTEGER NOT NULL DEFAULT 0;
  `,
}

export const RESEARCH_REPORT_DRAFTS_MIGRATION: Migration = {
  version: 167,
  name: 'research_report_drafts',
  // Report drafts found their form at version 174; this number stays taken.
  sql: '',
}

export const RESEARCH_REPORT_SNAPSHOTS_MIGRATION: Migration = {
  version: 173,
  name: 'research_report_snapshots',
  sql: `
    CREATE TABLE research_reports (
      id TEXT PRIMARY KEY,
      task_id TEXT NOT NULL UNIQUE REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
      title TEXT NOT NULL,
      book_title TEXT NOT NULL,
      book_author TEXT NOT NULL,
      language TEXT NOT NULL CHECK (language IN ('zh-CN', 'en-US')),
      snapshot_json TEXT NOT NULL CHECK (
        json_valid(snapshot_json) AND json_extract(snapshot_json, '$.version') IS 3
      ),
      request_hash TEXT NOT NULL,
      created_at INTEGER NOT NULL
    );
    CREATE TRIGGER research_report_snapshot_immutable BEFORE UPDATE ON research_reports
    BEGIN
      SELECT RAISE(ABORT, 'Research report snapshots are immutable');
    END;
  `,
}

export const RESEARCH_ANALYSIS_DRAFTS_MIGRATION: Migration = {
  version: 174,
  name: 'research_analysis_drafts',
  sql: `
    CREATE TABLE research_analysis_drafts (
      task_id TEXT PRIMARY KEY REFERENCES deconstruction_tasks(id) ON DELETE CASCADE,
      session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
      title TEXT NOT NULL,
      analysis_json TEXT NOT NULL CHECK (json_valid(analysis_json)),
      revision INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
  `,
}

export const RESEARCH_BOOK_IDENTITIES_MIGRATION: Migration = {
  version: 179,
  name: 'research_book_identities',
  sql: `
    CREATE TABLE research_book_identities (
      report_id TEXT PRIMARY KEY REFERENCES research_reports(id) ON DELETE CASCADE,
      book_id TEXT NOT NULL
    );
  `,
}

export const MARKDOWN_RESEARCH_REPORTS_MIGRATION: Migration = {
  version: 180,
  name: 'markdown_research_reports',
  sql: '',
  run: convertLegacyAnalyses,
}

/** The sections of an analysis and the fields of the older, structured one that became each of them. */
const SECTIONS_FROM_LEGACY_FIELDS = {
  positioning: ['thesis'],
  differentiation: ['mechanisms', 'focusStudies'],
  plot: ['arcProgression'],
  recipe: ['takeaways'],
  limitations: ['uncertainties'],
} as const

const LEGACY_FIELDS = Object.values(SECTIONS_FROM_LEGACY_FIELDS).flat()

function convertLegacyAnalyses(connection: Database): void {
  const drafts = connection
    .prepare<[], { task_id: string; analysis_json: string }>(
      'SELECT task_id, analysis_json FROM research_analysis_drafts',
    )
    .all()
  const update = connection.prepare('UPDATE research_analysis_drafts SET analysis_json = ? WHERE task_id = ?')
  for (const draft of drafts) {
    const analysis: unknown = JSON.parse(draft.analysis_json)
    // The column admits every JSON value, also those that hold no fields.
    if (typeof analysis !== 'object' || analysis === null || Array.isArray(analysis)) continue
    if (!LEGACY_FIELDS.some((field) => Object.hasOwn(analysis, field))) continue
    update.run(JSON.stringify(withMarkdownSections({ ...analysis })), draft.task_id)
  }
}

function withMarkdownSections(analysis: Record<string, unknown>): Record<string, unknown> {
  for (const [section, fields] of Object.entries(SECTIONS_FROM_LEGACY_FIELDS)) {
    const legacy = legacyResearchReportSchema.safeParse(
      Object.fromEntries(fields.map((field) => [field, analysis[field]])),
    )
    // What cannot be read is kept as it is rather than lost.
    if (!legacy.success) continue
    const text = legacyResearchReportText(legacy.data, 'en-US')
    if (text) analysis[section] = [analysis[section], text].filter(Boolean).join('\n\n')
    for (const field of fields) delete analysis[field]
  }
  return analysis
}

export const RESEARCH_ASSET_LINKS_MIGRATION: Migration = {
  version: 181,
  name: 'research_asset_links',
  sql: `
    CREATE TABLE project_research_reports (
      project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
      report_id TEXT NOT NULL REFERENCES research_reports(id) ON DELETE CASCADE,
      created_at INTEGER NOT NULL,
      PRIMARY KEY (project_id, report_id)
    );
    CREATE INDEX idx_project_research_reports_report ON project_research_reports(report_id);
    CREATE TABLE official_report_imports (
      pair_id TEXT PRIMARY KEY,
      report_id TEXT NOT NULL UNIQUE REFERENCES research_reports(id) ON DELETE CASCADE,
      book_id TEXT NOT NULL,
      source_url TEXT,
      book_json TEXT NOT NULL
    );
  `,
}

export const WEB_READING_PAGES_MIGRATION: Migration = {
  version: 182,
  name: 'web_reading_pages',
  sql: `
    ALTER TABLE deconstruction_acquired_chapters ADD COLUMN reading_unit TEXT NOT NULL DEFAULT 'chapter';
    ALTER TABLE deconstruction_acquired_chapters ADD COLUMN source_truncated INTEGER NOT NULL DEFAULT 0;
  `,
}

export const REPORT_NOTES_MIGRATION: Migration = {
  version: 184,
  name: 'report_notes',
  sql: `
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
  `,
}

export const REPORT_LANGUAGES_MIGRATION: Migration = {
  version: 185,
  name: 'report_languages',
  requiresForeignKeysOff: true,
  sql: `
    CREATE TABLE research_reports_new (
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
    INSERT INTO research_reports_new (
      id, task_id, title, book_title, book_author, language, snapshot_json, request_hash, created_at
    )
    SELECT id, task_id, title, book_title, book_author, language, snapshot_json, request_hash, created_at
    FROM research_reports;
    DROP TABLE research_reports;
    ALTER TABLE research_reports_new RENAME TO research_reports;
    CREATE INDEX idx_research_reports_recent ON research_reports(created_at DESC, id DESC);
    CREATE TRIGGER research_report_snapshot_immutable BEFORE UPDATE ON research_reports
    BEGIN
      SELECT RAISE(ABORT, 'Research report snapshots are immutable');
    END;
  `,
}
