import type { MessageKey } from '../../shell/index.ts'
import { artifactKind, type ArtifactTabRef } from '../artifact-kinds.ts'
import type { CollectionRef } from '../dock/index.ts'
import type { TurnArtifact } from './turn-artifacts.ts'

/** Things that are called the same in one novel. */
export interface ArtifactGroup {
  id: string
  /** What has no tab is one of its kind, and needs no name for several. */
  label?: MessageKey
  artifacts: TurnArtifact[]
  /** Shows all of them; absent where one is all. */
  together?: ArtifactTabRef
}

export function groupArtifacts(artifacts: readonly TurnArtifact[]): ArtifactGroup[] {
  const groups = new Map<string, ArtifactGroup>()
  for (const artifact of artifacts) {
    const label = artifact.place === 'dock' ? artifactKind(artifact.ref)?.label(artifact.ref) : undefined
    const id = `${artifact.projectId ?? ''}:${label ?? artifact.key}`
    const group = groups.get(id)
    if (group) group.artifacts.push(artifact)
    else groups.set(id, { id, label, artifacts: [artifact] })
  }
  return [...groups.values()].map((group) => ({ ...group, together: togetherOf(group) }))
}

function togetherOf({ id, label, artifacts }: ArtifactGroup): ArtifactTabRef | undefined {
  const entries = artifacts.flatMap((artifact) => (artifact.place === 'dock' ? artifact.ref : []))
  const [first] = entries
  if (!first || !label || entries.length < 2) return undefined
  const collection: CollectionRef = {
    kind: 'collection',
    id: `${id}:${artifacts[0]?.key}`,
    label,
    entries,
  }
  return artifactKind(first)?.together?.(entries) ?? collection
}
