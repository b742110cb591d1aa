/*
 * Describes each kind of artifact that the dock can show: its label, its icon, its viewer and,
 * where it has one, the `written` function that turns what a tool call reports into a reference
 * for the viewer. `written` takes the reported reference, the call itself and the run or session
 * around it, and gives undefined where no usable reference comes of it. `label` and `icon` are
 * functions of the reference, because for some kinds they depend on what it holds. The kinds leave
 * this module together in one map, under their `kind` strings.
 */
import {
  Bot,
  ClipboardList,
  Files,
  FileText,
  Layers,
  LibraryBig,
  Lightbulb,
  ListTree,
  Shapes,
  WandSparkles,
  Waypoints,
} from 'lucide-react'
import { createElement } from 'react'
import { PROSE_WRITERS, type ToolArtifactRef } from '../../../shared/assistant/index.ts'
import { parsedRecord } from '../../../shared/json.ts'
import { ASSET_TYPES } from '../../../shared/story/index.ts'
import { lateView } from '../../shell/index.ts'
import { assetTypeIcons, assetTypeLabelKeys } from '../../story/index.ts'
import { type ArtifactKind, artifactKind } from '../artifact-kinds.ts'
import { HelperPage } from '../helpers/helper-page.tsx'
import { TurnForkPanel } from '../versions/fork-panel.tsx'
import { ArtifactCollection, type CollectionRef } from './viewers/artifact-collection.tsx'
import { AssetArtifact, type AssetRef } from './viewers/asset-artifact.tsx'
import { ChapterReader, type ChapterRef } from './viewers/chapter-reader.tsx'
import type { EarlierChangeRef } from './viewers/earlier/change-artifact.tsx'
import { OutlineArtifact, type OutlineRef } from './viewers/outline-artifact.tsx'
import { PitchBriefPanel } from './viewers/pitch-brief-panel.tsx'
import { PlanArtifact, type PlanRef } from './viewers/plan-artifact.tsx'
import { PlotlineArtifact, type PlotlineRef } from './viewers/plotline-artifact.tsx'
import { SkillArtifact } from './viewers/skill-artifact.tsx'
import { TemplateArtifact } from './viewers/template-artifact.tsx'

const chapter: ArtifactKind<ChapterRef> = {
  label: () => 'ai.assistant.artifact.chapterTitle',
  icon: () => FileText,
  Viewer: ChapterReader,
  written({ kind, id, title, projectId }, { toolInstanceId, toolName }, { runId }) {
    // Only a call of a prose writer that has an instance id can be named as the origin of a
    // change. For other calls the spread below adds no `change` key at all.
    const change = PROSE_WRITERS.includes(toolName) && toolInstanceId ? { runId, toolInstanceId } : undefined
    return { kind, id, title, projectId, ...(change && { change }) }
  },
}

const asset: ArtifactKind<AssetRef> = {
  label: ({ assetType }) => (assetType ? assetTypeLabelKeys[assetType] : 'ai.assistant.artifact.assetTitle'),
  // Without a known type the general sign and, above, the general label stand in.
  icon: ({ assetType }) => (assetType ? assetTypeIcons[assetType] : Shapes),
  Viewer: AssetArtifact,
  // The reported type is looked up in `ASSET_TYPES` instead of being taken over: an unknown value
  // becomes undefined, so that it never reaches the icon and label tables as a key.
  written: ({ kind, id, title, projectId, assetType }) => ({
    kind,
    id,
    title,
    projectId,
    assetType: ASSET_TYPES.find((type) => type === assetType),
  }),
}

const plotline: ArtifactKind<PlotlineRef> = {
  label: () => 'ai.assistant.artifact.plotlineTitle',
  icon: () => Waypoints,
  Viewer: PlotlineArtifact,
  written: inNovel,
}

const outline: ArtifactKind<OutlineRef> = {
  label: () => 'ai.assistant.artifact.outlineTitle',
  icon: () => ListTree,
  Viewer: OutlineArtifact,
  written: inNovel,
  // Joins several nodes into one reference to the whole outline: nodes n1 and n2 of project p1
  // give the id p1 with n1 and n2 marked. The list must not be empty, and its nodes must share a
  // project, as only the first one is asked for it.
  together(refs) {
    const { kind, projectId } = refs[0]!
    return { kind, id: projectId, projectId, marked: refs.map(({ id }) => id) }
  },
}

const plan: ArtifactKind<PlanRef> = {
  label: () => 'ai.assistant.artifact.planTitle',
  icon: () => ClipboardList,
  Viewer: PlanArtifact,
  // The id is that of the session, not of the plan, just as in the reference that the dock builds
  // for a new plan. Which plan is meant stands in `batchId`, read from the result of the call; a
  // result without a string there gives no reference.
  written({ kind }, { toolInstanceId, resultPreview }, { sessionId }) {
    const { batchId } = parsedRecord(resultPreview)
    return typeof batchId === 'string' ? { kind, id: sessionId, batchId, toolInstanceId } : undefined
  },
}

const brief: ArtifactKind = {
  label: () => 'ai.pitchBrief.title',
  icon: () => Lightbulb,
  Viewer: PitchBriefPanel,
  // A brief counts only in the session whose id it bears; reported from another one it gives no
  // reference.
  written: ({ kind, id }, _item, { sessionId }) => (id === sessionId ? { kind, id } : undefined),
}

const skill: ArtifactKind = {
  label: () => 'ai.assistant.composer.refGroupSkills',
  icon: () => WandSparkles,
  Viewer: SkillArtifact,
  written: ({ kind, id, title }) => ({ kind, id, title }),
}

const versions: ArtifactKind = {
  label: () => 'ai.assistant.fork.title',
  icon: () => Files,
  Viewer: TurnForkPanel,
}

const subagent: ArtifactKind = {
  label: () => 'ai.assistant.subagent.title',
  icon: () => Bot,
  Viewer: HelperPage,
}

const template: ArtifactKind = {
  label: () => 'templates.kind',
  icon: () => Layers,
  Viewer: TemplateArtifact,
  written: ({ kind, id, title }) => ({ kind, id, title }),
}

const collection: ArtifactKind<CollectionRef> = {
  label: ({ label }) => label,
  // Borrows the sign of its first entry, so a collection that starts with a plotline shows
  // `Waypoints`. An empty collection, or a first entry of unknown kind, falls back to the books.
  icon: ({ entries: [first] }) => (first && artifactKind(first)?.icon(first)) ?? LibraryBig,
  Viewer: ArtifactCollection,
}

/**
 * The dynamic import keeps this viewer out of what is loaded with the map. Its reference type is
 * imported as a type only, which leaves no import at run time; a plain import of the component
 * would undo this.
 */
const EarlierChange = lateView(
  async () => (await import('./viewers/earlier/change-artifact.tsx')).ChangeArtifact,
)

const earlierChange: ArtifactKind<EarlierChangeRef> = {
  label: () => 'ai.assistant.earlier.made',
  icon: () => Shapes,
  // `createElement` instead of JSX, which a `.ts` file cannot hold.
  Viewer: (props) => createElement(EarlierChange, props),
  // The run comes from the context of the call, since it is not taken from the reported reference.
  written: ({ kind, id }, _item, { runId }) => ({ kind, id, runId }),
}

/**
 * Shared by plotlines and outline nodes, whose references need a project: without one there is
 * none.
 */
function inNovel({ kind, id, title, projectId }: ToolArtifactRef) {
  return projectId === undefined ? undefined : { kind, id, title, projectId }
}

export const artifactKinds = {
  chapter,
  asset,
  plotline,
  outline,
  plan,
  brief,
  skill,
  versions,
  subagent,
  template,
  collection,
  'earlier-change': earlierChange,
}
