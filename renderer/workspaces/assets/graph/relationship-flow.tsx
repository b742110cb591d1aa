/*
 * Draws assets and their relations as boxes and lines on a canvas the author can pan and zoom.
 * Relations are gathered into groups first; an asynchronous layout then gives nodes their places
 * and groups their bends, and the React Flow nodes and edges are built from both. No box or line
 * appears before the first layout has come. The selection is not kept here: ids come in as props
 * and clicks go out through callbacks, so the owner has to pass the new id back before a highlight
 * shows.
 */
import {
  Background,
  BaseEdge,
  type Edge,
  EdgeLabelRenderer,
  type EdgeProps,
  type FitViewOptions,
  Handle,
  MiniMap,
  type Node,
  type NodeProps,
  Position,
  ReactFlow,
  ReactFlowProvider,
  useNodesInitialized,
  useReactFlow,
} from '@xyflow/react'
import { Maximize, Minus, Plus } from 'lucide-react'
import { type ReactNode, useEffect, useMemo, useState } from 'react'
import type { AssetGraphNode, AssetRelationshipGraph, AssetType } from '../../../../shared/story/index.ts'
import { Button, Icon } from '../../../kit/index.ts'
import { cn, useTranslation } from '../../../shell/index.ts'
import { assetTypeIcons, assetTypeLabelKeys, assetTypeTint } from '../../../story/index.ts'
import { type EdgeGroup, groupEdges, nextRelation } from './edge-groups.ts'
import {
  type GraphLayout,
  layoutRelationshipGraph,
  lineBetween,
  NODE_HEIGHT,
  NODE_WIDTH,
  type Place,
  placeWords,
} from './graph-layout.ts'
import './graph.css'

/**
 * What a box needs to draw itself. The type's label is translated before it gets here, so a change
 * of language reaches the box as new data.
 */
type FlowNode = Node<
  { name: string; language: string | undefined; type: AssetType; typeLabel: string; isCenter: boolean },
  'assetNode'
>
/**
 * One drawn line stands for a whole group of relations. The points of the line and the place of
 * its words are worked out beforehand and travel in the data, on the same coordinates as the
 * nodes.
 */
type FlowEdge = Edge<
  { group: EdgeGroup; label: string; line: readonly Place[]; labelPlace: Place },
  'relationEdge'
>

interface RelationshipFlowProps {
  graph: AssetRelationshipGraph
  /** Of the novel, for the names. */
  language: string | undefined
  /**
   * The id of a relation, not of a drawn line: the line whose group holds this relation is the one
   * shown as selected.
   */
  selectedEdgeId: string | undefined
  selectedNodeId: string | undefined
  /**
   * Gets undefined when the empty canvas is pressed, which lets the owner clear the choice.
   */
  onNodeClick: (assetId: string | undefined) => void
  onNodeDoubleClick: (assetId: string) => void
  onEdgeClick: (relationId: string) => void
  /** Stands over the canvas. */
  children?: ReactNode
}

/**
 * Both maps stand outside the component so that they stay the same objects from render to render;
 * React Flow takes a new map for new node types and would mount every box again.
 */
const nodeTypes = { assetNode: AssetNode }
const edgeTypes = { relationEdge: RelationEdge }
/**
 * Shared by the automatic fit and the fit button. With a largest zoom of 1, a graph of two or
 * three nodes is not blown up beyond its natural size, though the author can still zoom further by
 * hand.
 */
const FIT: FitViewOptions = { padding: '8%', maxZoom: 1, duration: 220 }

/**
 * The provider has to stand above the inner component, because that one calls useReactFlow and
 * useNodesInitialized, which read the provider's store.
 */
export const RelationshipFlow = (props: RelationshipFlowProps) => (
  <ReactFlowProvider>
    <RelationshipFlowInner {...props} />
  </ReactFlowProvider>
)

/** The graph on a canvas that can be moved and zoomed. */
function RelationshipFlowInner({
  graph,
  language,
  selectedEdgeId,
  selectedNodeId,
  onNodeClick,
  onNodeDoubleClick,
  onEdgeClick,
  children,
}: RelationshipFlowProps) {
  const { t } = useTranslation()
  const { fitView, zoomIn, zoomOut } = useReactFlow()
  // The translation function is a dependency since the groups carry their labels as finished
  // words.
  const groups = useMemo(() => groupEdges(graph.edges, t), [graph.edges, t])
  const layout = useLayout(graph, groups)

  const nodes = useMemo(
    () =>
      graph.nodes.flatMap((node) => {
        // The layout can lag behind the graph. A node that was just added has no place yet and is
        // left out until the next layout, while a removed one goes at once, because the walk is
        // over the graph's nodes and not over the places.
        const place = layout?.places.get(node.id)
        return place ? [toFlowNode(node, place, t(assetTypeLabelKeys[node.type]), language)] : []
      }),
    [graph.nodes, layout, t, language],
  )
  const edges = useMemo(() => (layout ? toFlowEdges(groups, layout) : []), [groups, layout])

  const isMeasured = useNodesInitialized()
  // Fits the view once the nodes have sizes and again for each new layout. A new selection or a
  // changed label leaves the layout object as it is, so the author's own pan and zoom survive
  // them.
  useEffect(() => {
    if (isMeasured && layout) void fitView(FIT)
  }, [isMeasured, layout, fitView])

  // Selection is put on copies during render, so the memoized nodes and edges need not be rebuilt
  // when the choice moves. A press on a line passes its group and the present choice to
  // nextRelation, whose answer is what the owner hears of.
  return (
    <ReactFlow
      aria-label={t('assets.graph.canvas')}
      nodes={nodes.map((node) => (node.id === selectedNodeId ? { ...node, selected: true } : node))}
      edges={edges.map((edge) =>
        edge.data!.group.relationIds.includes(selectedEdgeId ?? '') ? { ...edge, selected: true } : edge,
      )}
      nodeTypes={nodeTypes}
      edgeTypes={edgeTypes}
      nodesDraggable={false}
      nodesConnectable={false}
      // The buttons in them take the focus.
      nodesFocusable={false}
      edgesFocusable={false}
      deleteKeyCode={null}
      selectionKeyCode={null}
      multiSelectionKeyCode={null}
      minZoom={0.2}
      maxZoom={2.5}
      zoomOnDoubleClick={false}
      // A line that came forward with a chosen asset would cross out the words on it.
      zIndexMode="manual"
      proOptions={{ hideAttribution: true }}
      onNodeClick={(_event, { id }) => onNodeClick(id)}
      onNodeDoubleClick={(_event, { id }) => onNodeDoubleClick(id)}
      onEdgeClick={(_event, { data }) => onEdgeClick(nextRelation(data!.group, selectedEdgeId))}
      onPaneClick={() => onNodeClick(undefined)}
    >
      <Background gap={18} size={1} />
      <div className="absolute end-3 bottom-3 z-5 flex items-end gap-2">
        <div className="grid rounded-(--radius-container) bg-(--color-background-popover) shadow-(--shadow-med)">
          {(
            [
              [Plus, 'assets.graph.zoomIn', () => zoomIn()],
              [Minus, 'assets.graph.zoomOut', () => zoomOut()],
              [Maximize, 'assets.graph.fit', () => fitView(FIT)],
            ] as const
          ).map(([icon, labelKey, zoom]) => (
            <Button
              key={labelKey}
              variant="ghost"
              size="sm"
              isIconOnly
              icon={icon}
              label={t(labelKey)}
              onClick={() => void zoom()}
            />
          ))}
        </div>
        <MiniMap<FlowNode>
          pannable
          zoomable
          ariaLabel={null}
          nodeBorderRadius={10}
          nodeColor={({ data }) => (data.isCenter ? 'var(--color-accent)' : 'var(--color-track)')}
          style={{ width: 140, height: 100 }}
          className="static! m-0! overflow-hidden rounded-(--radius-container) shadow-(--shadow-med) @max-[900px]:hidden"
        />
      </div>
      {children}
    </ReactFlow>
  )
}

/** Undefined until the first layout is there; then the last one, until the next has come. */
function useLayout({ nodes }: AssetRelationshipGraph, groups: readonly EdgeGroup[]) {
  const [layout, setLayout] = useState<GraphLayout>()
  // A relation with new words leaves everything in its place.
  const structure = [...nodes.map(({ id }) => id), ...groups.map(({ id }) => id)].join()
  useEffect(() => {
    // Each run has its own flag, which the cleanup lowers when the structure changes or the
    // component goes. A slow answer to an older structure therefore can't overwrite the newer one.
    let isLatest = true
    void layoutRelationshipGraph(nodes, groups).then((made) => {
      if (isLatest) setLayout(made)
    })
    return () => {
      isLatest = false
    }
    // oxlint-disable-next-line react-hooks/exhaustive-deps
  }, [structure])
  return layout
}

/**
 * The place becomes the node's position, which React Flow reads as the top left corner of the box.
 */
const toFlowNode = (
  { id, name, type, isCenter }: AssetGraphNode,
  position: Place,
  typeLabel: string,
  language: string | undefined,
): FlowNode => ({
  id,
  type: 'assetNode',
  position,
  // Known beforehand, so that the first view holds all of it.
  measured: { width: NODE_WIDTH, height: NODE_HEIGHT },
  data: { name, language, type, typeLabel, isCenter },
})

/**
 * Works in two passes: every line has to be known before placeWords can run, as it takes all lines
 * and all node places together.
 */
function toFlowEdges(groups: readonly EdgeGroup[], { places, bends }: GraphLayout): FlowEdge[] {
  const lines = groups.flatMap((group) => {
    const [source, target] = [places.get(group.source), places.get(group.target)]
    // A group with an end that has no place yet is skipped, as happens while the layout is older
    // than the graph.
    if (!source || !target) return []
    const line = lineBetween(source, target, bends.get(group.id))
    // Labels "ally" and "rival" become "ally · rival". A group without labels gets an empty
    // string, for which RelationEdge draws no button.
    return [{ id: group.id, group, line, words: group.labels.join(' · ') }]
  })
  const wordPlaces = placeWords(lines, places.values())
  return lines.map(({ id, group, line, words }) => ({
    id,
    type: 'relationEdge',
    source: group.source,
    target: group.target,
    // The button on the line says it.
    domAttributes: { 'aria-hidden': true },
    data: { group, label: words, line, labelPlace: wordPlaces.get(id)! },
  }))
}

/**
 * The button has no click handler of its own: its click, by mouse or key, bubbles to the node
 * around it and so reaches onNodeClick. The hidden handles must stay, since React Flow does not
 * draw an edge whose ends have no handle.
 */
function AssetNode({ data: { name, language, type, typeLabel, isCenter }, selected }: NodeProps<FlowNode>) {
  const tint = assetTypeTint[type]
  return (
    <>
      <Handle type="target" position={Position.Top} isConnectable={false} className="invisible" />
      <button
        type="button"
        aria-pressed={selected}
        style={{ width: NODE_WIDTH, height: NODE_HEIGHT }}
        className={cn(
          'flex items-center gap-2.5 rounded-(--radius-container) bg-(--color-background-popover) ps-2.5 pe-3 text-start ring-1 ring-(--color-border-emphasized)',
          selected && 'ring-2 ring-(--color-accent)',
          isCenter && 'bg-(--color-accent) text-(--color-on-accent)',
          isCenter && selected && 'ring-offset-2 ring-offset-(--color-background-surface)',
        )}
      >
        <span
          className="grid size-8 shrink-0 place-items-center rounded-(--radius-inner)"
          style={
            isCenter
              ? { backgroundColor: 'rgb(from var(--color-on-accent) r g b / .14)' }
              : { backgroundColor: `var(--color-background-${tint})`, color: `var(--color-text-${tint})` }
          }
        >
          <Icon icon={assetTypeIcons[type]} color="inherit" />
        </span>
        <span className="min-w-0 leading-5">
          <span lang={language} className="manuscript block truncate font-semibold">
            {name}
          </span>
          <span
            className={cn(
              'block truncate text-(length:--text-supporting-size)',
              !isCenter && 'text-(--color-text-secondary)',
            )}
          >
            {typeLabel}
          </span>
        </span>
      </button>
      <Handle type="source" position={Position.Bottom} isConnectable={false} className="invisible" />
    </>
  )
}

/**
 * Ignores the end points React Flow offers and draws the line from its data. Points (0,0) and
 * (50,40) give the path "M0,0L50,40". The wider interaction width makes the thin line easier to
 * hit.
 */
function RelationEdge({ selected = false, data }: EdgeProps<FlowEdge>) {
  // The data is optional in React Flow's type, but toFlowEdges sets it on each edge. The label's
  // transform first pulls it back by half its own size, so that its centre, not its corner, lands
  // on labelPlace. Its button is rendered through a portal, yet a key press on it still bubbles
  // through the React tree to the edge's click handler.
  const { label, line, labelPlace } = data!
  return (
    <>
      <BaseEdge path={`M${line.map(({ x, y }) => `${x},${y}`).join('L')}`} interactionWidth={20} />
      {label && (
        <EdgeLabelRenderer>
          {/* A press goes through to the line; the keys find the button. */}
          <button
            type="button"
            aria-pressed={selected}
            className={cn(
              'pointer-events-none absolute max-w-40 truncate rounded-(--radius-inner) bg-(--color-background-surface) px-1.5 text-(length:--text-supporting-size)/5 text-(--color-text-secondary)',
              selected &&
                'z-1 bg-(--color-background-popover) font-medium text-(--color-text-accent) ring-1 ring-(--color-accent)',
            )}
            style={{
              transform: `translate(-50%, -50%) translate(${labelPlace.x}px, ${labelPlace.y}px)`,
            }}
          >
            {label}
          </button>
        </EdgeLabelRenderer>
      )}
    </>
  )
}
