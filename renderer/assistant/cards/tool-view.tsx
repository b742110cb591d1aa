/*
 * Chooses what to draw for a tool call and puts an error boundary around it. ToolView hands the
 * call to getToolRenderer, which looks at the interaction first and at the tool's name after that;
 * CARDS then turns the card name from the registry into a component. ApprovalGroup stands above
 * this: it gathers the pending calls into one ApprovalQueue and passes the others to ToolView. A
 * pending approval that reaches ToolView by itself gets the same queue through SingleApproval.
 */
import { type ComponentType, createElement } from 'react'
import { toolRow } from '../../../shared/assistant/tools.ts'
import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { ErrorBoundary, lateView } from '../../shell/index.ts'
import { ApprovalQueue, DecidedApproval } from './approval/index.ts'
import { AskToolRenderer } from './ask/index.ts'
import { DocumentReadRenderer, DocumentSearchRenderer, DocumentWriteRenderer } from './documents/index.ts'
import { GenericToolRenderer } from './generic-tool.tsx'
import { HelperToolRenderer } from './helpers.tsx'
import { ProjectListToolRenderer, WritingOverviewToolRenderer } from './novels/index.ts'
import { PlanReadRenderer, PlanToolRenderer } from './plans/index.ts'
import { type CardName, toolCard } from './registry.ts'
import { ResearchRenderer, ResearchToolRenderer } from './research/index.ts'
import { SkillsReadRenderer } from './skills/index.ts'
import {
  CharacterKnowledgeRenderer,
  ProseHintsRenderer,
  SceneStateRenderer,
  SettlementDraftRenderer,
  SettlementPreparationRenderer,
  StoryEventsRenderer,
} from './story/index.ts'
import { TemplatePlanRenderer } from './templates/index.ts'
import { WebFetchToolRenderer, WebSearchToolRenderer } from './web/index.ts'
import {
  AssetsReadRenderer,
  NovelReadRenderer,
  OutlineReadRenderer,
  PlotlinesReadRenderer,
  WorldToolRenderer,
} from './world/index.ts'

/**
 * Keyed by CardName, so a name added to that type does not compile until it has a component here.
 * Names may share one: storyRecord is drawn like documentWrite.
 */
const CARDS: Record<CardName, ComponentType<{ item: ToolItem }>> = {
  documentSearch: DocumentSearchRenderer,
  documentRead: DocumentReadRenderer,
  documentWrite: DocumentWriteRenderer,
  storyRecord: DocumentWriteRenderer,
  novels: ProjectListToolRenderer,
  overview: WritingOverviewToolRenderer,
  plan: PlanToolRenderer,
  planRead: PlanReadRenderer,
  sceneState: SceneStateRenderer,
  storyEvents: StoryEventsRenderer,
  characterKnowledge: CharacterKnowledgeRenderer,
  proseHints: ProseHintsRenderer,
  settlementPreparation: SettlementPreparationRenderer,
  settlementDraft: SettlementDraftRenderer,
  world: WorldToolRenderer,
  assets: AssetsReadRenderer,
  plotlines: PlotlinesReadRenderer,
  outline: OutlineReadRenderer,
  novel: NovelReadRenderer,
  skills: SkillsReadRenderer,
  researchRead: ResearchRenderer,
  webSearch: WebSearchToolRenderer,
  webFetch: WebFetchToolRenderer,
  helper: HelperToolRenderer,
  templatePlan: TemplatePlanRenderer,
  research: ResearchToolRenderer,
}

const EarlierCall = lateView(async () => (await import('./earlier/index.ts')).EarlierCall)
/**
 * What getToolRenderer returns is a component defined once, outside of rendering. One made anew on
 * each draw would be another type to React, which would mount the card again and lose its state.
 */
const drawCall = (item: ToolItem) => createElement(getToolRenderer(item), { item })

/** One call as the author sees it. */
export function ToolView({ item }: { item: ToolItem }) {
  // A question is left out, since getToolRenderer finds its card by the interaction and needs no
  // row for the tool's name.
  const isEarlier = !toolRow(item.toolName) && item.interaction?.kind !== 'ask'
  return (
    <div>
      <ErrorBoundary resetKey={item} fallback={<GenericToolRenderer item={item} />}>
        {isEarlier ? <EarlierCall item={item} draw={drawCall} /> : drawCall(item)}
      </ErrorBoundary>
    </div>
  )
}

/** What asks the author something goes before what the tool itself has to show. */
function getToolRenderer({ interaction, toolName }: ToolItem): ComponentType<{ item: ToolItem }> {
  if (interaction?.kind === 'ask') return AskToolRenderer
  // Goes before the lookup by name: a tool with a card of its own must still show its approval
  // while that is pending. Once decided, the same call falls through to its card.
  if (interaction?.status === 'pending') return SingleApproval
  const card = toolCard(toolName)
  if (card) return CARDS[card]
  // Without a card, a call that has asked shows what was decided, and one that never asked gets
  // the generic row.
  return interaction ? DecidedApproval : GenericToolRenderer
}

const SingleApproval = ({ item }: { item: ToolItem }) => <ApprovalQueue items={[item]} />

/** Changes of one answer: what became of the decided ones, and below them those that wait. */
export function ApprovalGroup({ items }: { items: readonly ToolItem[] }) {
  // Both lists keep the order of items. Of A pending, B decided and C pending, B is drawn first,
  // then one queue with A and C.
  const waiting = items.filter(({ interaction }) => interaction?.status === 'pending')
  return (
    <>
      {items.map((item) => !waiting.includes(item) && <ToolView key={item.id} item={item} />)}
      {waiting.length > 0 && <ApprovalQueue items={waiting} />}
    </>
  )
}
