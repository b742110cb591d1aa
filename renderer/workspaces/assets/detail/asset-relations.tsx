/*
 * Lists the relations of one asset as rows of two buttons: the label of the relation, which
 * toggles the selection, and the name of the other asset, which leads there. The component keeps
 * no state of its own; the selected edge comes in as a prop and every press goes out through a
 * callback. The arrow and the name both follow from which end of the edge the asset stands on.
 */
import type { AssetRelationshipGraph, RelationSummary } from '../../../../shared/story/index.ts'
import { relationLabel, StatusMessage, useTranslation } from '../../../shell/index.ts'
import type { Part } from './use-asset-record.ts'

interface AssetRelationsProps {
  assetId: string
  graph: Part<AssetRelationshipGraph>
  selectedEdge: RelationSummary | undefined
  onSelectNode: (assetId: string) => void
  onSelectEdge: (relationId: string | undefined) => void
}

/** To whom and what the asset is related. A press on the relation chooses it, one on the name leads there. */
export function AssetRelations({
  assetId,
  graph,
  selectedEdge,
  onSelectNode,
  onSelectEdge,
}: AssetRelationsProps) {
  const { t } = useTranslation()
  if (graph === 'failed') {
    return <StatusMessage tone="error">{t('assets.detail.relationsFailed')}</StatusMessage>
  }
  // A graph that is still absent counts as an empty list here, so it ends in the same text as a
  // graph without relations.
  const own = (graph?.value.edges ?? []).filter(
    ({ sourceAssetId, targetAssetId }) => sourceAssetId === assetId || targetAssetId === assetId,
  )
  if (own.length === 0) {
    return <p className="text-(--color-text-secondary)">{t('assets.detail.noRelations')}</p>
  }
  return (
    <ul className="flex flex-col gap-1">
      {own.map((edge) => {
        // For asset A, an edge A to B reads "label →" with the name of B, and an edge C to A reads
        // "← label" with the name of C.
        const isSource = edge.sourceAssetId === assetId
        // Compared by identity: selectedEdge has to be the very object out of this graph, as an
        // equal copy would not show as pressed.
        const isSelected = edge === selectedEdge
        return (
          <li key={edge.id} className="flex items-baseline gap-2">
            <button
              type="button"
              aria-pressed={isSelected}
              onClick={() => onSelectEdge(isSelected ? undefined : edge.id)}
              className="rounded-(--radius-inner) px-1 text-(--color-text-secondary) hover:bg-(--color-overlay-hover) aria-pressed:bg-(--color-accent-muted) aria-pressed:text-(--color-text-primary)"
            >
              {isSource ? `${relationLabel(edge, t)} →` : `← ${relationLabel(edge, t)}`}
            </button>
            <button
              type="button"
              onClick={() => onSelectNode(isSource ? edge.targetAssetId : edge.sourceAssetId)}
              className="manuscript truncate hover:underline"
            >
              {isSource ? edge.targetAssetName : edge.sourceAssetName}
            </button>
          </li>
        )
      })}
    </ul>
  )
}
