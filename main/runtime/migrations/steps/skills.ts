/*
 * Develops the table of agent skills step by step, together with their references, their bindings
 * to projects and the separate tables through which a user's skills are synced. Skills begin with
 * their name as the key, and version 49 gives them an id of their own, to which later tables
 * refer. New columns are added in place, but a changed CHECK or primary key takes a rebuild:
 * create, copy, drop, rename. Such a copy lists the columns as they stand at that version, so the
 * steps only work in order.
 */
import type { Migration } from '../migration.ts'

/**
 * The name is the primary key here, so two skills cannot share one. This holds until version 49.
 */
export const AGENT_SKILLS_MIGRATION: Migration = {
  version: 30,
  name: 'agent_skills',
  sql: `
    CREATE TABLE agent_skills (
      name TEXT PRIMARY KEY,
      description TEXT NOT NULL,
      body_markdown TEXT NOT NULL,
      target_agents TEXT NOT NULL,
      default_enabled INTEGER NOT NULL DEFAULT 1,
      enabled INTEGER NOT NULL DEFAULT 1,
      original_hash TEXT,
      tools TEXT NOT NULL DEFAULT ''
    );
  `,
}

/**
 * The default also fills existing rows, so each skill stored before this step counts as built in.
 */
export const AGENT_SKILL_SOURCE_MIGRATION: Migration = {
  version: 31,
  name: 'agent_skill_source',
  sql: `
    ALTER TABLE agent_skills ADD COLUMN source TEXT NOT NULL DEFAULT 'built_in' CHECK (source IN ('built_in', 'user'));
  `,
}

/**
 * Skills that exist already become 'auto' and unprotected through the defaults. Version 47 derives
 * two flags from activation.
 */
export const SKILLS_ACTIVATION_PROTECTED_MIGRATION: Migration = {
  version: 32,
  name: 'skills_activation_protected',
  sql: `
    ALTER TABLE agent_skills ADD COLUMN activation TEXT NOT NULL DEFAULT 'auto'
      CHECK (activation IN ('command', 'auto'));
    ALTER TABLE agent_skills ADD COLUMN protected INTEGER NOT NULL DEFAULT 0;
  `,
}

/**
 * Allowing 'marketplace' as a source means changing a CHECK, which SQLite cannot do in place. Both
 * column lists are written out because the order differs: tools now comes after protected. The
 * marketplace and sharing columns are not copied and start as NULL. With foreign keys on, dropping
 * the old table would also act on rows that refer to it.
 */
export const MARKETPLACE_SKILL_LINK_MIGRATION: Migration = {
  version: 38,
  name: 'marketplace_skill_link',
  requiresForeignKeysOff: true,
  sql: `
    CREATE TABLE agent_skills_v38 (
      name TEXT PRIMARY KEY,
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
      marketplace_id INTEGER,
      marketplace_origin TEXT,
      marketplace_version INTEGER,
      marketplace_author_label TEXT,
      shared_marketplace_id INTEGER,
      shared_version INTEGER,
      share_status TEXT
    );
    INSERT INTO agent_skills_v38 (
      name, description, body_markdown, target_agents, default_enabled, enabled, original_hash, source, activation,
      protected, tools
    )
    SELECT
      name, description, body_markdown, target_agents, default_enabled, enabled, original_hash, source, activation,
      protected, tools
    FROM agent_skills;
    DROP TABLE agent_skills;
    ALTER TABLE agent_skills_v38 RENAME TO agent_skills;
  `,
}

/**
 * This column lasts until version 50, but the rebuild at 49 still copies it, so it has to exist by
 * then.
 */
export const SKILL_EXCLUSIVE_GROUP_MIGRATION: Migration = {
  version: 43,
  name: 'skill_exclusive_group',
  sql: `ALTER TABLE agent_skills ADD COLUMN exclusive_group TEXT`,
}

/**
 * These columns may be NULL, which is what existing skills get until an English text is stored.
 * The English body has its own hash beside original_hash.
 */
export const SKILL_BILINGUAL_COLUMNS_MIGRATION: Migration = {
  version: 45,
  name: 'skill_bilingual_columns',
  sql: `
    ALTER TABLE agent_skills ADD COLUMN description_en TEXT;
    ALTER TABLE agent_skills ADD COLUMN body_markdown_en TEXT;
    ALTER TABLE agent_skills ADD COLUMN original_hash_en TEXT;
  `,
}

/**
 * A comparison in SQLite yields 1 or 0, so 'command' becomes can_auto_trigger 0 and can_command 1,
 * and 'auto' the reverse. The two defaults match 'auto'. The activation column stays and is not
 * kept in step with the flags by the database.
 */
export const SKILL_ACTIVATION_FLAGS_MIGRATION: Migration = {
  version: 47,
  name: 'skill_activation_flags',
  sql: `
    ALTER TABLE agent_skills ADD COLUMN can_auto_trigger INTEGER NOT NULL DEFAULT 1;
    ALTER TABLE agent_skills ADD COLUMN can_command INTEGER NOT NULL DEFAULT 0;
    UPDATE agent_skills SET can_auto_trigger = activation <> 'command', can_command = activation = 'command';
  `,
}

/**
 * Changing the primary key takes a rebuild. The SELECT reads name twice, once as the id; names
 * were the key until now, so the ids are unique as well. From here on names may repeat, and their
 * index is a plain one. display_name is not copied and starts as NULL. A marketplace_id can belong
 * to one skill, while any number of skills may have none. The indexes are created after the
 * rename, on the table that stays.
 */
export const SKILL_SURROGATE_ID_MIGRATION: Migration = {
  version: 49,
  name: 'skill_surrogate_id',
  requiresForeignKeysOff: true,
  sql: `
    CREATE TABLE agent_skills_v49 (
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
      exclusive_group TEXT,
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
      share_status TEXT
    );
    -- A shipped skill keeps its name as its id: references to it stay valid.
    INSERT INTO agent_skills_v49 (
      id, name, description, body_markdown, target_agents, default_enabled, enabled, original_hash, source,
      activation, protected, tools, exclusive_group, description_en, body_markdown_en, original_hash_en,
      can_auto_trigger, can_command, marketplace_id, marketplace_origin, marketplace_version,
      marketplace_author_label, shared_marketplace_id, shared_version, share_status
    )
    SELECT
      name, name, description, body_markdown, target_agents, default_enabled, enabled, original_hash, source,
      activation, protected, tools, exclusive_group, description_en, body_markdown_en, original_hash_en,
      can_auto_trigger, can_command, marketplace_id, marketplace_origin, marketplace_version,
      marketplace_author_label, shared_marketplace_id, shared_version, share_status
    FROM agent_skills;
    DROP TABLE agent_skills;
    ALTER TABLE agent_skills_v49 RENAME TO agent_skills;
    CREATE INDEX idx_agent_skills_name ON agent_skills(name);
    CREATE UNIQUE INDEX idx_agent_skills_marketplace_id ON agent_skills(marketplace_id)
      WHERE marketplace_id IS NOT NULL;
  `,
}

/**
 * Has to come after 49, whose copy still reads this column.
 */
export const DROP_SKILL_EXCLUSIVE_GROUP_MIGRATION: Migration = {
  version: 50,
  name: 'drop_skill_exclusive_group',
  sql: `ALTER TABLE agent_skills DROP COLUMN exclusive_group`,
}

/**
 * The foreign key needs the id from version 49. A reference goes with its skill, and its name is
 * unique within that skill only. The index returns references by position, and by name where
 * positions are equal, as they are when all keep the default 0.
 */
export const SKILL_REFERENCES_MIGRATION: Migration = {
  version: 53,
  name: 'skill_references',
  sql: `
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
  `,
}

/**
 * Existing skills have no category after this step: the column starts as NULL.
 */
export const MERGE_BUILTIN_SKILLS_MIGRATION: Migration = {
  version: 56,
  name: 'merge_builtin_skills',
  // Fewer, broader shipped skills are found by category.
  sql: `ALTER TABLE agent_skills ADD COLUMN category TEXT`,
}

export const SKILL_DISPLAY_NAME_EN_MIGRATION: Migration = {
  version: 66,
  name: 'skill_display_name_en',
  sql: `ALTER TABLE agent_skills ADD COLUMN display_name_en TEXT`,
}

/**
 * A skill is named by its kind and skill_ref, which need not match anything on this device.
 * resolved_skill_id may be NULL and is no foreign key either, so deleting a skill neither removes
 * the binding nor clears this id. The project, by contrast, has to exist, and its deletion takes
 * the bindings along. deleted_at allows a binding to be marked as deleted while its row remains.
 */
export const PROJECT_SKILL_BINDINGS_MIGRATION: Migration = {
  version: 102,
  name: 'project_skill_bindings',
  // A binding made on another device may name a skill that this one lacks, so it refers to none.
  sql: `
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
  `,
}

/**
 * Existing skills get 0, so they count as holding none of the user's prose until something sets
 * the flag.
 */
export const SKILL_CONTAINS_USER_PROSE_MIGRATION: Migration = {
  version: 103,
  name: 'skill_contains_user_prose',
  sql: `ALTER TABLE agent_skills ADD COLUMN contains_user_prose INTEGER NOT NULL DEFAULT 0`,
}

/**
 * NULL, the value for all existing rows, means that no time of quarantine is recorded.
 */
export const SKILL_QUARANTINE_MIGRATION: Migration = {
  version: 104,
  name: 'skill_quarantine',
  sql: `ALTER TABLE agent_skills ADD COLUMN quarantined_at INTEGER`,
}

/**
 * The names can serve as ids because version 49 made the name of each existing skill its id. The
 * test of source spares a skill of the user that happens to have one of these ids.
 */
const MERGED_SKILLS = `
  SELECT id FROM agent_skills
  WHERE source = 'built_in' AND id IN (
    'consistency-guard', 'project-advisor', 'dialogue-craft', 'character-architect', 'foreshadowing-architect'
  )
`

/**
 * The references go first, because their skills are looked up in agent_skills: once those rows are
 * deleted, the same query finds nothing. Project bindings to these skills remain, since they hold
 * no foreign key.
 */
export const RETIRE_MERGED_BUILTIN_SKILLS_MIGRATION: Migration = {
  version: 111,
  name: 'retire_merged_builtin_skills',
  sql: `
    DELETE FROM agent_skill_references WHERE skill_id IN (${MERGED_SKILLS});
    DELETE FROM agent_skills WHERE id IN (${MERGED_SKILLS});
  `,
}

// The deletion of a skill that this device never had arrives as an id and a version alone, and references may
// arrive before their skill: no content is required, and nothing refers to anything.
export const USER_SKILL_SYNC_MIGRATION: Migration = {
  version: 130,
  name: 'user_skill_sync',
  sql: `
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
  `,
}
