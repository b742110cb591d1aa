/*
 * Leads from the names of tools that old conversations still mention to the tool that does the
 * work today, and tells whether the old call changed what the author sees. Two small builders fill
 * one table, and the type of the names, the lookup and the list of names are all derived from it,
 * so a new entry reaches them without further changes.
 */
import type { ToolName } from './tools.ts'

/**
 * The flag describes the earlier call, not today's tool. Since today is a ToolName, an entry that
 * points to a tool no longer in that type fails the type check.
 */
interface EarlierTool {
  /** What does its work today. */
  today: ToolName
  /** It changed what the author sees. */
  hasWritten: boolean
}

/**
 * Also used for calls that act without changing what the author sees: cancel_subagent is entered
 * this way, under message_subagent.
 */
const reads = (today: ToolName): EarlierTool => ({ today, hasWritten: false })
/**
 * Several names may share one tool of today; delete_document and update_novel_synopsis both lead
 * to edit_document.
 */
const writes = (today: ToolName): EarlierTool => ({ today, hasWritten: true })

/** Tools of earlier versions. No model gets them any more, but conversations still tell of their calls. */
const EARLIER_TOOLS = {
  create_world_and_entities: writes('manage_assets'),
  create_assets: writes('manage_assets'),
  update_asset: writes('manage_assets'),
  update_asset_status: writes('manage_assets'),
  fetch_assets: reads('read_assets'),
  fetch_global_asset_detail: reads('read_assets'),
  search_global_assets: reads('list_assets'),
  search_novel_entities: reads('list_assets'),
  create_initial_outline: writes('manage_outline_nodes'),
  create_chapters: writes('manage_outline_nodes'),
  upsert_outline: writes('manage_outline_nodes'),
  upsert_outline_nodes: writes('manage_outline_nodes'),
  create_outline_nodes: writes('manage_outline_nodes'),
  update_outline_nodes: writes('manage_outline_nodes'),
  fetch_outline_scope: reads('list_outline_nodes'),
  read_outline_delete_impact: reads('list_outline_nodes'),
  fetch_chapter_information: reads('list_chapters'),
  propose_plotline: writes('manage_plotlines'),
  fetch_plotlines: reads('list_plotlines'),
  write_chapter_content: writes('replace_document'),
  edit_chapter_content: writes('edit_document'),
  write_chapter_plan: writes('manage_chapter_plans'),
  launch_hosted_batch: writes('spawn_subagent'),
  upsert_project_document: writes('edit_document'),
  update_novel_synopsis: writes('edit_document'),
  update_project_instructions: writes('edit_document'),
  create_writing_rules: writes('replace_document'),
  upsert_writing_rules: writes('edit_document'),
  upsert_pitch_brief: writes('edit_document'),
  create_document: writes('replace_document'),
  write_document: writes('replace_document'),
  manage_document: writes('edit_document'),
  commit_document: writes('edit_document'),
  delete_document: writes('edit_document'),
  list_documents: reads('find_documents'),
  search_documents: reads('find_documents'),
  grep_search: reads('search_file_content'),
  search_tool_result: reads('read_tool_result'),
  create_skill: writes('manage_skill'),
  update_skill: writes('manage_skill'),
  delete_skill: writes('manage_skill'),
  upsert_skill: writes('manage_skill'),
  list_style_presets: reads('list_skills'),
  upsert_memory: writes('manage_memory'),
  search_events: reads('find_story_events'),
  list_story_events: reads('find_story_events'),
  read_story_events: reads('find_story_events'),
  read_events: reads('find_story_events'),
  fetch_scene_state: reads('read_scene_state'),
  request_deconstruction_material: reads('ask'),
  publish_deconstruction_result: writes('write_deconstruction_report'),
  write_deconstruction_template: writes('manage_template'),
  update_story_blueprint: writes('manage_template'),
  read_story_blueprint: reads('read_template'),
  send_subagent_message: reads('message_subagent'),
  followup_subagent: reads('message_subagent'),
  control_subagent: reads('message_subagent'),
  cancel_subagent: reads('message_subagent'),
  acknowledge_subagent_message: reads('message_subagent'),
  acknowledge_subagent_result: reads('message_subagent'),
} as const satisfies Record<string, EarlierTool>

/**
 * The table is checked with satisfies rather than annotated as a Record, so its keys stay literal.
 * With the annotation this type would be plain string.
 */
export type EarlierToolName = keyof typeof EARLIER_TOOLS

/**
 * Takes any string, and a name outside the table gives undefined. The own-property check matters
 * because 'toString' or 'constructor' would otherwise find what objects inherit. So 'fetch_assets'
 * gives read_assets with hasWritten false, while 'read_assets' itself gives undefined.
 */
export const earlierTool = (name: string): EarlierTool | undefined =>
  Object.hasOwn(EARLIER_TOOLS, name) ? EARLIER_TOOLS[name as EarlierToolName] : undefined

/**
 * Object.keys is typed as string[], so the cast restores the literal names.
 */
export const earlierToolNames = Object.keys(EARLIER_TOOLS) as EarlierToolName[]
