/*
 * Lays down the tables for reusable story templates, the applications made from them and the
 * drafts an assistant session keeps. They start out as story blueprints with numbered revisions;
 * version 161 renames them to templates, and 177 folds the current revision into the template row
 * and drops the revisions table. Each step's SQL uses the table and column names that the earlier
 * ones left, so the order of versions matters. JSON stored in applications, assistant runs and
 * message parts is rewritten along with the tables.
 */
import type { Migration } from '../migration.ts'

/**
 * The first table holds identity and origin, the second the content, one row per revision. No
 * foreign key ties current_revision to an existing revision, so whoever writes must keep the two
 * in step; version 177 joins on exactly this number. The unique creation_intent_id lets one intent
 * create a single blueprint. Revisions refer to their blueprint without a cascade, so with foreign
 * keys enforced a blueprint that has revisions cannot simply be deleted.
 */
export const STORY_BLUEPRINTS_MIGRATION: Migration = {
  version: 144,
  name: 'story_blueprints',
  sql: `
    CREATE TABLE story_blueprints (
      id TEXT PRIMARY KEY,
      creation_intent_id TEXT NOT NULL UNIQUE,
      creation_hash TEXT NOT NULL,
      current_revision INTEGER NOT NULL,
      origin TEXT NOT NULL CHECK (origin IN ('manual', 'deconstruction', 'copy')),
      provenance_json TEXT,
      derived_from_json TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      deleted_at INTEGER
    );
    CREATE TABLE story_blueprint_revisions (
      blueprint_id TEXT NOT NULL REFERENCES story_blueprints(id),
      revision INTEGER NOT NULL,
      schema_version INTEGER NOT NULL,
      title TEXT NOT NULL,
      sections_json TEXT NOT NULL,
      section_count INTEGER NOT NULL,
      content_hash TEXT NOT NULL,
      actor TEXT NOT NULL CHECK (actor IN ('author', 'agent')),
      created_at INTEGER NOT NULL,
      PRIMARY KEY (blueprint_id, revision)
    );
    CREATE INDEX idx_story_blueprints_recent ON story_blueprints(updated_at DESC, id DESC);
  `,
}

/**
 * Deleting a session fires the trigger, and the applications it removes take their turns and steps
 * along by cascade, provided foreign keys are enforced. A turn also goes with its run. Its primary
 * key begins with run_id, so finding turns by application needs an index of its own; the steps
 * need none, because their key already begins with application_id. That key also keeps one result
 * per step of an application, stored beside the hash of its input.
 */
export const BLUEPRINT_APPLICATIONS_MIGRATION: Migration = {
  version: 146,
  name: 'blueprint_applications',
  // An application keeps its own snapshot: it refers to neither its blueprint nor its novel. It goes with its
  // session, but by a trigger: one that the author starts without the assistant names a session that never was.
  sql: `
    CREATE TABLE blueprint_applications (
      id TEXT PRIMARY KEY,
      session_id TEXT NOT NULL,
      trigger_message_id TEXT NOT NULL,
      blueprint_id TEXT NOT NULL,
      blueprint_revision INTEGER NOT NULL,
      snapshot_json TEXT,
      mode TEXT NOT NULL CHECK (mode IN ('new_novel', 'existing_project')),
      project_id TEXT,
      created_at INTEGER NOT NULL
    );
    CREATE INDEX idx_applications_trigger ON blueprint_applications(session_id, trigger_message_id);
    CREATE TRIGGER applications_end_with_session AFTER DELETE ON ai_assistant_sessions
    BEGIN
      DELETE FROM blueprint_applications WHERE session_id = OLD.id;
    END;
    CREATE TABLE blueprint_application_turns (
      run_id TEXT NOT NULL REFERENCES ai_assistant_runs(id) ON DELETE CASCADE,
      application_id TEXT NOT NULL REFERENCES blueprint_applications(id) ON DELETE CASCADE,
      author_decision TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      PRIMARY KEY (run_id, application_id)
    );
    CREATE INDEX idx_application_turns_application ON blueprint_application_turns(application_id);
    CREATE TABLE blueprint_application_steps (
      application_id TEXT NOT NULL REFERENCES blueprint_applications(id) ON DELETE CASCADE,
      step_key TEXT NOT NULL,
      input_hash TEXT NOT NULL,
      result_json TEXT NOT NULL,
      PRIMARY KEY (application_id, step_key)
    );
    ALTER TABLE ai_assistant_sessions ADD COLUMN blueprint_application_id TEXT;
  `,
}

/**
 * Revisions saved earlier hold NULL here, so a reader has to cope with a revision that has
 * sections but no structure. Version 177 carries the value over to the template.
 */
export const BLUEPRINT_STRUCTURE_MIGRATION: Migration = {
  version: 150,
  name: 'blueprint_structure',
  sql: `ALTER TABLE story_blueprint_revisions ADD COLUMN structure_json TEXT`,
}

/**
 * An application from before this step has no plan: its plan_json and plan_status are NULL and its
 * plan_revision is 0. The CHECK spells out that NULL is allowed, so existing rows pass it. The
 * hash of the plan and the confirmed hash are separate columns, so a plan can change while the
 * earlier confirmation stays on record.
 */
export const TEMPLATE_APPLICATION_PLANS_MIGRATION: Migration = {
  version: 152,
  name: 'template_application_plans',
  sql: `
    ALTER TABLE blueprint_applications ADD COLUMN plan_json TEXT;
    ALTER TABLE blueprint_applications ADD COLUMN plan_revision INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE blueprint_applications ADD COLUMN plan_hash TEXT;
    ALTER TABLE blueprint_applications ADD COLUMN confirmed_hash TEXT;
    ALTER TABLE blueprint_applications ADD COLUMN plan_status TEXT
      CHECK (plan_status IS NULL OR plan_status IN ('ready_for_review', 'cancelled', 'completed'));
    ALTER TABLE blueprint_applications ADD COLUMN adoption_json TEXT;
    ALTER TABLE blueprint_applications ADD COLUMN creation_result_json TEXT;
  `,
}

/**
 * Nullable, so applications planned earlier have no recorded input. Version 177 moves an
 * adaptedTemplate object out of this JSON into plan_source_json.
 */
export const TEMPLATE_PLAN_INPUT_MIGRATION: Migration = {
  version: 159,
  name: 'template_plan_input',
  sql: `ALTER TABLE blueprint_applications ADD COLUMN plan_input_json TEXT`,
}

/**
 * SQLite cannot alter a CHECK, so allowing the phase 'template' takes a rebuilt tasks table, and
 * the CASE turns 'blueprint' into 'template', which the new CHECK would otherwise reject. With
 * foreign keys enforced, DROP TABLE first deletes all rows and would touch whatever refers to
 * them, hence the flag. Dropping the table also drops its index and trigger, so both are created
 * again. The trigger looks at the old row: one UPDATE that both marks a task deleted and clears
 * its configuration aborts, so the mark has to come first.
 */
export const TEMPLATE_VOCABULARY_MIGRATION: Migration = {
  version: 161,
  name: 'template_vocabulary',
  requiresForeignKeysOff: true,
  sql: `
    ALTER TABLE story_blueprints RENAME TO templates;
    ALTER TABLE story_blueprint_revisions RENAME TO template_revisions;
    ALTER TABLE template_revisions RENAME COLUMN blueprint_id TO template_id;
    DROP INDEX idx_story_blueprints_recent;
    CREATE INDEX idx_templates_recent ON templates(updated_at DESC, id DESC);
    ALTER TABLE blueprint_applications RENAME TO template_applications;
    ALTER TABLE template_applications RENAME COLUMN blueprint_id TO template_id;
    ALTER TABLE template_applications RENAME COLUMN blueprint_revision TO template_revision;
    ALTER TABLE blueprint_application_turns RENAME TO template_application_turns;
    ALTER TABLE blueprint_application_steps RENAME TO template_application_steps;
    ALTER TABLE ai_assistant_sessions RENAME COLUMN blueprint_application_id TO template_application_id;

    CREATE TABLE deconstruction_tasks_next (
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
    INSERT INTO deconstruction_tasks_next (
      id, create_intent_id, request_hash, config_json, config_hash, source_revision_id, status, phase, queue_order,
      lease_token, reason, plan_json, created_at, updated_at, started_at, finished_at, report_revision_id,
      template_id, deleted_at, agent_session_id
    )
    SELECT
      id, create_intent_id, request_hash, config_json, config_hash, source_revision_id, status,
      CASE phase WHEN 'blueprint' THEN 'template' ELSE phase END, queue_order,
      lease_token, reason, plan_json, created_at, updated_at, started_at, finished_at, report_revision_id,
      blueprint_id, deleted_at, agent_session_id
    FROM deconstruction_tasks;
    DROP TABLE deconstruction_tasks;
    ALTER TABLE deconstruction_tasks_next RENAME TO deconstruction_tasks;
    CREATE INDEX idx_deconstruction_queue ON deconstruction_tasks(status, queue_order);
    -- The configuration of a deleted task may be cleared.
    CREATE TRIGGER deconstruction_config_immutable
    BEFORE UPDATE OF config_json, config_hash, request_hash, create_intent_id ON deconstruction_tasks
    WHEN OLD.deleted_at IS NULL
    BEGIN
      SELECT RAISE(ABORT, 'Deconstruction configuration is immutable');
    END;
  `,
}

/**
 * A draft goes with its session and, if it has one, with its task. The partial unique index allows
 * one draft per task but any number without a task, since rows with a NULL task_id are left out.
 * The JSON defaults are an empty list or object, so a fresh draft can be parsed like a filled one.
 * Nothing ties template_id to the templates table, and status 'published' does not force it to be
 * set.
 */
export const AGENT_TEMPLATE_DRAFTS_MIGRATION: Migration = {
  version: 166,
  name: 'agent_template_drafts',
  sql: `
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
  `,
}

/**
 * The foreign key names both columns because they form the primary key of template_revisions, so a
 * link disappears with the exact revision it points to. A report linked to revisions 2 and 3 of
 * one template has two rows here; version 177 merges them into one and keeps the earlier
 * created_at.
 */
export const REPORT_TEMPLATE_LINKS_MIGRATION: Migration = {
  version: 172,
  name: 'report_template_links',
  sql: `
    CREATE TABLE report_template_links (
      report_revision_id TEXT NOT NULL,
      template_id TEXT NOT NULL,
      template_revision INTEGER NOT NULL,
      created_at INTEGER NOT NULL,
      PRIMARY KEY (report_revision_id, template_id, template_revision),
      FOREIGN KEY (template_id, template_revision) REFERENCES template_revisions(template_id, revision)
        ON DELETE CASCADE
    );
  `,
}

// A template keeps one state instead of revisions. Whatever stored JSON names a template revision forgets the
// number: in applications, in the frozen context of assistant runs and in the composer segments of messages.
export const SINGLE_STATE_TEMPLATES_MIGRATION: Migration = {
  version: 177,
  name: 'single_state_templates',
  sql: `
    ALTER TABLE templates ADD COLUMN copy_input_hash TEXT;
    ALTER TABLE templates ADD COLUMN title TEXT NOT NULL DEFAULT '';
    ALTER TABLE templates ADD COLUMN sections_json TEXT NOT NULL DEFAULT '[]';
    ALTER TABLE templates ADD COLUMN structure_json TEXT;
    ALTER TABLE templates ADD COLUMN content_hash TEXT NOT NULL DEFAULT '';
    UPDATE templates SET
      title = revision.title,
      sections_json = revision.sections_json,
      structure_json = revision.structure_json,
      content_hash = revision.content_hash
    FROM template_revisions revision
    WHERE revision.template_id = templates.id AND revision.revision = templates.current_revision;
    UPDATE templates SET derived_from_json = json_remove(derived_from_json, '$.revision')
    WHERE derived_from_json IS NOT NULL;

    CREATE TABLE report_template_links_current (
      report_revision_id TEXT NOT NULL,
      template_id TEXT NOT NULL REFERENCES templates(id) ON DELETE CASCADE,
      created_at INTEGER NOT NULL,
      PRIMARY KEY (report_revision_id, template_id)
    );
    INSERT INTO report_template_links_current (report_revision_id, template_id, created_at)
    SELECT report_revision_id, template_id, min(created_at) FROM report_template_links
    GROUP BY report_revision_id, template_id;
    DROP TABLE report_template_links;
    ALTER TABLE report_template_links_current RENAME TO report_template_links;
    DROP TABLE template_revisions;
    ALTER TABLE templates DROP COLUMN current_revision;
    ALTER TABLE template_applications DROP COLUMN template_revision;

    ALTER TABLE template_applications ADD COLUMN plan_source_json TEXT;
    ALTER TABLE template_application_turns ADD COLUMN plan_basis_hash TEXT;
    UPDATE template_applications SET plan_source_json = json_extract(plan_input_json, '$.adaptedTemplate')
    WHERE CASE WHEN json_valid(plan_input_json) THEN json_type(plan_input_json, '$.adaptedTemplate') = 'object' END;
    UPDATE template_applications SET plan_input_json = json_remove(plan_input_json, '$.adaptedTemplate')
    WHERE json_valid(plan_input_json);

    UPDATE ai_assistant_runs SET turn_context_json = json_set(turn_context_json, '$.references', json((
      SELECT json_group_array(json(
        CASE
          WHEN item.type = 'object' AND json_extract(item.value, '$.type') IN ('template', 'blueprint')
          THEN json_remove(item.value, '$.revision')
          ELSE turn_context_json -> item.fullkey
        END
      ) ORDER BY item.key)
      FROM json_each(turn_context_json, '$.references') item
    )))
    WHERE CASE WHEN json_valid(turn_context_json) THEN json_type(turn_context_json, '$.references') = 'array' END;

    UPDATE ai_assistant_message_parts SET payload_json = json_set(payload_json, '$.segments', json((
      SELECT json_group_array(json(
        CASE
          WHEN item.type = 'object' AND json_extract(item.value, '$.kind') = 'tag'
            AND json_extract(item.value, '$.ref.type') IN ('template', 'blueprint')
          THEN json_remove(item.value, '$.ref.revision')
          ELSE payload_json -> item.fullkey
        END
      ) ORDER BY item.key)
      FROM json_each(payload_json, '$.segments') item
    )))
    WHERE kind = 'display' AND CASE WHEN json_valid(payload_json) THEN
      json_extract(payload_json, '$.type') = 'data-composer-segments' AND json_type(payload_json, '$.segments') = 'array'
    END;

    UPDATE template_applications SET snapshot_json = json_remove(snapshot_json, '$.revision', '$.derivedFrom.revision');
  `,
}

/** The same plan may come again as another revision, and has a card of its own then. */
export const TEMPLATE_TURN_REVISIONS_MIGRATION: Migration = {
  version: 205,
  name: 'template_turn_revisions',
  sql: 'ALTER TABLE template_application_turns ADD COLUMN plan_basis_revision INTEGER;',
}
