import type { RelationSummary } from '../../../../shared/story/index.ts'
import type { Translate } from '../../../shell/index.ts'
import { relationEnds, relationLabel } from '../../../story/index.ts'

/** All relations between two assets, whichever way they run: one line of the graph. */
export interface EdgeGroup {
  /** That of its first relation, as are the ends. */
  id: string
  source: string
  target: string
  relationIds: string[]
  /** What the line says, each name once. */
  labels: string[]
  /** Whom they all speak of; absent when they run both ways. */
  subject?: string
}

export function groupEdges(edges: readonly RelationSummary[], t: Translate): EdgeGroup[] {
  const groups = new Map<string, EdgeGroup>()
  for (const edge of edges) {
    const { id, sourceAssetId: source, targetAssetId: target } = edge
    const pair = [source, target].sort().join('::')
    let group = groups.get(pair)
    const [subject] = relationEnds(edge.relationType, source, target)
    if (!group) groups.set(pair, (group = { id, source, target, relationIds: [], labels: [], subject }))
    if (group.subject !== subject) group.subject = undefined
    group.relationIds.push(id)
    const label = relationLabel(edge, t)
    if (label && !group.labels.includes(label)) group.labels.push(label)
  }
  return [...groups.values()]
}

/** What a further press on the line chooses: the next of its relations, after the last one the first. */
export const nextRelation = ({ relationIds }: EdgeGroup, selectedId: string | undefined): string =>
  relationIds[(relationIds.indexOf(selectedId ?? '') + 1) % relationIds.length]!
