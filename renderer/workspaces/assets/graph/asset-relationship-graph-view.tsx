/*
 * Fills the window with the graph around an asset and holds the state that its parts share:
 * centre, depth, chosen asset and chosen relation. Centre and depth decide what is read; the two
 * choices only decide what is marked and described, so they cost no new graph. The canvas, the bar
 * under it and the panel beside it all draw from the same graph and report back into this state.
 * Edits go through the relation editing hook, whose notice and dialog are shown here as well.
 */
import { type CSSProperties, useRef, useState } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import type { AssetSummary } from '../../../../shared/story/index.ts'
import {
  Button,
  Dialog,
  DialogHeader,
  Layout,
  LayoutContent,
  SegmentedControl,
  SegmentedControlItem,
} from '../../../kit/index.ts'
import {
  ErrorState,
  PaneResizeHandle,
  previewWidth,
  quillVane,
  StatusMessage,
  TextAroundName,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { useRelationEditing } from '../relations/use-relation-editing.tsx'
import { AssetGraphDetailPanel } from './asset-graph-detail-panel.tsx'
import { groupEdges } from './edge-groups.ts'
import { RelationshipFlow } from './relationship-flow.tsx'
import { SelectedRelation } from './selected-relation.tsx'

interface AssetRelationshipGraphViewProps {
  /** Whose relations are in the middle at first. */
  asset: Pick<AssetSummary, 'id' | 'name'>
  /**
   * Only the first choice; later ones are kept inside the view.
   */
  selectedEdgeId: string | undefined
  /** The novel that is open; without one nothing can be changed. */
  project: ProjectRecord | undefined
  assets: readonly AssetSummary[]
  /** Called with the asset that was in the middle last. */
  onClose: (assetId: string) => void
}

/**
 * Text, since the segmented control works with text; the request turns the chosen one into a
 * number.
 */
const DEPTHS = ['1', '2', '3', '4', '5']
const RAIL_PX = 336
/**
 * Bounds for the handle. The grid also caps the panel at half its width, so in a grid 1000 px wide
 * a panel set to 560 takes 500.
 */
const RAIL_LIMITS = { min: 280, max: 560 }

/** The relations around an asset, step by step, on a canvas as large as the window. */
export function AssetRelationshipGraphView({
  asset,
  selectedEdgeId,
  project,
  assets,
  onClose,
}: AssetRelationshipGraphViewProps) {
  const { t } = useTranslation()
  // The prop gives only the starting value: another asset passed to a view that is already open
  // does not move the centre.
  const [centerAssetId, setCenter] = useState(asset.id)
  const [depth, setDepth] = useState('2')
  // The asset in the middle is also the one described at first.
  const [nodeId, setNodeId] = useState<string | undefined>(asset.id)
  const [edgeId, setEdgeId] = useState(selectedEdgeId)
  const projectId = project?.id
  // The key holds all that the request depends on: novel, centre and depth. One that was left out
  // would let a change of it show the graph of the old value.
  const { value, error, refresh } = useRead(
    `asset graph:${projectId ?? ''}:${centerAssetId}:${depth}`,
    () => quillVane.getAssetRelationshipGraph({ centerAssetId, projectId, depth: Number(depth) }),
    { shows: ['assets', 'relationships'], projectId },
  )
  // Until the next one is there, the last one stays.
  const [graph, setGraph] = useState(value)
  // Set during the render, which React allows for a component's own state: it renders again at
  // once, before the children are drawn with the old graph. The comparison ends the loop, and an
  // absent value is passed over, so the canvas isn't emptied while a new depth or centre loads.
  if (value && value !== graph) setGraph(value)

  const relations = useRelationEditing(project, assets)
  // Only its id is kept: after a save the relation has new words.
  const edge = graph?.edges.find(({ id }) => id === edgeId)
  // An edge that was found proves that there is a graph, hence graph!. Grouping the same edges
  // puts each of them in a group, so a chosen edge has one. Once the edge is gone from the graph,
  // both are undefined and the bar disappears.
  const group = edge && groupEdges(graph!.edges, t).find(({ relationIds }) => relationIds.includes(edge.id))
  // Taken from the graph on screen, not from centerAssetId, so the title changes together with the
  // canvas and not while the next graph is still loading. Before the first graph the name from the
  // prop stands in.
  const center = graph?.nodes.find(({ isCenter }) => isCenter)
  // The new centre is chosen as well, so the panel describes it. The chosen relation is left
  // alone; it stays marked if the next graph still has it.
  const recenter = (assetId: string) => {
    setCenter(assetId)
    setNodeId(assetId)
  }

  // The grid takes --graph-rail-preview before --graph-rail. The handle's previews go to this
  // element under that name, while the state below changes only with onResize.
  const split = useRef<HTMLDivElement>(null)
  const [railWidth, setRailWidth] = useState(RAIL_PX)

  // Both ways of closing report the centre last asked for, even if its graph has not arrived yet.
  return (
    <Dialog
      isOpen
      purpose="info"
      onOpenChange={() => onClose(centerAssetId)}
      className="h-[calc(100dvh-32px)] w-[calc(100vw-32px)]"
    >
      <Layout
        header={
          <DialogHeader
            hasDivider
            title={
              <TextAroundName text={t('assets.graph.title')} lang={project?.language}>
                {center?.name ?? asset.name}
              </TextAroundName>
            }
            endContentEdgeCompensation="all"
            endContent={
              <>
                <span
                  aria-hidden="true"
                  className="text-(length:--text-supporting-size) text-(--color-text-secondary)"
                >
                  {t('assets.graph.depth')}
                </span>
                <SegmentedControl size="sm" label={t('assets.graph.depth')} value={depth} onChange={setDepth}>
                  {DEPTHS.map((steps) => (
                    <SegmentedControlItem key={steps} value={steps} label={steps} />
                  ))}
                </SegmentedControl>
                <Button
                  variant="ghost"
                  isIconOnly
                  icon="close"
                  label={t('common.close')}
                  onClick={() => onClose(centerAssetId)}
                />
              </>
            }
          />
        }
        content={
          <LayoutContent padding={0} isScrollable={false} className="min-h-0">
            <div
              ref={split}
              style={{ '--graph-rail': `${railWidth}px` } as CSSProperties}
              className="grid h-full grid-cols-[minmax(0,1fr)_min(var(--graph-rail-preview,var(--graph-rail)),50%)]"
            >
              <div className="flex min-h-0 min-w-0 flex-col">
                <div className="@container relative min-h-0 grow">
                  {graph && (
                    <RelationshipFlow
                      graph={graph}
                      language={project?.language}
                      selectedEdgeId={edgeId}
                      selectedNodeId={nodeId}
                      onNodeClick={setNodeId}
                      onNodeDoubleClick={recenter}
                      onEdgeClick={setEdgeId}
                    >
                      {graph.truncated && (
                        <p className="absolute start-3 top-3 z-5 rounded-(--radius-inner) bg-(--color-background-surface) px-2 py-1 text-(--color-text-secondary)">
                          {t('assets.graph.truncated', { count: graph.nodes.length })}
                        </p>
                      )}
                    </RelationshipFlow>
                  )}
                  {error !== undefined && (
                    <div className="absolute inset-x-4 top-4 z-5">
                      <ErrorState retry={refresh}>{t('assets.detail.relationsFailed')}</ErrorState>
                    </div>
                  )}
                </div>
                {relations.notice && (
                  <StatusMessage className="border-t border-(--color-border) px-6 py-2">
                    {relations.notice}
                  </StatusMessage>
                )}
                {edge && group && (
                  <SelectedRelation
                    relation={edge}
                    group={group}
                    onSelect={setEdgeId}
                    onEdit={project && relations.openRelationEdit}
                  />
                )}
              </div>
              <div className="relative min-h-0 border-s border-(--color-border)">
                <PaneResizeHandle
                  label={t('assets.graph.resizePanel')}
                  edge="start"
                  width={railWidth}
                  limits={RAIL_LIMITS}
                  onPreview={(width) => previewWidth(split.current, '--graph-rail-preview', width)}
                  onResize={setRailWidth}
                />
                <aside
                  aria-label={t('assets.graph.selected')}
                  className="flex h-full flex-col gap-5 overflow-y-auto py-5 ps-6 pe-3 [scrollbar-gutter:stable]"
                >
                  {graph && (
                    <AssetGraphDetailPanel
                      graph={graph}
                      projectId={projectId}
                      language={project?.language}
                      selectedNodeId={nodeId}
                      selectedEdgeId={edgeId}
                      onFollow={(assetId, { id }) => {
                        // Following a relation changes the description but not the centre, so the
                        // canvas stays as it is. The relation is chosen too: it touches the asset
                        // at either end, so it is marked in the new list, and pressing it there
                        // leads back.
                        setNodeId(assetId)
                        setEdgeId(id)
                      }}
                      onRecenter={recenter}
                    />
                  )}
                </aside>
              </div>
            </div>
          </LayoutContent>
        }
      />
      {relations.dialog}
    </Dialog>
  )
}
