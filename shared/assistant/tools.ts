/** Who may hold a tool: the assistant outside of novels, that of one novel, and a writer it sends out with a plan. */
export type ToolAgent = 'general' | 'writing' | 'worker'

/** `local_write`: whatever changes stored data. `external`: its effects can't be taken back or looked up here. */
export type ToolEffectClass = 'read_only' | 'local_write' | 'external'

export interface ToolRow {
  agents: readonly ToolAgent[]
  effect: ToolEffectClass
  /** Calls of a run share its slots: `exclusive` ones run alone, `coordination` ones take no slot at all. */
  access: 'coordination' | 'shared' | 'exclusive'
  /**
   * Who decides. `ordinary`: in auto mode nobody. `always`: the author in every mode. `by-document`: as `ordinary` for what
   * belongs to a novel or a template, as `always` for the rest.
   */
  approval: 'never' | 'ordinary' | 'always' | 'by-document'
  /** What the author can allow once and for all. Most changes are decided one by one, and these tools have none. */
  capability?: string
  /** Actions that ask in every mode, whatever is allowed: all that delete or retract. */
  alwaysAsk?: readonly string[]
  /** The model loads the tools of a group when it first needs one; those without a group are always there. */
  lazyGroup?: string
  /** 60 s where none is given. */
  timeoutMs?: number
  /** How much of a result the model gets; 16 KiB where none is given. */
  resultBytes?: number
  /** A call can be opened beside the conversation. */
  opensArtifact?: true
  /** Its results are listed under the turn as what the turn has made. */
  deliverable?: true
  /** The author can ask for other versions of what it wrote. */
  forkable?: true
}

const EVERYWHERE = ['general', 'writing', 'worker'] as const
const IN_NOVELS = ['writing', 'worker'] as const
const LONG_RESULT = 64 * 1024

const read = { effect: 'read_only', access: 'shared', approval: 'never' } as const
const write = { effect: 'local_write', access: 'exclusive' } as const

/**
 * Every tool of the assistant, in the order in which the model gets them: a changed order costs the provider's cache.
 * A row without a factory is not offered.
 */
export const TOOLS = {
  list_projects: { agents: ['general'], ...read },
  get_writing_overview: { agents: ['general'], ...read },
  list_templates: { agents: EVERYWHERE, ...read },
  list_research: { agents: EVERYWHERE, ...read },
  list_rankings: { agents: EVERYWHERE, ...read },
  search_novel_content: { agents: ['worker'], ...read, resultBytes: LONG_RESULT },
  read_chapter_content: { agents: ['worker'], ...read, resultBytes: LONG_RESULT },
  write_planned_chapter: {
    agents: ['worker'],
    ...write,
    approval: 'never',
    resultBytes: LONG_RESULT,
    deliverable: true,
    opensArtifact: true,
  },
  read_plan: { agents: ['worker'], ...read },
  create_project: {
    agents: ['general'],
    ...write,
    approval: 'ordinary',
    deliverable: true,
    opensArtifact: true,
  },
  read_project_metadata: { agents: EVERYWHERE, ...read },
  manage_project_metadata: { agents: EVERYWHERE, ...write, approval: 'ordinary', deliverable: true },
  list_assets: { agents: EVERYWHERE, ...read, resultBytes: LONG_RESULT },
  read_assets: { agents: EVERYWHERE, ...read, resultBytes: LONG_RESULT },
  manage_assets: {
    agents: EVERYWHERE,
    ...write,
    approval: 'ordinary',
    alwaysAsk: ['delete'],
    deliverable: true,
    opensArtifact: true,
  },
  manage_asset_relationship: {
    agents: EVERYWHERE,
    ...write,
    approval: 'ordinary',
    alwaysAsk: ['delete', 'retract_history'],
    deliverable: true,
  },
  list_plotlines: { agents: EVERYWHERE, ...read },
  manage_plotlines: {
    agents: EVERYWHERE,
    ...write,
    approval: 'ordinary',
    alwaysAsk: ['delete'],
    deliverable: true,
  },
  list_outline_nodes: { agents: EVERYWHERE, ...read },
  list_chapters: { agents: EVERYWHERE, ...read },
  manage_outline_nodes: {
    agents: EVERYWHERE,
    ...write,
    approval: 'ordinary',
    capability: 'outline.write',
    alwaysAsk: ['delete'],
    deliverable: true,
    opensArtifact: true,
  },
  list_chapter_plans: { agents: IN_NOVELS, ...read },
  manage_chapter_plans: {
    agents: IN_NOVELS,
    ...write,
    approval: 'ordinary',
    alwaysAsk: ['clear'],
    deliverable: true,
    opensArtifact: true,
  },
  read_scene_state: { agents: IN_NOVELS, ...read, resultBytes: LONG_RESULT },
  lint_prose: { agents: IN_NOVELS, ...read },
  find_story_events: { agents: IN_NOVELS, ...read },
  list_character_knowledge: { agents: IN_NOVELS, ...read },
  prepare_chapter_sync: { agents: IN_NOVELS, ...write, approval: 'never', resultBytes: LONG_RESULT },
  sync_chapter_story: {
    agents: IN_NOVELS,
    ...write,
    approval: 'ordinary',
    deliverable: true,
  },
  stage_chapter_story_change: { agents: IN_NOVELS, ...write, approval: 'never' },
  prepare_template_plan: { agents: ['general'], ...write, approval: 'never' },
  web_search: { agents: ['general'], effect: 'external', access: 'shared', approval: 'never' },
  web_fetch: { agents: ['general'], effect: 'external', access: 'shared', approval: 'never' },
  message_subagent: { agents: EVERYWHERE, effect: 'external', access: 'coordination', approval: 'never' },
  spawn_subagent: { agents: EVERYWHERE, effect: 'external', access: 'exclusive', approval: 'never' },
  wait_for_subagents: {
    agents: EVERYWHERE,
    effect: 'external',
    access: 'coordination',
    approval: 'never',
    timeoutMs: 15 * 60_000,
  },
  find_documents: { agents: EVERYWHERE, ...read },
  read_document: { agents: EVERYWHERE, ...read, resultBytes: LONG_RESULT },
  replace_document: {
    agents: EVERYWHERE,
    ...write,
    approval: 'by-document',
    resultBytes: LONG_RESULT,
    deliverable: true,
    opensArtifact: true,
    forkable: true,
  },
  edit_document: {
    agents: EVERYWHERE,
    ...write,
    approval: 'by-document',
    resultBytes: LONG_RESULT,
    deliverable: true,
    opensArtifact: true,
    forkable: true,
  },
  manage_skill: {
    agents: EVERYWHERE,
    ...write,
    approval: 'always',
    deliverable: true,
    opensArtifact: true,
  },
  write_deconstruction_report: {
    agents: ['general'],
    ...write,
    approval: 'never',
    deliverable: true,
    opensArtifact: true,
  },
  authorize_research_template: { agents: ['general'], ...write, approval: 'always' },
  manage_template: {
    agents: ['general'],
    ...write,
    approval: 'never',
    deliverable: true,
    opensArtifact: true,
  },
  manage_template_components: { agents: ['general'], ...write, approval: 'never' },
  search_product_guide: { agents: EVERYWHERE, ...read },
  read_product_guide: { agents: EVERYWHERE, ...read },
  read_research_source: { agents: EVERYWHERE, ...read, resultBytes: LONG_RESULT },
  read_research_report: { agents: EVERYWHERE, ...read, approval: 'ordinary', resultBytes: LONG_RESULT },
  read_template: { agents: EVERYWHERE, ...read, approval: 'ordinary', resultBytes: LONG_RESULT },
  read_file: { agents: EVERYWHERE, ...read, resultBytes: LONG_RESULT },
  list_dir: { agents: EVERYWHERE, ...read },
  search_file_content: { agents: EVERYWHERE, ...read },
  read_tool_result: { agents: EVERYWHERE, ...read },
  read_skill: { agents: EVERYWHERE, ...read, resultBytes: LONG_RESULT },
  list_skills: { agents: EVERYWHERE, ...read },
  manage_memory: { agents: EVERYWHERE, ...write, approval: 'always' },
  /** Answered by the author; no body of it ever runs. */
  ask: { agents: EVERYWHERE, effect: 'read_only', access: 'coordination', approval: 'never' },
} as const satisfies Record<string, ToolRow>

export type ToolName = keyof typeof TOOLS

/** The row of a tool that a model, or a stored call of an older version, has named. */
export function toolRow(name: string): ToolRow | undefined {
  return Object.hasOwn(TOOLS, name) ? TOOLS[name as ToolName] : undefined
}

/** Of an unknown tool nobody knows whether it may be repeated. */
export function resolveToolEffectClass(name: string): ToolEffectClass {
  return toolRow(name)?.effect ?? 'external'
}
