/*
 * Checks how relations become lines and where assets and words are placed, with plain data and no
 * canvas. Positions are mostly tested by properties such as total size, order and distance, so the
 * spacing may change a little without breaking them. The rings are the exception: their radii and
 * angles are fixed.
 */
import { expect, test, vi } from 'vitest'
import type { RelationSummary } from '../../../../shared/story/index.ts'
import { translate } from '../../../shell/index.ts'
import { groupEdges, nextRelation } from './edge-groups.ts'
import {
  foldLayers,
  layoutRelationshipGraph,
  lineBetween,
  NODE_HEIGHT,
  NODE_WIDTH,
  placeWords,
} from './graph-layout.ts'

const relation = (id: string, sourceAssetId: string, targetAssetId: string, relationType: string) =>
  ({ id, sourceAssetId, targetAssetId, relationType, label: relationType }) as RelationSummary

test('relations of two assets share a line, whose presses go round them', () => {
  const t = (key: Parameters<typeof translate>[0]) => translate(key)
  // Relation 3 runs the other way and still joins the line of 1 and 4, as the pair is sorted
  // before it serves as a key. Relation 4 adds its id but no second "knows".
  const [pair, other] = groupEdges(
    [
      relation('1', 'a', 'b', 'knows'),
      relation('2', 'a', 'c', 'owes money'),
      relation('3', 'b', 'a', 'enemy_of'),
      relation('4', 'a', 'b', 'knows'),
    ],
    t,
  )
  // No subject is expected because the relations speak of different assets; toEqual treats an
  // undefined property like an absent one.
  expect(pair).toEqual({
    id: '1',
    source: 'a',
    target: 'b',
    relationIds: ['1', '3', '4'],
    labels: [t('assets.relations.knows'), t('assets.relations.enemy_of')],
  })
  expect(other).toMatchObject({ labels: ['owes money'], subject: 'a' })
  // Nothing chosen, or a relation of another line such as 2, is not found and gives index -1, so
  // the press takes the first. After 4, the last of three, 3 % 3 leads back to the first.
  const presses = [undefined, '2', '1', '3', '4'].map((selected) => nextRelation(pair!, selected))
  expect(presses).toEqual(['1', '1', '3', '4', '1'])
})

test('without its worker a graph stands in rings', async () => {
  const said = vi.spyOn(console, 'error').mockReturnValue()
  // The engine can't start without this constructor, so the layout throws and the rings are used.
  vi.stubGlobal('Worker', undefined)
  const node = (id: string, depth: number) => ({
    id,
    depth,
    isCenter: depth === 0,
    projectId: '',
    type: 'character' as const,
    name: id,
  })
  // "far" stands between assets of the first ring to show that places are counted for each ring by
  // itself.
  const { places } = await layoutRelationshipGraph(
    [node('centre', 0), node('a', 1), node('far', 2), node('b', 1), node('c', 1)],
    [],
  )
  const seen = [...places].map(([id, { x, y }]) => {
    const angle = Math.round((Math.atan2(y, x) * 180) / Math.PI)
    return `${id}: ${Math.round(Math.hypot(x, y))} px at ${angle}°`
  })
  // Three on the first ring are 120° apart, beginning at -90°, which is straight up because y
  // grows downwards. The second ring is 2 × 240 px out.
  expect(seen).toEqual([
    'centre: 0 px at 0°',
    'a: 240 px at -90°',
    'far: 480 px at -90°',
    'b: 240 px at 30°',
    'c: 240 px at 150°',
  ])
  expect(said).toHaveBeenCalledOnce()
})

test('a long row becomes a block that fits the canvas, in the same order', () => {
  // In one row the 69 would be 14036 px wide. Eight columns are the first that are wide enough for
  // their height, so nine rows result: a block 1592 px wide and, with the centre above it, 992 px
  // high.
  const star = [
    { id: 'centre', x: 5000, y: 0 },
    ...Array.from({ length: 69 }, (_, index) => ({ id: `${index}`, x: index * 204, y: 168 })),
  ]
  const places = [...foldLayers(star).values()]
  const span = (values: number[]) => Math.max(...values) - Math.min(...values)
  expect(span(places.map(({ x }) => x)) + NODE_WIDTH).toBeLessThan(2500)
  expect(span(places.map(({ y }) => y)) + NODE_HEIGHT).toBeLessThan(1500)
  expect(new Set(places.map(({ x, y }) => `${x} ${y}`)).size).toBe(70)
  // The block is filled column by column, so x may repeat but never falls back. The centre comes
  // first, having the smallest y, and is left out.
  const columns = places.slice(1).map(({ x }) => x)
  expect(columns).toEqual(columns.toSorted((one, other) => one - other))

  // Four in a row fit the least number of columns, six, so all places are returned unchanged.
  const small = star.slice(0, 5)
  expect([...foldLayers(small)]).toEqual(small.map(({ id, x, y }) => [id, { x, y }]))
})

test('words on lines from one asset neither cover each other nor lie under another asset', () => {
  const centre = { x: 300, y: 0 }
  const others = [0, 200, 400, 600].map((x) => ({ x, y: 168 }))
  // Its line to the centre passes between the second and third of the row, with too little room
  // there for words. Three stands hit these assets and a fourth hits words already placed, so the
  // last one, 0.26, is taken.
  const far = { x: 300, y: 336 }
  const lines = [...others, far].map((other, index) => ({
    id: `${index}`,
    line: lineBetween(other, centre),
    words: 'apprentice of',
  }))
  const words = [...placeWords(lines, [centre, ...others, far]).values()]
  // Compares middles, which is what placeWords returns: boxes are apart once their middles differ
  // by the width or by the height.
  const isApart = (
    one: { x: number; y: number },
    other: { x: number; y: number },
    width: number,
    height: number,
  ) => Math.abs(one.x - other.x) >= width || Math.abs(one.y - other.y) >= height
  for (const [index, place] of words.entries()) {
    for (const other of words.slice(index + 1)) expect(isApart(place, other, 90, 20)).toBe(true)
    for (const { x, y } of others) {
      const middle = { x: x + NODE_WIDTH / 2, y: y + NODE_HEIGHT / 2 }
      // Boxes of two sizes are apart at half the sum of their sizes: here 127 px across or 38 px
      // down.
      expect(isApart(place, middle, (NODE_WIDTH + 90) / 2, (NODE_HEIGHT + 20) / 2)).toBe(true)
    }
  }
})
