// The tables that stood before changes had entries of their own, one subject after the other.

import type { Migration } from '../migration.ts'

/**
 * Columns shared by projects, chapters, assets, project_assets and asset_edges, spliced as text
 * into each CREATE TABLE. The fragment ends without a comma, so it has to come last in the column
 * list; project_assets adds a comma itself, because SQLite wants a table constraint such as its
 * composite PRIMARY KEY after all columns. A NULL deleted_at marks a live row, and the scripts in
 * chapters.ts filter on exactly that. A soft delete fills it and raises version, so a row at
 * version 1 goes to 2. Setting deleted_at fires no ON DELETE rule: cascades act only when a row is
 * really removed.
 */
const ENVELOPE = `
  deleted_at INTEGER,
  version INTEGER NOT NULL DEFAULT 1,
  updated_by_device_id TEXT,
  content_hash TEXT
`

/**
 * Versions 1 to 9, given by position: chapters is the fourth entry and so becomes version 4.
 * Inserting, removing or moving an entry renumbers everything behind it. Columns that later steps
 * rename or drop have to stay here, since those steps name them: version 37 renames is_synced,
 * version 46 drops status and version 116 drops summary, and each fails if its column is absent.
 * Removing a projects row takes its chapters, revisions, goals and open state along through the
 * cascades. An activity log may have no project at all, which is why its project_id is nullable
 * and a second index sorts by time alone.
 */
const NOVELS: Omit<Migration, 'version'>[] = [
  {
    name: 'user_settings',
    sql: `
      CREATE TABLE user_settings (
        key TEXT PRIMARY KEY,
        value_json TEXT NOT NULL,
        updated_at INTEGER NOT NULL
      );
    `,
  },
  {
    name: 'projects',
    sql: `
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
        ${ENVELOPE}
      );
    `,
  },
  {
    name: 'project_instructions',
    sql: `
      CREATE TABLE project_instructions (
        project_id TEXT PRIMARY KEY REFERENCES projects(id) ON DELETE CASCADE,
        content TEXT NOT NULL DEFAULT '',
        updated_at INTEGER NOT NULL
      );
    `,
  },
  {
    name: 'chapters',
    // A chapter pulled from the cloud arrives without its body, so the body's columns have defaults.
    sql: `
      CREATE TABLE chapters (
        id TEXT PRIMARY KEY,
        project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
        title TEXT NOT NULL,
        summary TEXT,
        content TEXT,
        plain_text TEXT,
        status TEXT NOT NULL DEFAULT 'draft',
        order_index INTEGER DEFAULT 0,
        word_count INTEGER DEFAULT 0,
        is_synced INTEGER DEFAULT 0,
        synced_content_hash TEXT,
        yjs_state BLOB,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL,
        last_synced_at INTEGER,
        ${ENVELOPE}
      );
      CREATE INDEX idx_chapters_project_order ON chapters(project_id, order_index);
      CREATE INDEX idx_chapters_project_status ON chapters(project_id, status);
    `,
  },
  {
    name: 'chapter_revisions',
    sql: `
      CREATE TABLE chapter_revisions (
        id TEXT PRIMARY KEY,
        chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
        project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
        source TEXT NOT NULL,
        title TEXT NOT NULL,
        outline_summary TEXT,
        content TEXT,
        plain_text TEXT,
        status TEXT NOT NULL DEFAULT 'draft',
        created_at INTEGER NOT NULL
      );
      CREATE INDEX idx_chapter_revisions_chapter ON chapter_revisions(chapter_id, created_at DESC);
    `,
  },
  {
    name: 'outline_nodes',
    // Neither parent nor chapter is a foreign key: sync may bring a node before what it names.
    sql: `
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
        updated_at INTEGER NOT NULL
      );
      CREATE INDEX idx_outline_nodes_project ON outline_nodes(project_id, parent_id, order_index);
      CREATE INDEX idx_outline_nodes_chapter ON outline_nodes(chapter_id);
    `,
  },
  {
    name: 'activity_logs',
    sql: `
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
    `,
  },
  {
    name: 'daily_word_goals',
    sql: `
      CREATE TABLE daily_word_goals (
        id TEXT PRIMARY KEY,
        project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
        goal_date TEXT NOT NULL,
        target_word_count INTEGER NOT NULL,
        current_word_count INTEGER NOT NULL DEFAULT 0,
        estimated_finish_time INTEGER,
        streak_days INTEGER NOT NULL DEFAULT 0,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL
      );
      CREATE INDEX idx_daily_word_goals_project_date ON daily_word_goals(project_id, goal_date);
    `,
  },
  {
    name: 'project_open_state',
    sql: `
      CREATE TABLE project_open_state (
        project_id TEXT PRIMARY KEY REFERENCES projects(id) ON DELETE CASCADE,
        last_open_chapter_id TEXT,
        last_cursor_position_json TEXT,
        last_destination TEXT,
        writing_assistant_preferences_json TEXT,
        last_opened_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL
      );
    `,
  },
]

/**
 * Versions 10 to 18. The references differ on purpose in what a removal does: a mention goes with
 * its chapter and an edge goes with either of its two assets, while a state change only loses its
 * chapter_id and an event only its location_asset_id, both through SET NULL. An asset may have a
 * NULL project_id; project_assets then ties it to projects, with at most one link per pair because
 * of the composite key. The source_chapter_id of a memory is plain text without a reference, so it
 * keeps its value after the chapter is gone. One entry may create several tables under one
 * version, as asset_details does with six.
 */
const STORY_WORLD: Omit<Migration, 'version'>[] = [
  {
    name: 'assets',
    sql: `
      CREATE TABLE assets (
        id TEXT PRIMARY KEY,
        project_id TEXT REFERENCES projects(id) ON DELETE CASCADE,
        type TEXT NOT NULL,
        name TEXT NOT NULL,
        core_setting TEXT,
        current_status TEXT,
        metadata_json TEXT DEFAULT '{}',
        tags_json TEXT DEFAULT '[]',
        scope TEXT DEFAULT 'project',
        importance INTEGER DEFAULT 3,
        cover_image TEXT,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL,
        ${ENVELOPE}
      );
      CREATE INDEX idx_assets_project_type ON assets(project_id, type, deleted_at);
    `,
  },
  {
    name: 'project_assets',
    sql: `
      CREATE TABLE project_assets (
        project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
        asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
        scope TEXT DEFAULT 'project',
        role TEXT,
        order_index INTEGER DEFAULT 0,
        link_type TEXT DEFAULT 'owned',
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL,
        ${ENVELOPE},
        PRIMARY KEY (project_id, asset_id)
      );
      CREATE INDEX idx_project_assets_asset ON project_assets(asset_id);
    `,
  },
  {
    name: 'asset_details',
    sql: `
      ${assetDetails('asset_character_details', 'current_status TEXT,')}
      ${assetDetails('asset_faction_details')}
      ${assetDetails('asset_foreshadowing_details')}
      ${assetDetails('asset_location_details')}
      ${assetDetails('asset_item_details', 'current_status TEXT,')}
      ${assetDetails('asset_rule_details')}
    `,
  },
  {
    name: 'asset_event_details',
    sql: `
      CREATE TABLE asset_event_details (
        asset_id TEXT PRIMARY KEY REFERENCES assets(id) ON DELETE CASCADE,
        event_type TEXT,
        occurred_at_text TEXT,
        occurred_at_sort INTEGER,
        occurred_at_precision TEXT NOT NULL DEFAULT 'unknown',
        chronology_order INTEGER,
        location_asset_id TEXT REFERENCES assets(id) ON DELETE SET NULL,
        importance INTEGER NOT NULL DEFAULT 3,
        consequence TEXT,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL
      );
      CREATE INDEX idx_asset_event_details_chronology ON asset_event_details(chronology_order, occurred_at_sort);
    `,
  },
  {
    name: 'asset_mentions',
    sql: `
      CREATE TABLE asset_mentions (
        id TEXT PRIMARY KEY,
        project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
        asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
        chapter_id TEXT NOT NULL REFERENCES chapters(id) ON DELETE CASCADE,
        mention_text TEXT,
        text_range_start INTEGER,
        text_range_end INTEGER,
        source TEXT DEFAULT 'manual',
        created_at INTEGER NOT NULL
      );
      CREATE INDEX idx_asset_mentions_asset ON asset_mentions(asset_id);
      CREATE INDEX idx_asset_mentions_chapter ON asset_mentions(project_id, chapter_id);
    `,
  },
  {
    name: 'asset_state_changes',
    sql: `
      CREATE TABLE asset_state_changes (
        id TEXT PRIMARY KEY,
        project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
        asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
        chapter_id TEXT REFERENCES chapters(id) ON DELETE SET NULL,
        change_type TEXT NOT NULL,
        value TEXT,
        created_at INTEGER NOT NULL
      );
      CREATE INDEX idx_asset_state_changes_asset ON asset_state_changes(asset_id, created_at);
    `,
  },
  {
    name: 'asset_edges',
    sql: `
      CREATE TABLE asset_edges (
        id TEXT PRIMARY KEY,
        project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
        source_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
        target_asset_id TEXT NOT NULL REFERENCES assets(id) ON DELETE CASCADE,
        relation_type TEXT NOT NULL,
        description TEXT,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL,
        ${ENVELOPE}
      );
    `,
  },
  {
    name: 'memories',
    sql: `
      CREATE TABLE agent_memories (
        id TEXT PRIMARY KEY,
        project_id TEXT NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
        content TEXT NOT NULL,
        source TEXT DEFAULT 'manual',
        source_chapter_id TEXT,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL
      );
      CREATE INDEX idx_agent_memories_project ON agent_memories(project_id, updated_at);
      CREATE TABLE user_memories (
        id TEXT PRIMARY KEY,
        content TEXT NOT NULL,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL
      );
    `,
  },
  {
    name: 'inspiration_memos',
    sql: `
      CREATE TABLE inspiration_memos (
        id TEXT PRIMARY KEY,
        project_id TEXT REFERENCES projects(id) ON DELETE CASCADE,
        content TEXT NOT NULL,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL
      );
      CREATE INDEX idx_inspiration_project ON inspiration_memos(project_id, updated_at);
    `,
  },
]

/**
 * Versions 19 to 25. The CHECK on agent_settings admits only the row with id 1, and the script
 * inserts it at once, so code can read or UPDATE that row without creating it first; an insert
 * with id 2 is rejected. Removing a project cascades to its sessions, and from a session on to its
 * messages and staged tasks. Messages are ordered by sequence within a session, but the index is
 * not unique, so the schema does not reject a repeated number. A local_indexes row names its
 * source by table and id, which no foreign key can cover, so removing the source row leaves it
 * standing.
 */
const ASSISTANT: Omit<Migration, 'version'>[] = [
  {
    name: 'ai_providers',
    sql: `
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
        updated_at INTEGER NOT NULL
      );
    `,
  },
  {
    name: 'agent_settings',
    sql: `
      CREATE TABLE agent_settings (
        id INTEGER PRIMARY KEY CHECK (id = 1),
        always_allow_tools TEXT DEFAULT ''
      );
      INSERT INTO agent_settings (id) VALUES (1);
    `,
  },
  {
    name: 'ai_assistant_sessions',
    sql: `
      CREATE TABLE ai_assistant_sessions (
        id TEXT PRIMARY KEY,
        scope_type TEXT NOT NULL,
        project_id TEXT REFERENCES projects(id) ON DELETE CASCADE,
        title TEXT NOT NULL,
        latest_summary TEXT,
        latest_marker_message_id TEXT,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL
      );
      CREATE INDEX idx_ai_assistant_sessions_scope_updated
        ON ai_assistant_sessions(scope_type, project_id, updated_at);
    `,
  },
  {
    name: 'ai_assistant_messages',
    sql: `
      CREATE TABLE ai_assistant_messages (
        id TEXT PRIMARY KEY,
        session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
        sequence INTEGER NOT NULL,
        role TEXT NOT NULL,
        content_text TEXT NOT NULL DEFAULT '',
        parts_json TEXT NOT NULL DEFAULT '[]',
        status TEXT NOT NULL,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL
      );
      CREATE INDEX idx_ai_assistant_messages_session ON ai_assistant_messages(session_id, sequence);
    `,
  },
  {
    name: 'agent_task_staging',
    sql: `
      CREATE TABLE agent_task_staging (
        id TEXT PRIMARY KEY,
        session_id TEXT NOT NULL REFERENCES ai_assistant_sessions(id) ON DELETE CASCADE,
        payload_json TEXT NOT NULL,
        created_at INTEGER NOT NULL
      );
    `,
  },
  {
    name: 'ai_proposals',
    sql: `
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
    `,
  },
  {
    name: 'local_indexes',
    sql: `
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
    `,
  },
]

/**
 * Versions 26 to 28, the end of the numbered run. A further entry here would become version 29,
 * which ai_assistant_workspace already has, so new tables need a step of their own. Operations and
 * conflicts name their row by entity_table and entity_id without foreign keys: a 'delete' has to
 * stay queued after its row is gone. A 'create' has no base_version and starts at next_version 1,
 * whereas a change to a row at version 4 carries 4 and 5. Both partial indexes hold only
 * unfinished rows, and a row leaves them once synced_at or resolved_at is filled.
 */
const SYNC: Omit<Migration, 'version'>[] = [
  {
    name: 'devices',
    sql: `
      CREATE TABLE devices (
        id TEXT PRIMARY KEY,
        name TEXT NOT NULL,
        platform TEXT NOT NULL,
        created_at INTEGER NOT NULL,
        last_seen_at INTEGER NOT NULL
      );
    `,
  },
  {
    name: 'sync_operations',
    sql: `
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
        synced_at INTEGER
      );
      CREATE INDEX idx_sync_operations_entity
        ON sync_operations(entity_table, entity_id, next_version, created_at, id);
      CREATE INDEX idx_sync_operations_unsynced ON sync_operations(created_at) WHERE synced_at IS NULL;
    `,
  },
  {
    name: 'sync_cursors_and_conflicts',
    sql: `
      CREATE TABLE sync_cursors (
        scope TEXT PRIMARY KEY,
        cursor_value TEXT NOT NULL,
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
      CREATE INDEX idx_sync_conflicts_open ON sync_conflicts(created_at DESC, id) WHERE resolved_at IS NULL;
      CREATE INDEX idx_sync_conflicts_entity ON sync_conflicts(entity_table, entity_id, resolved_at);
    `,
  },
]

/**
 * Builds the CREATE TABLE for one kind of asset detail, with asset_id as primary key, so an asset
 * has at most one row per table and loses it when the asset is removed. The columns text is pasted
 * in front of created_at and therefore has to bring its own trailing comma: 'current_status TEXT,'
 * gives one more column, and the default leaves a blank line. Both arguments go into the SQL
 * unescaped, so pass only constants. STORY_WORLD calls this while the module loads, above this
 * point, which works because a function declaration is hoisted; a const arrow function here would
 * throw.
 */
function assetDetails(table: string, columns = ''): string {
  return `
    CREATE TABLE ${table} (
      asset_id TEXT PRIMARY KEY REFERENCES assets(id) ON DELETE CASCADE,
      ${columns}
      created_at INTEGER,
      updated_at INTEGER
    );
  `
}

/** Versions 1 to 28. */
export const BASE_MIGRATIONS: readonly Migration[] = [...NOVELS, ...STORY_WORLD, ...ASSISTANT, ...SYNC].map(
  (entry, index) => ({ ...entry, version: index + 1 }),
)
