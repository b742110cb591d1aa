/*
 * Builds the storage for imported reference texts and for the research done on them, from reading
 * spans and drafts to finished reports, their notes and their links to projects. Nearly everything
 * hangs off a row of deconstruction_tasks and goes with it. Most steps are SQL alone; the one at
 * version 180 instead runs code that reads the stored drafts, turns their structured fields into
 * Markdown sections and writes them back. Later steps index, extend or rebuild tables of earlier
 * ones, so they have to run in the order of version.
 */
import type { Database } from 'better-sqlite3'
import { legacyResearchReportSchema, legacyResearchReportText } from '../../../../shared/research/index.ts'
import type { Migration } from '../migration.ts'

/**
 * A source has revisions, a revision has chapters, and a chapter's text lies in chunks keyed by
 * their start offset. Source and revision name each other, but only source_id is a foreign key:
 * the source can be inserted first with a latest_revision_id that does not exist yet. Only chunks
 * are removed by cascade. With foreign keys enforced, chapters have to be deleted before their
 * revision, and revisions before their source.
 */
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

/**
 * Each table has the deleted thing as its primary key, so a deletion is recorded once and its
 * state moves from pending to completed. A report_id has no foreign key and therefore outlasts its
 * report. The source_id of a cleanup job does have one, without a cascade, so the row of the
 * source has to stay as long as its job does.
 */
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

/**
 * With task_id as the primary key a task has one owner at a time, and a new claim has to replace
 * the row rather than add one. Deleting the session removes its ownership, while deleting the run
 * leaves the row. The session index yields the latest tasks first, with task_id settling equal
 * times.
 */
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

/**
 * A child session can read for one task only, since it is the primary key. The row goes with the
 * child or the task, but not with the parent, whose id is kept without a reference.
 */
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

/**
 * A span covers at least one position: 0 to 1 is accepted, 0 to 0 is refused. Session and run are
 * named without references, so the record of what was read outlives both and goes only with the
 * task. The key of a delivery is the pair of span and instance, so one span may reach several
 * instances but is noted once for each.
 */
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

export const RESEARCH_REPORT_DRAFTS_MIGRATION: Migration = {
  version: 167,
  name: 'research_report_drafts',
  // Report drafts found their form at version 174; this number stays taken.
  sql: '',
}

/**
 * UNIQUE on task_id allows one report per task. The version is compared with IS because a CHECK
 * accepts NULL: for a snapshot without a version, = 3 would give NULL and let it in, while IS 3
 * gives 0 and refuses it. The trigger aborts an update of any column, the title included, so a
 * report can only be inserted or deleted.
 */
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

/**
 * A task has one draft, which goes with the task or with the session. The check on analysis_json
 * asks only for valid JSON, not for an object or for certain fields, so readers have to test the
 * shape themselves, as convertLegacyAnalyses does.
 */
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

/**
 * Since the book id has a table of its own, it can be set or changed later although the trigger on
 * research_reports refuses every update there.
 */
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

/**
 * The schema stays as it is and run does all the work, because the conversion needs the shared
 * schema and text functions. The function is hoisted, so it can be named here, but the constants
 * that it reads are set further down: run may only be called once the module has loaded.
 */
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

/**
 * The field names of all sections in one flat list, from thesis to uncertainties. A field added to
 * the map above is thereby also looked for when drafts are chosen for conversion.
 */
const LEGACY_FIELDS = Object.values(SECTIONS_FROM_LEGACY_FIELDS).flat()

/**
 * Rewrites the drafts that still have at least one older field and leaves the others untouched.
 * Fields that were converted are deleted, so a draft without leftovers would be passed over in a
 * second run. Nothing is caught here: an error ends the loop and reaches the caller of run.
 */
function convertLegacyAnalyses(connection: Database): void {
  // All rows are fetched before the first update, because better-sqlite3 refuses to run another
  // statement on a connection while a query is still being iterated.
  const drafts = connection
    .prepare<[], { task_id: string; analysis_json: string }>(
      'SELECT task_id, analysis_json FROM research_analysis_drafts',
    )
    .all()
  // Prepared once and run for each draft. It changes the analysis alone; revision and updated_at
  // keep their values.
  const update = connection.prepare('UPDATE research_analysis_drafts SET analysis_json = ? WHERE task_id = ?')
  for (const draft of drafts) {
    // The CHECK on the column guarantees JSON that parses, but says nothing of its shape, hence
    // unknown.
    const analysis: unknown = JSON.parse(draft.analysis_json)
    // The column admits every JSON value, also those that hold no fields.
    if (typeof analysis !== 'object' || analysis === null || Array.isArray(analysis)) continue
    // The presence of a field counts, not its value: { "thesis": null } goes on to the conversion,
    // while { "plot": "x" } is skipped and its stored text is not even serialized anew.
    if (!LEGACY_FIELDS.some((field) => Object.hasOwn(analysis, field))) continue
    // A shallow copy is enough, since withMarkdownSections only sets and deletes keys at the top
    // level. It also turns the narrowed object into the record type that the function takes.
    update.run(JSON.stringify(withMarkdownSections({ ...analysis })), draft.task_id)
  }
}

/**
 * Changes the object it is given and returns the same one. Each section is converted on its own:
 * if mechanisms or focusStudies cannot be read, both stay and differentiation is left alone, while
 * the other sections are still converted. Keys that belong to no section pass through unchanged.
 */
function withMarkdownSections(analysis: Record<string, unknown>): Record<string, unknown> {
  for (const [section, fields] of Object.entries(SECTIONS_FROM_LEGACY_FIELDS)) {
    // The schema sees only the fields of this section, so a bad value elsewhere cannot make it
    // fail. A field that the draft lacks is passed as undefined, and the schema decides whether
    // that will do.
    const legacy = legacyResearchReportSchema.safeParse(
      Object.fromEntries(fields.map((field) => [field, analysis[field]])),
    )
    // What cannot be read is kept as it is rather than lost.
    if (!legacy.success) continue
    // The table of drafts has no language column, so the language is fixed here for every draft.
    const text = legacyResearchReportText(legacy.data, 'en-US')
    // Text already in the section comes first and the converted text follows after a blank line:
    // 'A' and 'B' become 'A\n\nB'. filter(Boolean) drops a missing or empty section, so the result
    // is then 'B' without leading blank lines. If the conversion yields no text, the section is
    // neither changed nor created.
    if (text) analysis[section] = [analysis[section], text].filter(Boolean).join('\n\n')
    // Fields that could be read go even if they yielded no text; otherwise the draft would still
    // count as an older one.
    for (const field of fields) delete analysis[field]
  }
  return analysis
}

/**
 * The primary key of project_research_reports starts with the project, so finding the projects of
 * a report needs the separate index, as does the cascade from a deleted report. Two other indexes
 * are for tables of earlier steps, which have to exist by now. An official pair and its report
 * belong together one to one, and deleting the report frees the pair_id to be imported again.
 */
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
    CREATE INDEX idx_report_template_links_template ON report_template_links(template_id);
    CREATE INDEX idx_research_analysis_drafts_session ON research_analysis_drafts(session_id);
    CREATE TABLE official_report_imports (
      pair_id TEXT PRIMARY KEY,
      report_id TEXT NOT NULL UNIQUE REFERENCES research_reports(id) ON DELETE CASCADE,
      book_id TEXT NOT NULL,
      source_url TEXT,
      book_json TEXT NOT NULL
    );
  `,
}

/**
 * A note goes with its report. section_id is plain text without a reference, because sections are
 * not rows of a table. The index returns the notes of a report by section and, within it, in the
 * order of their start.
 */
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

/**
 * SQLite cannot alter a CHECK, so the table is built anew, filled and renamed. Foreign keys have
 * to be off: DROP TABLE first deletes the rows, which would cascade into notes, book identities,
 * project links and imports. The trigger vanishes with the old table and is created again. CASE
 * keeps json_extract, which raises an error on malformed JSON, behind json_valid. coalesce turns
 * the NULL of a missing version into 0, since a CHECK accepts NULL: '{}' is refused,
 * '{"version":4}' passes.
 */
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
