/*
 * Adjusts stored settings and providers and sets up the notifications and the store for unsaved
 * texts. Some steps only add tables or columns, others delete or rewrite rows that no longer
 * serve. Version 120 builds on the notifications of 119 and adds triggers, so from then on the
 * database itself counts each change to them.
 */
import type { Migration } from '../migration.ts'

/**
 * The column has no default, so providers that already exist read NULL: their origin is not
 * recorded.
 */
export const PROVIDER_CREDENTIAL_ORIGIN_MIGRATION: Migration = {
  version: 80,
  name: 'provider_credential_origin',
  sql: `ALTER TABLE ai_providers ADD COLUMN credential_origin TEXT`,
}

/**
 * Each name becomes one more replace() around the stored list, the first name innermost.
 * 'a,update_event,b' is wrapped to ',a,update_event,b,', shrinks to ',a,b,' and is trimmed to
 * 'a,b'; a list of that one name ends up empty. The names stand in SQL literals, so none may
 * contain a quote.
 */
const RETIRED_TOOLS = [
  'update_novel_synopsis',
  'upsert_writing_rules',
  'create_outline_nodes',
  'update_outline_nodes',
  'create_chapters',
  'upsert_project_memory',
  'upsert_user_memory',
  'upsert_asset_relations',
  'attach_evidence',
  'update_event',
]

// The list is one text of names between commas; with a comma at both ends a name matches only as a whole.
export const ALWAYS_ALLOW_RETIRED_TOOLS_MIGRATION: Migration = {
  version: 86,
  name: 'always_allow_retired_tools',
  sql: `UPDATE agent_settings SET always_allow_tools = trim(${RETIRED_TOOLS.reduce(
    (list, tool) => `replace(${list}, ',${tool},', ',')`,
    `',' || always_allow_tools || ','`,
  )}, ',') WHERE id = 1`,
}

/**
 * api_key_ref holds the name of a row in user_settings, not the key itself. Deleting the providers
 * alone would leave those rows without anything that points to them.
 */
export const RETIRE_IMAGE_PROVIDERS_MIGRATION: Migration = {
  version: 118,
  name: 'retire_image_providers',
  sql: `
    -- The keys are found through the providers, so they go first.
    DELETE FROM user_settings WHERE key IN (
      SELECT api_key_ref FROM ai_providers WHERE supports_image_generation = 1 AND api_key_ref IS NOT NULL
    );
    DELETE FROM ai_providers WHERE supports_image_generation = 1;
  `,
}

/**
 * source_key is unique, so news from the same source has to update its row instead of adding one.
 * The index holds only notifications that are not cleared, and a query has to ask for cleared_at
 * IS NULL to use it.
 */
export const NOTIFICATIONS_MIGRATION: Migration = {
  version: 119,
  name: 'notifications',
  sql: `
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
      cleared_at INTEGER
    );
    CREATE INDEX idx_notifications_recent ON notifications(occurred_at DESC, id DESC) WHERE cleared_at IS NULL;
    -- A review that a hosted batch queued counts towards the notification of that batch.
    ALTER TABLE consistency_review_jobs ADD COLUMN batch_id TEXT;
  `,
}

/**
 * Existing rows get their outcome as event_key before the triggers exist, so this update is not
 * counted and the revision starts at 0. The CHECK on id allows a single row, which is why the
 * triggers need no WHERE. They fire once per row: an UPDATE of five notifications adds 5.
 */
export const NOTIFICATION_DETAILS_MIGRATION: Migration = {
  version: 120,
  name: 'notification_details',
  sql: `
    ALTER TABLE notifications ADD COLUMN event_key TEXT NOT NULL DEFAULT '';
    ALTER TABLE notifications ADD COLUMN reason_code TEXT;
    ALTER TABLE notifications ADD COLUMN timeline_json TEXT NOT NULL DEFAULT '[]';
    ALTER TABLE notifications ADD COLUMN revision INTEGER NOT NULL DEFAULT 1;
    UPDATE notifications SET event_key = outcome;

    -- One number that changes with every change of any notification, whoever makes it.
    CREATE TABLE notification_revision (
      id INTEGER PRIMARY KEY CHECK (id = 1),
      revision INTEGER NOT NULL
    );
    INSERT INTO notification_revision (id, revision) VALUES (1, 0);
    ${['insert', 'update', 'delete']
      .map(
        (change) => `
          CREATE TRIGGER notifications_revision_${change} AFTER ${change.toUpperCase()} ON notifications
          BEGIN
            UPDATE notification_revision SET revision = revision + 1;
          END;
        `,
      )
      .join('')}
  `,
}

export const UNSAVED_TEXTS_MIGRATION: Migration = {
  version: 195,
  name: 'unsaved_texts',
  sql: `
    CREATE TABLE unsaved_texts (
      key TEXT PRIMARY KEY,
      kept_at INTEGER NOT NULL,
      -- Null once the text was saved or given up.
      json TEXT
    );
  `,
}

/**
 * The prefix is compared through substr, as LIKE would read each underscore as any character and
 * ignore case. 15 is the length of the prefix and has to change with it.
 */
export const EARLIER_CHARTS_MIGRATION: Migration = {
  version: 210,
  name: 'earlier_charts',
  // Earlier versions kept every chart that was ever published, and nobody reads these any more.
  sql: `DELETE FROM user_settings WHERE substr(key, 1, 15) = 'rankings_cache_'`,
}
