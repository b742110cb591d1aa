import ELK, { type ElkNode } from 'elkjs/lib/elk-api.js'
import elkWorkerUrl from 'elkjs/lib/elk-worker.min.js?url'
import type { AssetGraphNode } from '../../../../shared/story/index.ts'
import type { EdgeGroup } from './edge-groups.ts'

export interface Place {
  x: number
  y: number
}

export const NODE_WIDTH = 164
export const NODE_HEIGHT = 56
const RING_PX = 240

const GAP_PX = 40
const LAYER_GAP_PX = 112
/** Width to height of the canvas. */
const CANVAS_SHAPE = 1.4

/** Where each asset stands. A layout that fails is not the author's matter: rings take its place. */
export async function layoutRelationshipGraph(
  nodes: readonly AssetGraphNode[],
  groups: readonly EdgeGroup[],
): Promise<ReadonlyMap<string, Place>> {
  try {
    const { children = [] } = await layoutInWorker({
      id: 'root',
      layoutOptions: {
        'elk.algorithm': 'layered',
        'elk.direction': 'DOWN',
        'elk.spacing.nodeNode': String(GAP_PX),
        'elk.layered.spacing.nodeNodeBetweenLayers': String(LAYER_GAP_PX),
      },
      children: nodes.map(({ id }) => ({ id, width: NODE_WIDTH, height: NODE_HEIGHT })),
      edges: groups.map(({ id, source, target }) => ({ id, sources: [source], targets: [target] })),
    })
    return foldLayers(children.map(({ id, x = 0, y = 0 }) => ({ id, x, y })))
  } catch (error) {
    console.error('The relationship graph could not be laid out:', error)
    return radialFallback(nodes)
  }
}

/**
 * A place with seventy people in it would have them all in one row, too long to be seen at once. Layers longer than
 * the canvas is wide become blocks, whose columns keep the order in which the engine has put them.
 */
export function foldLayers(placed: readonly (Place & { id: string })[]): Map<string, Place> {
  const layers = new Map<number, (Place & { id: string })[]>()
  for (const node of placed.toSorted((one, other) => one.y - other.y || one.x - other.x)) {
    layers.set(node.y, [...(layers.get(node.y) ?? []), node])
  }
  const columnWidth = NODE_WIDTH + GAP_PX
  const rowHeight = NODE_HEIGHT + GAP_PX
  const sizes = [...layers.values()].map(({ length }) => length)
  const heightAt = (columns: number) =>
    sizes.reduce((sum, size) => sum + Math.ceil(size / columns) * rowHeight + LAYER_GAP_PX - GAP_PX, 0)
  let columns = 6
  while (columns * columnWidth < heightAt(columns) * CANVAS_SHAPE) columns++
  if (Math.max(...sizes) <= columns) return new Map(placed.map(({ id, x, y }) => [id, { x, y }]))

  const places = new Map<string, Place>()
  let top = 0
  for (const layer of layers.values()) {
    const rows = Math.ceil(layer.length / columns)
    const left = -(Math.ceil(layer.length / rows) * columnWidth) / 2
    for (const [index, { id }] of layer.entries()) {
      places.set(id, {
        x: left + Math.floor(index / rows) * columnWidth,
        y: top + (index % rows) * rowHeight,
      })
    }
    top += rows * rowHeight + LAYER_GAP_PX - GAP_PX
  }
  return places
}

/** Rings around the centre, one for each step, every ring beginning straight above it. */
export function radialFallback(
  nodes: readonly Pick<AssetGraphNode, 'id' | 'isCenter' | 'depth'>[],
): Map<string, Place> {
  const stepsTo = (node: (typeof nodes)[number]) => (node.isCenter ? 0 : node.depth)
  const ringSizes = new Map<number, number>()
  const indexes = nodes.map((node) => {
    const index = ringSizes.get(stepsTo(node)) ?? 0
    ringSizes.set(stepsTo(node), index + 1)
    return index
  })
  return new Map(
    nodes.map((node, position) => {
      const radius = RING_PX * stepsTo(node)
      const angle = (2 * Math.PI * indexes[position]!) / ringSizes.get(stepsTo(node))! - Math.PI / 2
      return [node.id, { x: Math.cos(angle) * radius, y: Math.sin(angle) * radius }]
    }),
  )
}

let engine: { elk: InstanceType<typeof ELK>; failure: Promise<never> } | undefined

/** One worker serves all graphs of the page: it loads a megabyte of code. */
function layoutInWorker(graph: ElkNode): Promise<ElkNode> {
  engine ??= startEngine()
  return Promise.race([engine.elk.layout(graph), engine.failure])
}

function startEngine(): NonNullable<typeof engine> {
  let elk!: InstanceType<typeof ELK>
  // Whoever waits for a worker that did not start would otherwise wait for ever.
  const failure = new Promise<never>((_resolve, reject) => {
    const workerFactory = () => {
      const worker = new Worker(elkWorkerUrl)
      worker.addEventListener('error', ({ message }) => reject(new Error(message || 'The worker has failed')))
      return worker
    }
    elk = new ELK({ workerFactory })
  })
  failure.catch(() => (engine = undefined))
  return { elk, failure }
}
