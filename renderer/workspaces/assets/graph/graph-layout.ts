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

export interface GraphLayout {
  places: ReadonlyMap<string, Place>
  /** Where a line turns, so that it and its words pass beside the assets between its two. */
  bends: ReadonlyMap<string, readonly Place[]>
}

/** Where each asset stands. A layout that fails is not the author's matter: rings take its place. */
export async function layoutRelationshipGraph(
  nodes: readonly AssetGraphNode[],
  groups: readonly EdgeGroup[],
): Promise<GraphLayout> {
  try {
    const { children = [], edges = [] } = await layoutInWorker({
      id: 'root',
      layoutOptions: {
        'elk.algorithm': 'layered',
        'elk.direction': 'DOWN',
        'elk.edgeRouting': 'POLYLINE',
        'elk.spacing.edgeNode': String(GAP_PX / 2),
        'elk.spacing.nodeNode': String(GAP_PX),
        'elk.layered.spacing.nodeNodeBetweenLayers': String(LAYER_GAP_PX),
      },
      children: nodes.map(({ id }) => ({ id, width: NODE_WIDTH, height: NODE_HEIGHT })),
      edges: groups.map(({ id, source, target }) => ({ id, sources: [source], targets: [target] })),
    })
    const placed = children.map(({ id, x = 0, y = 0 }) => ({ id, x, y }))
    const places = foldLayers(placed)
    const isAsPlaced = placed.every(({ id, x, y }) => places.get(id)!.x === x && places.get(id)!.y === y)
    const bends = edges.map(({ id, sections }) => [id, sections?.[0]?.bendPoints ?? []] as const)
    return { places, bends: new Map(isAsPlaced ? bends : []) }
  } catch (error) {
    console.error('The relationship graph could not be laid out:', error)
    return { places: radialFallback(nodes), bends: new Map() }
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

/** From one asset to the other, whichever of them stands higher, and straight unless something is in the way. */
export function lineBetween(source: Place, target: Place, bends: readonly Place[] = []): Place[] {
  const isUpward = source.y > target.y
  const end = ({ x, y }: Place, isBelow: boolean) => ({
    x: x + NODE_WIDTH / 2,
    y: isBelow ? y + NODE_HEIGHT : y,
  })
  return [end(source, !isUpward), ...bends, end(target, isUpward)]
}

interface Box extends Place {
  width: number
  height: number
}

const WORDS_HEIGHT = 20
/** Longer ones are cut off. */
const MAX_WORDS_WIDTH = 160
/** How far along their line words may stand, the best first. */
const STANDS = [0.5, 0.62, 0.38, 0.74, 0.26]

/** Where the words of each line stand on it: as near to its middle as other words and the assets leave them room. */
export function placeWords(
  lines: readonly { id: string; line: readonly Place[]; words: string }[],
  places: Iterable<Place>,
): Map<string, Place> {
  const taken: Box[] = Array.from(places, ({ x, y }) => ({ x, y, width: NODE_WIDTH, height: NODE_HEIGHT }))
  return new Map(
    lines.map(({ id, line, words }) => {
      const width = Math.min(widthOf(words), MAX_WORDS_WIDTH)
      const boxes = STANDS.map((share) => {
        const { x, y } = pointAlong(line, share)
        return { x: x - width / 2, y: y - WORDS_HEIGHT / 2, width, height: WORDS_HEIGHT }
      })
      const box = boxes.find((free) => !taken.some((other) => overlap(free, other))) ?? boxes[0]!
      taken.push(box)
      return [id, { x: box.x + width / 2, y: box.y + WORDS_HEIGHT / 2 }]
    }),
  )
}

/** Roughly, in pixels: it is only to keep words apart. */
const widthOf = (words: string) =>
  Array.from(words, (letter) => (letter > '\u2e7f' ? 12 : 6.5)).reduce<number>(
    (sum, width) => sum + width,
    12,
  )

const overlap = (one: Box, other: Box) =>
  one.x < other.x + other.width &&
  other.x < one.x + one.width &&
  one.y < other.y + other.height &&
  other.y < one.y + one.height

function pointAlong(line: readonly Place[], share: number): Place {
  const lengths = line
    .slice(1)
    .map((end, index) => Math.hypot(end.x - line[index]!.x, end.y - line[index]!.y))
  let left = share * lengths.reduce((sum, length) => sum + length, 0)
  const index = lengths.findIndex((length) => {
    if (left <= length) return true
    left -= length
    return false
  })
  const [start, end] = [line[index]!, line[index + 1]!]
  const part = left / (lengths[index]! || 1)
  return { x: start.x + (end.x - start.x) * part, y: start.y + (end.y - start.y) * part }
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
