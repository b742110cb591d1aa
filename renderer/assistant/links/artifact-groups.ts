import { assetTypeLabelKeys, type Translate } from '../../shell/index.ts'
import { artifactKindKeys } from '../dock/tabs/artifact-name.tsx'
import type { ArtifactTabRef } from '../dock/tabs/artifact.ts'
import type { TurnArtifact } from './turn-artifacts.ts'

/** Things of one kind in one novel. */
export interface ArtifactGroup {
  id: string
  title: string
  artifacts: TurnArtifact[]
  /** Shows all of them; absent where one is all. */
  together?: ArtifactTabRef
}

export function groupArtifacts(artifacts: readonly TurnArtifact[], t: Translate): ArtifactGroup[] {
  const groups = new Map<string, ArtifactGroup>()
  for (const artifact of artifacts) {
    const id = `${artifact.projectId ?? ''}:${kindOf(artifact)}`
    const group = groups.get(id)
    if (group) group.artifacts.push(artifact)
    else groups.set(id, { id, title: titleOf(artifact, t), artifacts: [artifact] })
  }
  return [...groups.values()].map((group) => ({ ...group, together: togetherOf(group) }))
}

/** Each kind of asset is a group of its own. What has no tab is one of its kind. */
function kindOf(artifact: TurnArtifact): string {
  if (artifact.place !== 'dock') return artifact.key
  const { ref } = artifact
  return ref.kind === 'asset' ? `${ref.kind}:${ref.assetType}` : ref.kind
}

function titleOf(artifact: TurnArtifact, t: Translate): string {
  if (artifact.place !== 'dock' || artifact.ref.kind === 'collection') return ''
  const { ref } = artifact
  return t(
    ref.kind === 'asset' && ref.assetType ? assetTypeLabelKeys[ref.assetType] : artifactKindKeys[ref.kind],
  )
}

/** Changes of the outline are seen in the outline; everything else one after the other. */
function togetherOf({ id, title, artifacts }: ArtifactGroup): ArtifactTabRef | undefined {
  const entries = artifacts.flatMap((artifact) => (artifact.place === 'dock' ? artifact.ref : []))
  const [first] = entries
  if (!first || entries.length < 2) return undefined
  if (first.kind !== 'outline')
    return { kind: 'collection', id: `${id}:${artifacts[0]?.key}`, title, entries }
  const nodeIds = entries.flatMap((entry) => (entry.kind === 'outline' ? entry.nodeIds : []))
  return { kind: 'outline', nodeIds, projectId: first.projectId }
}
