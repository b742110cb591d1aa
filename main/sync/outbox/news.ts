/*
 * Passes a changed row on to the windows as a pair: the novel it belongs to and the kind of data
 * that pages show of it. The kind comes from a fixed table that must name every synced table, so a
 * newly synced one does not compile until it has a kind. The novel is read from the row's payload
 * alone, without a query, so a payload lacking its project names none.
 */
import type { DataKind } from '../../../shared/requests/index.ts'
import { type Connection, noteChange } from '../../runtime/index.ts'
import type { EntityTable } from './entity-registry.ts'
import type { EntityPayload } from './snapshot.ts'

/** What pages show of each synced table. */
const KINDS: Record<EntityTable, DataKind> = {
  projects: 'novels',
  project_instructions: 'novels',
  writing_tasks: 'novels',
  chapters: 'outline',
  outline_nodes: 'outline',
  assets: 'assets',
  asset_character_details: 'assets',
  asset_faction_details: 'assets',
  asset_event_details: 'assets',
  asset_location_details: 'assets',
  asset_item_details: 'assets',
  asset_rule_details: 'assets',
  project_assets: 'assets',
  asset_relation_changes: 'relationships',
  event_order_constraints: 'relationships',
  asset_mentions: 'ledger',
  asset_state_deltas: 'ledger',
  story_claims: 'ledger',
  claim_stance_changes: 'ledger',
  event_awareness_changes: 'ledger',
  plotlines: 'plotlines',
  plotline_effects: 'plotlines',
  plotline_asset_links: 'plotlines',
  plotline_promises: 'plotlines',
  user_memories: 'memories',
  agent_memories: 'memories',
  consistency_findings: 'findings',
  style_profile_entries: 'style',
  user_skill_contents: 'skills',
  user_skill_reference_contents: 'skills',
  project_skill_bindings: 'skills',
}

/** Tells the windows of a changed row, wherever the change comes from. */
export function noteEntityChange(connection: Connection, table: EntityTable, row: EntityPayload): void {
  noteChange(connection, novelOf(table, row), KINDS[table])
}

/**
 * Null stands for a change that cannot be pinned to one novel.
 */
function novelOf(table: EntityTable, row: EntityPayload): string | null {
  if (table === 'projects') return (row.id as string | undefined) ?? null
  // Other novels may share it with the one that owns it.
  if (table === 'assets') return null
  // A payload may lack the column or hold null in it; both end as null.
  return (row.project_id as string | null | undefined) ?? null
}
