/*
 * Draws the relations of a central asset as rows of a list, joined to its name by curves in an SVG
 * beside them. Edges are first grouped by pair of assets, so each pair has one row and one curve.
 * Curves and rows are separate elements that meet only because both reckon with the same row
 * height and the same order of groups. What is chosen lives with the caller: presses report an id,
 * and the selected id comes back as a prop.
 */
import { ArrowLeft } from 'lucide-react'
import { useMemo } from 'react'
import type { AssetRelationshipGraph } from '../../../../shared/story/index.ts'
import { Icon } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { assetTypeCatColors } from '../../../story/index.ts'
import { groupEdges, nextRelation } from './edge-groups.ts'

interface AssetRelationshipGraphControllerProps {
  /** One step deep: every line begins or ends at its centre. */
  graph: AssetRelationshipGraph
  selectedEdgeId: string | undefined
  onSelectNode: (assetId: string) => void
  /**
   * Gets the id of a single relation, even where the line stands for several.
   */
  onSelectEdge: (relationId: string) => void
}

/**
 * Sets the height of the rows and the ends of the curves alike; a row of another height would part
 * from its curve.
 */
const ROW_PX = 36
const FAN_PX = 32
/** Of a long list, so many rows have the centre in their middle: it stays in view with the first. */
const CENTRED_ROWS = 8

/** The relations of one asset as a fan, at the size of text. A further press on a line takes the next of the pair. */
export function AssetRelationshipGraphController({
  graph,
  selectedEdgeId,
  onSelectNode,
  onSelectEdge,
}: AssetRelationshipGraphControllerProps) {
  const { t } = useTranslation()
  // The labels in the groups are translated, so another language has to group anew.
  const groups = useMemo(() => groupEdges(graph.edges, t), [graph.edges, t])
  const nodes = useMemo(() => new Map(graph.nodes.map((node) => [node.id, node])), [graph.nodes])
  const center = nodes.get(graph.centerAssetId)
  // Also reached when the central id is not among the nodes, since every row needs to know which
  // end is the centre.
  if (!center || groups.length === 0) {
    return <p className="text-(--color-text-secondary)">{t('assets.detail.noRelations')}</p>
  }
  const height = groups.length * ROW_PX
  // Half the height of the list, but of no more than eight rows: three groups give 54, twenty give
  // 144 although the list is 720 high. The name is moved down by 14 less, half its line height, so
  // that the curves begin at its middle.
  const middle = (Math.min(groups.length, CENTRED_ROWS) * ROW_PX) / 2
  return (
    <div className="flex items-start">
      <span
        className="manuscript max-w-24 shrink-0 truncate rounded-(--radius-inner) bg-(--color-accent) px-2 leading-7 font-semibold text-(--color-on-accent)"
        style={{ marginBlockStart: middle - 14 }}
      >
        {center.name}
      </span>
      <svg aria-hidden="true" width={FAN_PX} height={height} className="shrink-0 fill-none rtl:-scale-x-100">
        {groups.map(({ id, relationIds }, index) => {
          // The middle of the row: 18, 54 and 90 for the first three. With three groups the second
          // curve runs straight, as the fan begins at 54 too.
          const end = (index + 0.5) * ROW_PX
          return (
            <path
              key={id}
              d={`M0,${middle}C${FAN_PX / 2},${middle} ${FAN_PX / 2},${end} ${FAN_PX},${end}`}
              className={
                relationIds.includes(selectedEdgeId ?? '')
                  ? 'stroke-(--color-accent) stroke-2'
                  : 'stroke-(--color-border-emphasized)'
              }
            />
          )
        })}
      </svg>
      <ul className="min-w-0 grow">
        {groups.map((group) => {
          const { id, source, target, labels, relationIds } = group
          // The end that is not the centre. If the graph has no node for it, the row keeps its
          // line and words but has no name to press.
          const other = nodes.get(source === center.id ? target : source)
          // True for whichever relation of the pair is chosen, so the line stays marked while
          // presses go round them.
          const isSelected = relationIds.includes(selectedEdgeId ?? '')
          // Used twice in the row, before and after the words, so that they seem to sit on one
          // line.
          const line = (
            <span
              className={
                isSelected
                  ? 'h-0.5 min-w-1.5 flex-1 bg-(--color-accent)'
                  : 'h-px min-w-1.5 flex-1 bg-(--color-border-emphasized)'
              }
            />
          )
          return (
            <li key={id} className="flex items-center" style={{ height: ROW_PX }}>
              <button
                type="button"
                aria-pressed={isSelected}
                onClick={() => onSelectEdge(nextRelation(group, selectedEdgeId))}
                className="group flex h-7 min-w-0 flex-1 items-center text-(length:--text-supporting-size) text-(--color-text-secondary) aria-pressed:text-(--color-text-accent)"
              >
                {line}
                {other && group.subject === other.id && <Icon icon={ArrowLeft} size="sm" />}
                <span className="truncate rounded-(--radius-inner) px-1.5 leading-5 group-hover:bg-(--color-overlay-hover) group-aria-pressed:ring-1 group-aria-pressed:ring-(--color-accent)">
                  {labels.join(' · ')}
                </span>
                {line}
              </button>
              {other && (
                <button
                  type="button"
                  onClick={() => onSelectNode(other.id)}
                  className="manuscript max-w-3/5 truncate rounded-(--radius-inner) border px-2 leading-6 hover:bg-(--color-overlay-hover)"
                  style={{ borderColor: assetTypeCatColors[other.type] }}
                >
                  {other.name}
                </button>
              )}
            </li>
          )
        })}
      </ul>
    </div>
  )
}
