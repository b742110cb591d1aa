import type { RunIdentity, ToolArtifactRef } from '../../../shared/assistant/index.ts'
import type { AssistantTurnItem, ToolItem } from '../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../shared/json.ts'
import { artifactKind, type ArtifactTabRef, tabKey } from '../artifact-kinds.ts'
import { recordsOf } from '../cards/result.ts'
import { isInline } from '../transcript/turn/group-turn-items.ts'
import { earlierWrittenRefs } from './earlier/written-refs.ts'

/** Something that an answer has made or changed, and where it can be looked at. */
export type TurnArtifact = { key: string; projectId?: string } & (
  | { place: 'dock'; ref: ArtifactTabRef }
  | { place: 'novel'; title: string }
  | { place: 'page'; page: NovelPage }
)
/** What a page of the novel shows, as `openProjectArtifact` knows it. */
export type NovelPage = 'project-rules' | 'project-synopsis' | 'world' | 'proposals'

/** All that the calls of an answer have written, each thing once, in the order in which they first touched it. */
export function committedTurnArtifacts(
  items: readonly AssistantTurnItem[],
  run: RunIdentity,
): TurnArtifact[] {
  const found = new Map<string, TurnArtifact>()
  for (const item of items) {
    if (item.kind !== 'tool') continue
    const { status, changed, artifactRefs } = parsedRecord(item.resultPreview)
    const proposals = proposalsOf(item)
    if (proposals) found.set(proposals.key, proposals)
    if ((artifactRefs && status !== 'committed') || changed === false) continue
    for (const artifact of artifactsOf(item, run))
      found.set(artifact.key, joined(found.get(artifact.key), artifact))
  }
  return [...found.values()]
}

/**
 * Those that stand below an answer. Whatever is alone there has just been told in the row of its call, which also leads to it.
 */
export function linkedTurnArtifacts(items: readonly AssistantTurnItem[], run: RunIdentity): TurnArtifact[] {
  const artifacts = committedTurnArtifacts(items, run)
  const [only, ...others] = artifacts
  const isShownInRow = only?.place === 'dock' || (only?.place === 'page' && only.page === 'project-synopsis')
  const isInRow = others.length === 0 && isShownInRow
  const folded = items.filter((item) => !isInline(item))
  return isInRow && committedTurnArtifacts(folded, run).length === 0 ? [] : artifacts
}

/** What a call was about, read or written. */
export function artifactsOf(item: ToolItem, run: RunIdentity): TurnArtifact[] {
  const { ok, artifactRefs } = parsedRecord(item.resultPreview)
  if (item.state !== 'completed' || ok === false) return []
  const refs = artifactRefs === undefined ? earlierWrittenRefs(item) : recordsOf(artifactRefs)
  return refs.flatMap((ref) => artifactOf(ref as unknown as ToolArtifactRef, item, run) ?? [])
}

function artifactOf(ref: ToolArtifactRef, item: ToolItem, run: RunIdentity): TurnArtifact | undefined {
  const { kind, id, title, projectId } = ref
  if (kind === 'project') return { key: `novel:${id}`, place: 'novel', projectId: id, title }
  if (kind === 'project-relations') return pageOf(id, 'world')
  if (kind === 'project-rules' || kind === 'project-synopsis') return pageOf(id, kind)
  const shown = artifactKind(ref)
  if (!shown) return undefined
  const tab = shown.written ? shown.written(ref, item, run) : { kind, id, title, projectId }
  return tab && { key: tabKey(tab), place: 'dock', ref: tab, ...(projectId && { projectId }) }
}

const pageOf = (projectId: string, page: NovelPage): TurnArtifact => ({
  key: `${page}:${projectId}`,
  place: 'page',
  page,
  projectId,
})

/** Plotlines that were found in chapters: their author decides on them in the novel. */
function proposalsOf({ state, resultPreview }: ToolItem): TurnArtifact | undefined {
  const { status, projectId, items, proposalId } = parsedRecord(resultPreview)
  const isWaiting = state === 'completed' && status === 'pending_author' && typeof projectId === 'string'
  // An earlier version proposed one at a time.
  return isWaiting && (proposalId !== undefined || recordsOf(items).some(({ kind }) => kind === 'proposal'))
    ? pageOf(projectId, 'proposals')
    : undefined
}

/** Noting down what a chapter tells leaves its text, and what was changed in it, as they were. */
function joined(earlier: TurnArtifact | undefined, artifact: TurnArtifact): TurnArtifact {
  if (artifact.place !== 'dock' || earlier?.place !== 'dock') return artifact
  return { ...artifact, ref: { ...earlier.ref, ...artifact.ref } }
}
