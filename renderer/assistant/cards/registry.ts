/*
 * Maps the name of a tool to what the author sees of it: a label, an icon and, for some tools, a
 * card of its own. One table holds all three, and the compiler demands a row for each tool name.
 * The exported lookups go through one function that first translates earlier names and then falls
 * back to a general row, so they accept any string. Several tools share a label, so a label
 * doesn't identify a tool.
 */
import {
  Bot,
  BookOpen,
  BookOpenCheck,
  BookText,
  Brain,
  CircleQuestionMark,
  ClipboardList,
  FilePen,
  FileText,
  Globe,
  Layers,
  ListTree,
  type LucideIcon,
  MessageCircle,
  Search,
  Shapes,
  Trophy,
  WandSparkles,
  Waypoints,
  Workflow,
  Wrench,
} from 'lucide-react'
import { earlierTool } from '../../../shared/assistant/earlier-tools.ts'
import type { ToolName } from '../../../shared/assistant/index.ts'
import type { MessageKey } from '../../shell/index.ts'

/**
 * Takes the names out of the message keys themselves: 'ai.assistant.tool.label.search' yields
 * 'search'. Inferring Key first makes the second condition run on each member of the union
 * separately. A row whose label has no text therefore fails to compile.
 */
type LabelName = MessageKey extends infer Key
  ? Key extends `ai.assistant.tool.label.${infer Name}`
    ? Name
    : never
  : never

/** Cards that show more than the name of their tool. */
export type CardName =
  | 'documentSearch'
  | 'documentRead'
  | 'documentWrite'
  | 'storyRecord'
  | 'novels'
  | 'overview'
  | 'plan'
  | 'planRead'
  | 'sceneState'
  | 'storyEvents'
  | 'characterKnowledge'
  | 'proseHints'
  | 'settlementPreparation'
  | 'settlementDraft'
  | 'world'
  | 'assets'
  | 'plotlines'
  | 'outline'
  | 'novel'
  | 'skills'
  | 'researchRead'
  | 'webSearch'
  | 'webFetch'
  | 'helper'
  | 'templatePlan'
  | 'research'

/** How every tool is called where the author sees it, its sign, and its card if it has one of its own. */
const TOOL_CARDS: Record<ToolName, readonly [label: LabelName, icon: LucideIcon, card?: CardName]> = {
  list_projects: ['projects', BookOpen, 'novels'],
  get_writing_overview: ['overview', BookOpen, 'overview'],
  list_templates: ['templates', Layers, 'researchRead'],
  list_research: ['research', Search, 'researchRead'],
  list_rankings: ['rankings', Trophy],
  search_novel_content: ['search', Search, 'documentSearch'],
  read_chapter_content: ['readChapter', FileText, 'documentRead'],
  write_planned_chapter: ['writeChapter', FilePen, 'documentWrite'],
  read_plan: ['readPlan', ClipboardList, 'planRead'],
  create_project: ['createProject', FilePen, 'world'],
  read_project_metadata: ['readMetadata', BookOpen, 'novel'],
  manage_project_metadata: ['writeMetadata', FilePen, 'world'],
  list_assets: ['readAssets', Shapes, 'assets'],
  read_assets: ['readAssets', Shapes, 'assets'],
  manage_assets: ['writeAssets', FilePen, 'world'],
  manage_asset_relationship: ['writeAssets', Waypoints, 'world'],
  list_plotlines: ['readPlotlines', Waypoints, 'plotlines'],
  manage_plotlines: ['writePlotlines', Waypoints, 'world'],
  list_outline_nodes: ['readOutline', ListTree, 'outline'],
  list_chapters: ['readOutline', ListTree, 'outline'],
  manage_outline_nodes: ['writeOutline', FilePen, 'world'],
  list_chapter_plans: ['readPlan', ClipboardList, 'planRead'],
  manage_chapter_plans: ['writePlan', FilePen, 'plan'],
  read_scene_state: ['story', FileText, 'sceneState'],
  lint_prose: ['lint', FileText, 'proseHints'],
  find_story_events: ['story', Search, 'storyEvents'],
  list_character_knowledge: ['story', FileText, 'characterKnowledge'],
  prepare_chapter_sync: ['syncStory', Workflow, 'settlementPreparation'],
  sync_chapter_story: ['syncStory', Workflow, 'storyRecord'],
  stage_chapter_story_change: ['syncStory', FilePen, 'settlementDraft'],
  prepare_template_plan: ['novelPlan', FileText, 'templatePlan'],
  web_search: ['webSearch', Search, 'webSearch'],
  web_fetch: ['webRead', Globe, 'webFetch'],
  message_subagent: ['delegate', MessageCircle, 'helper'],
  spawn_subagent: ['delegate', Bot, 'helper'],
  wait_for_subagents: ['delegate', Bot, 'helper'],
  submit_subagent_report: ['delegate', FileText],
  find_documents: ['search', Search, 'documentSearch'],
  read_document: ['read', FileText, 'documentRead'],
  replace_document: ['edit', FilePen, 'documentWrite'],
  edit_document: ['edit', FilePen, 'documentWrite'],
  manage_skill: ['writeSkills', FilePen, 'world'],
  write_deconstruction_report: ['report', BookOpenCheck, 'research'],
  authorize_research_template: ['writeTemplates', Layers],
  manage_template: ['writeTemplates', Layers, 'research'],
  manage_template_components: ['writeTemplates', Layers, 'research'],
  search_product_guide: ['guide', Search],
  read_product_guide: ['guide', CircleQuestionMark],
  read_research_source: ['research', BookText, 'researchRead'],
  read_research_report: ['research', BookOpenCheck, 'researchRead'],
  read_template: ['templates', Layers, 'researchRead'],
  read_file: ['read', FileText],
  list_dir: ['search', ListTree],
  search_file_content: ['search', Search],
  read_tool_result: ['read', FileText],
  read_skill: ['skills', WandSparkles, 'skills'],
  list_skills: ['skills', WandSparkles, 'skills'],
  manage_memory: ['memory', Brain, 'world'],
  ask: ['ask', MessageCircle],
  load_tools: ['other', Wrench],
}

/** Stored answers may name a tool that this version doesn't have. It goes by the name of what does its work now. */
function cardOf(toolName: string): (typeof TOOL_CARDS)[ToolName] {
  // Must come before the table lookup, because the table knows current names. A name without an
  // earlier entry is looked up as it stands.
  const known = earlierTool(toolName)?.today ?? toolName
  // Checks own keys, so a name such as "constructor" doesn't find something inherited from Object.
  // An unknown name gets the general label and icon and has no third element, hence no card.
  return Object.hasOwn(TOOL_CARDS, known) ? TOOL_CARDS[known as ToolName] : ['other', Wrench]
}

/**
 * A name that resolves to find_documents gives 'ai.assistant.tool.label.search'. The return type
 * makes the compiler check that a text exists for each label; the lookup below asks the same of
 * the descriptions, so a new label needs both texts.
 */
export const toolLabelKey = (toolName: string): MessageKey => `ai.assistant.tool.label.${cardOf(toolName)[0]}`

/** What a tool reaches, for whoever writes down how the assistant is to work. */
export const toolAboutKey = (toolName: string): MessageKey => `ai.assistant.tool.about.${cardOf(toolName)[0]}`

/**
 * Tools with the same label can differ here: manage_assets has the pen, manage_asset_relationship
 * the waypoints, though both are labelled 'writeAssets'.
 */
export const toolIcon = (toolName: string): LucideIcon => cardOf(toolName)[1]

/**
 * Undefined for rows of two elements, such as read_file, and for unknown tools. Callers have to
 * handle that case, since it means that there is no more to show than the label.
 */
export const toolCard = (toolName: string): CardName | undefined => cardOf(toolName)[2]
