import type { RunIdentity, ToolArtifactRef } from '../../../shared/assistant/index.ts'
import type { AssistantTurnItem, ToolItem } from '../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../shared/json.ts'
import { ASSET_TYPES } from '../../../shared/story/index.ts'
import { recordsOf } from '../cards/result.ts'
import { type ArtifactTabRef, tabKey } from '../dock/tabs/artifact.ts'

/** Something that an answer has made or changed, and where it can be looked at. */
export type TurnArtifact = { key: string; projectId?: string } & (
  | { place: 'dock'; ref: ArtifactTabRef }
  | { place: 'novel'; title: string }
  | { place: 'relations' }
  /** It has no page of its own: the card of the call shows the change, and takes it back. */
  | { place: 'card'; kind: 'project-rules' | 'project-synopsis'; itemId: string }
)

/** All that the calls of an answer have written, each thing once, in the order in which they first touched it. */
export function committedTurnArtifacts(
  items: readonly AssistantTurnItem[],
  run: RunIdentity,
): TurnArtifact[] {
  const found = new Map<string, TurnArtifact>()
  for (const item of items) {
    if (item.kind !== 'tool' || item.state !== 'completed') continue
    const receipt = parsedRecord(item.resultPreview)
    if (receipt.ok !== true || receipt.status !== 'committed' || receipt.changed === false) continue
    for (const ref of recordsOf(receipt.artifactRefs)) {
      const artifact = artifactOf(ref as unknown as ToolArtifactRef, item, run)
      if (artifact) found.set(artifact.key, withEarlierChange(artifact, found.get(artifact.key)))
    }
  }
  return [...found.values()]
}

function artifactOf(ref: ToolArtifactRef, item: ToolItem, run: RunIdentity): TurnArtifact | undefined {
  const { kind, id, title, projectId } = ref
  if (kind === 'project') return { key: `novel:${id}`, place: 'novel', projectId: id, title }
  if (kind === 'project-relations') return { key: `relations:${id}`, place: 'relations', projectId: id }
  if (kind === 'project-rules' || kind === 'project-synopsis')
    return { key: `${kind}:${id}`, place: 'card', projectId: id, kind, itemId: item.id }
  const tab = TABS[kind]?.(ref, item, run)
  return tab && { key: tabKey(tab), place: 'dock', ref: tab, ...(projectId && { projectId }) }
}

/** How each kind is shown in the dock. What has no viewer yet is missing here. */
const TABS: Partial<
  Record<
    ToolArtifactRef['kind'],
    (ref: ToolArtifactRef, item: ToolItem, run: RunIdentity) => ArtifactTabRef | undefined
  >
> = {
  chapter({ id, title, projectId }, { toolInstanceId, toolName }, { runId }) {
    const hasWritten = toolName === 'replace_document' || toolName === 'edit_document'
    const change = hasWritten && toolInstanceId ? { runId, toolInstanceId } : undefined
    return { kind: 'chapter', chapterId: id, title, projectId, change }
  },
  asset: ({ id, title, projectId, assetType }) => ({
    kind: 'asset',
    assetId: id,
    name: title,
    projectId,
    assetType: ASSET_TYPES.find((type) => type === assetType),
  }),
  plotline: ({ id, title, projectId }) =>
    projectId ? { kind: 'plotline', plotlineId: id, name: title, projectId } : undefined,
  outline: ({ id, title, projectId }) =>
    projectId ? { kind: 'outline', nodeIds: [id], title, projectId } : undefined,
  plan({ projectId }, { toolInstanceId, resultPreview }) {
    const { batchId } = parsedRecord(resultPreview)
    return typeof batchId === 'string' ? { kind: 'plan', batchId, toolInstanceId, projectId } : undefined
  },
  brief: ({ id }, _item, { sessionId }) => (id === sessionId ? { kind: 'brief', sessionId } : undefined),
}

/** Noting down what a chapter tells leaves its text, and what was changed in it, as they were. */
function withEarlierChange(artifact: TurnArtifact, earlier: TurnArtifact | undefined): TurnArtifact {
  if (artifact.place !== 'dock' || artifact.ref.kind !== 'chapter') return artifact
  if (earlier?.place !== 'dock' || earlier.ref.kind !== 'chapter') return artifact
  return { ...artifact, ref: { ...artifact.ref, change: artifact.ref.change ?? earlier.ref.change } }
}
