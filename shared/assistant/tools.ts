import type { RunRole } from './run-role.ts'

/** Who may hold a tool: the author's assistant, outside of novels or in one, and each kind of helper. */
type ToolAgent = 'general' | 'writing' | Exclude<RunRole, 'author'>

/** What is needed together, and loaded together. */
export type ToolGroup =
  | 'novel'
  | 'planning'
  | 'chapter'
  | 'skills'
  | 'files'
  | 'guide'
  | 'helpers'
  | 'research'
  | 'templates'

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
  /** Actions of a writing tool that only read. */
  readActions?: readonly string[]
  /** The model loads the tools of a group when it first needs one; those without a group are always there. */
  lazyGroup?: ToolGroup
  /** 60 s where none is given. */
  timeoutMs?: number
  /** How much of a result the model gets; 16 KiB where none is given. */
  resultBytes?: number
  /** A call can be opened beside the conversation. */
  opensArtifact?: true
  /** Its results are listed under the turn as what the turn has made. */
  deliverable?: true
  /** It writes a text at one go, and the author can ask for other versions of a chapter that it wrote. */
  forkable?: true
}

/** Helpers hold what reads, and what their one task needs. Nobody answers their cards: a call that would ask is refused. */
const AUTHORS = ['general', 'writing'] as const
const HELPERS = ['chapter_helper', 'reading_helper'] as const
const READERS = [...AUTHORS, ...HELPERS] as const
const EVERYBODY = [...READERS, 'web_helper'] as const
const CHAPTER_WRITERS = [...AUTHORS, 'chapter_helper'] as const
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
  list_templates: { agents: AUTHORS, ...read, lazyGroup: 'templates' },
  list_research: { agents: AUTHORS, ...read, lazyGroup: 'research' },
  list_rankings: { agents: AUTHORS, ...read, lazyGroup: 'research' },
  search_novel_content: { agents: HELPERS, ...read, resultBytes: LONG_RESULT },
  read_chapter_content: { agents: HELPERS, ...read, resultBytes: LONG_RESULT },
  write_planned_chapter: {
    agents: ['chapter_helper'],
    ...write,
    approval: 'never',
    resultBytes: LONG_RESULT,
    deliverable: true,
    opensArtifact: true,
    forkable: true,
  },
  read_plan: { agents: ['chapter_helper'], ...read },
  create_project: {
    agents: ['general'],
    ...write,
    approval: 'ordinary',
    deliverable: true,
    opensArtifact: true,
  },
  read_project_metadata: { agents: READERS, ...read, lazyGroup: 'novel' },
  manage_project_metadata: {
    agents: AUTHORS,
    ...write,
    approval: 'ordinary',
    deliverable: true,
    lazyGroup: 'planning',
  },
  list_assets: { agents: READERS, ...read, resultBytes: LONG_RESULT, lazyGroup: 'novel' },
  read_assets: { agents: READERS, ...read, resultBytes: LONG_RESULT, lazyGroup: 'novel' },
  manage_assets: {
    agents: AUTHORS,
    ...write,
    lazyGroup: 'novel',
    approval: 'ordinary',
    alwaysAsk: ['delete'],
    deliverable: true,
    opensArtifact: true,
  },
  manage_asset_relationship: {
    agents: AUTHORS,
    ...write,
    lazyGroup: 'planning',
    approval: 'ordinary',
    alwaysAsk: ['delete', 'retract_history'],
    deliverable: true,
  },
  list_plotlines: { agents: READERS, ...read, lazyGroup: 'planning' },
  manage_plotlines: {
    agents: AUTHORS,
    ...write,
    lazyGroup: 'planning',
    approval: 'ordinary',
    alwaysAsk: ['delete'],
    deliverable: true,
  },
  list_outline_nodes: { agents: READERS, ...read, lazyGroup: 'planning' },
  list_chapters: { agents: READERS, ...read, lazyGroup: 'novel' },
  manage_outline_nodes: {
    agents: AUTHORS,
    ...write,
    lazyGroup: 'planning',
    approval: 'ordinary',
    capability: 'outline.write',
    alwaysAsk: ['delete'],
    deliverable: true,
    opensArtifact: true,
  },
  list_chapter_plans: { agents: AUTHORS, ...read, lazyGroup: 'novel' },
  manage_chapter_plans: {
    agents: AUTHORS,
    ...write,
    lazyGroup: 'chapter',
    approval: 'ordinary',
    alwaysAsk: ['clear'],
    deliverable: true,
    opensArtifact: true,
  },
  read_scene_state: { agents: READERS, ...read, resultBytes: LONG_RESULT },
  lint_prose: { agents: READERS, ...read, lazyGroup: 'chapter' },
  find_story_events: { agents: READERS, ...read, lazyGroup: 'novel' },
  list_character_knowledge: { agents: READERS, ...read, lazyGroup: 'chapter' },
  prepare_chapter_sync: {
    agents: CHAPTER_WRITERS,
    ...write,
    approval: 'never',
    resultBytes: LONG_RESULT,
    lazyGroup: 'chapter',
  },
  sync_chapter_story: {
    agents: CHAPTER_WRITERS,
    ...write,
    lazyGroup: 'chapter',
    approval: 'ordinary',
    deliverable: true,
  },
  stage_chapter_story_change: { agents: CHAPTER_WRITERS, ...write, approval: 'never', lazyGroup: 'chapter' },
  prepare_template_plan: { agents: ['general'], ...write, approval: 'never' },
  web_search: { agents: ['general', 'web_helper'], effect: 'external', access: 'shared', approval: 'never' },
  web_fetch: {
    agents: ['general', 'web_helper'],
    effect: 'external',
    access: 'shared',
    approval: 'never',
    resultBytes: LONG_RESULT,
  },
  message_subagent: {
    agents: EVERYBODY,
    effect: 'local_write',
    access: 'coordination',
    approval: 'never',
    lazyGroup: 'helpers',
  },
  spawn_subagent: {
    agents: AUTHORS,
    ...write,
    approval: 'ordinary',
    opensArtifact: true,
    lazyGroup: 'helpers',
  },
  wait_for_subagents: {
    agents: AUTHORS,
    effect: 'external',
    access: 'coordination',
    approval: 'never',
    timeoutMs: 15 * 60_000,
    resultBytes: LONG_RESULT,
    lazyGroup: 'helpers',
  },
  submit_subagent_report: { agents: [...HELPERS, 'web_helper'], ...read },
  find_documents: { agents: READERS, ...read },
  read_document: { agents: READERS, ...read, resultBytes: LONG_RESULT },
  replace_document: {
    agents: AUTHORS,
    ...write,
    approval: 'by-document',
    resultBytes: LONG_RESULT,
    deliverable: true,
    opensArtifact: true,
    forkable: true,
  },
  edit_document: {
    agents: AUTHORS,
    ...write,
    approval: 'by-document',
    resultBytes: LONG_RESULT,
    deliverable: true,
    opensArtifact: true,
  },
  manage_skill: {
    agents: AUTHORS,
    ...write,
    lazyGroup: 'skills',
    approval: 'always',
    deliverable: true,
    opensArtifact: true,
  },
  write_deconstruction_report: {
    agents: ['general'],
    ...write,
    approval: 'never',
    readActions: ['inspect'],
    lazyGroup: 'research',
    resultBytes: 96 * 1024,
    deliverable: true,
    opensArtifact: true,
  },
  authorize_research_template: {
    agents: ['general'],
    ...write,
    approval: 'always',
    lazyGroup: 'templates',
  },
  manage_template: {
    agents: ['general'],
    ...write,
    approval: 'never',
    readActions: ['get', 'list'],
    lazyGroup: 'templates',
    deliverable: true,
    opensArtifact: true,
  },
  manage_template_components: {
    agents: ['general'],
    ...write,
    approval: 'never',
    readActions: ['get'],
    lazyGroup: 'templates',
  },
  search_product_guide: { agents: AUTHORS, ...read, lazyGroup: 'guide' },
  read_product_guide: { agents: AUTHORS, ...read, lazyGroup: 'guide' },
  read_research_source: { agents: AUTHORS, ...read, resultBytes: LONG_RESULT, lazyGroup: 'research' },
  read_research_report: {
    agents: AUTHORS,
    ...read,
    approval: 'ordinary',
    resultBytes: LONG_RESULT,
    lazyGroup: 'research',
  },
  read_template: {
    agents: AUTHORS,
    ...read,
    approval: 'ordinary',
    resultBytes: LONG_RESULT,
    lazyGroup: 'templates',
  },
  read_file: { agents: READERS, ...read, resultBytes: LONG_RESULT, lazyGroup: 'files' },
  list_dir: { agents: READERS, ...read, lazyGroup: 'files' },
  search_file_content: { agents: READERS, ...read, lazyGroup: 'files' },
  read_tool_result: { agents: EVERYBODY, ...read },
  read_skill: { agents: READERS, ...read, resultBytes: 96 * 1024 },
  list_skills: { agents: AUTHORS, ...read, lazyGroup: 'skills' },
  manage_memory: { agents: AUTHORS, ...write, approval: 'always' },
  /** Answered by the author; no body of it ever runs. */
  ask: { agents: AUTHORS, effect: 'read_only', access: 'coordination', approval: 'never' },
  /** Brings the tools of a group into the list. No author sees its calls. */
  load_tools: { agents: AUTHORS, ...read },
} as const satisfies Record<string, ToolRow>

export type ToolName = keyof typeof TOOLS

/** Those that write the prose of chapters. */
export const PROSE_WRITERS: readonly string[] = [
  'replace_document',
  'edit_document',
  'write_planned_chapter',
] satisfies ToolName[]

/** The row of a tool that a model, or a stored call of an older version, has named. */
export function toolRow(name: string): ToolRow | undefined {
  return Object.hasOwn(TOOLS, name) ? TOOLS[name as ToolName] : undefined
}

/** A model that reads less at once has no room for a tool that the message may not need. */
const ROOMY_WINDOW_TOKENS = 12_000

/** The group with which a tool is loaded; undefined when it is always there, as in novels what nearly each message needs. */
export function lazyGroupOf(
  name: string,
  { scopeType, windowTokens }: { scopeType: 'global' | 'project'; windowTokens: number | null },
): ToolGroup | undefined {
  const group = toolRow(name)?.lazyGroup
  const isRoomy = (windowTokens ?? ROOMY_WINDOW_TOKENS) >= ROOMY_WINDOW_TOKENS
  return group === 'novel' && scopeType === 'project' && isRoomy ? undefined : group
}

export function mayHold(
  name: ToolName,
  { role, scopeType }: { role: RunRole; scopeType: 'global' | 'project' },
): boolean {
  const own = scopeType === 'project' ? 'writing' : 'general'
  return (TOOLS[name].agents as readonly ToolAgent[]).includes(role === 'author' ? own : role)
}

/** Of an unknown tool nobody knows whether it may be repeated. Of some writing tools the arguments say that a call only reads. */
export function resolveToolEffectClass(name: string, args: Record<string, unknown> = {}): ToolEffectClass {
  const row = toolRow(name)
  if (row?.readActions?.includes(String(args.action))) return 'read_only'
  return row?.effect ?? 'external'
}
