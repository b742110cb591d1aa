interface SyncedEntity {
  table: string
  /** What travels, in the order of the content hash: a changed order makes every stored hash differ. */
  columns: readonly string[]
  pkColumns: readonly string[]
}

/** The columns through which a row takes part in synchronisation; every synced table carries them. */
const ENVELOPE = ['version', 'updated_by_device_id', 'content_hash', 'deleted_at']

const names = (text: string) => text.trim().split(/\s+/)

function entity(key: string, columns: string): Omit<SyncedEntity, 'table'> {
  return { pkColumns: names(key), columns: [...names(key), ...names(columns), ...ENVELOPE] }
}
const byId = (columns: string) => entity('id', columns)
const byAsset = (columns: string) => entity('asset_id', columns)

/**
 * The tables whose rows travel to the cloud copy. What only this device may know stays out. So does the
 * body of a chapter with everything computed from it: it travels as document updates, and a second copy
 * inside the row would overwrite newer text.
 *
 * A column that joins one of these tables is all that has to be said: rows that came without it get it before any is sent
 * (`rows/new-columns.ts`).
 */
const ENTITIES = {
  projects: byId(`
    title description genre language status cover_url estimated_word_count submission_platform
    banned_lexicon_config story_eras_json created_at updated_at`),
  user_skill_contents: byId(`
    name display_name display_name_en description description_en body_markdown body_markdown_en
    target_agents can_auto_trigger can_command category contains_user_prose reference_manifest_json`),
  chapters: byId(`
    project_id title order_index volume_id outline_summary estimated_word_count pov_type pov_asset_id
    author_note continuity_synced continuity_content_hash continuity_synced_at created_at updated_at`),
  assets: byId(`
    project_id type name core_setting supplementary_settings metadata_json tags_json scope importance
    cover_image created_at updated_at`),
  outline_nodes: byId(`
    project_id parent_id chapter_id node_type title summary order_index estimated_word_count status
    created_at updated_at`),
  writing_tasks: byId('project_id title goal status order_index created_at updated_at'),
  project_instructions: entity('project_id', 'content updated_at'),
  user_memories: byId('content created_at updated_at'),
  agent_memories: byId(`
    project_id content source source_chapter_id visible_from_chapter_id created_at updated_at`),
  story_claims: byId('project_id claim_text normalized_text created_at updated_at'),
  style_profile_entries: byId(`
    scope project_id kind category target_key payload_json source_json created_at updated_at revoked_at`),
  project_skill_bindings: byId('project_id skill_ref_kind skill_ref created_at updated_at'),
  user_skill_reference_contents: byId(`
    skill_id name description description_en body_markdown body_markdown_en position`),
  asset_character_details: byAsset('taboos voice_style created_at updated_at'),
  asset_faction_details: byAsset('created_at updated_at'),
  asset_event_details: byAsset(`
    event_type occurred_at_text occurred_at_sort occurred_at_precision chronology_order location_asset_id
    importance era_id summary canonical_detail source_chapter_id created_at updated_at`),
  asset_location_details: byAsset('travel_notes created_at updated_at'),
  asset_item_details: byAsset('limitations created_at updated_at'),
  asset_rule_details: byAsset('exceptions created_at updated_at'),
  project_assets: entity('project_id asset_id', 'scope role order_index link_type created_at updated_at'),
  plotlines: byId(`
    project_id name priority tags_json intent_summary expected_resolution_outline_node_id
    reveal_not_before_outline_node_id agent_guidance abandoned created_at updated_at`),
  asset_relation_changes: byId(`
    project_id relation_ref source_asset_id target_asset_id relation_type action description
    source_chapter_id created_at updated_at`),
  asset_mentions: byId(`
    project_id asset_id chapter_id mention_text text_range_start text_range_end source created_at`),
  asset_state_deltas: byId(`
    project_id asset_id facet action value supporting_quote source_chapter_id created_at updated_at`),
  claim_stance_changes: byId(`
    project_id character_asset_id claim_id stance supporting_quote source_chapter_id created_at updated_at`),
  event_awareness_changes: byId(`
    project_id character_asset_id event_asset_id awareness supporting_quote source_chapter_id
    created_at updated_at`),
  plotline_effects: byId(`
    project_id plotline_id source_chapter_id meaning new_current_state lifecycle_action event_refs_json
    supporting_quote created_at updated_at`),
  event_order_constraints: byId(`
    project_id before_event_asset_id after_event_asset_id note created_at updated_at`),
  consistency_findings: byId(`
    project_id chapter_id chapter_content_hash type severity quote evidence_json suggestion status
    created_at updated_at`),
  plotline_asset_links: entity('plotline_id asset_id', 'project_id link_role created_at updated_at'),
  plotline_promises: byId(`
    project_id plotline_id opened_effect_id description due_chapter_order_index paid_off_effect_id
    created_at updated_at`),
}

export type EntityTable = keyof typeof ENTITIES

/** Stored progress counts in this order, so a new table is added at its end. */
export const SYNC_ENTITY_TABLES = Object.keys(ENTITIES) as EntityTable[]

export const METADATA_ENTITY_REGISTRY = Object.fromEntries(
  SYNC_ENTITY_TABLES.map((table) => [table, { table, ...ENTITIES[table] }]),
) as Record<EntityTable, SyncedEntity>

/** The name under which a row is known on every device: its key values, joined. */
export function entityIdOf(table: EntityTable, row: Readonly<Record<string, unknown>>): string {
  return METADATA_ENTITY_REGISTRY[table].pkColumns.map((column) => String(row[column])).join(':')
}

/** Only a key of two columns is split: a single one may hold colons of its own. */
export function keyValuesOf(table: EntityTable, entityId: string): string[] {
  return METADATA_ENTITY_REGISTRY[table].pkColumns.length === 1 ? [entityId] : entityId.split(':')
}

/** The condition that finds one row by its `keyValuesOf`. */
export function keyConditionOf(table: EntityTable): string {
  return METADATA_ENTITY_REGISTRY[table].pkColumns.map((column) => `${column} = ?`).join(' AND ')
}
