/*
 * Checks the geometry behind the figures and the word cloud with plain numbers, without rendering
 * anything. The chapter lists are bare ordinals from 0, so a chapter's number is its ordinal plus
 * one.
 */
import { expect, test } from 'vitest'
import { facing, placeWords, spherePoint, turned, wordSizes } from '../cloud/sphere.ts'
import { chapterAt, chapterTicks, columnOf, lanes } from './chapter-axis.ts'
import { heatPaths } from './shapes.ts'

const chapters = (count: number) => Array.from({ length: count }, (_, ordinal) => ({ ordinal }))

// In the first case a chapter is 2 px wide: 10 chapters give 20 px, too few for a label, and 20
// give 40. Chapter 1 is added in front because 38 px lie between it and chapter 20.
test.each([
  [300, 600, ['1', '20', '40']],
  [24, 516, ['1', '5', '10']],
  [3, 600, ['1', '2', '3']],
  [2000, 500, ['1', '200', '400']],
])('of %i chapters on %i px those are numbered that have room', (count, width, first) => {
  const ticks = chapterTicks(
    chapters(count).map(({ ordinal }) => ordinal + 1),
    width,
  )
  expect(ticks.slice(0, 3).map(({ label }) => label)).toEqual(first)
})

test('the pointer means the right chapter, also where several share a pixel', () => {
  expect(chapterAt(499.9, 500, 1000)).toBe(999)
  expect(chapterAt(250, 500, 1000)).toBe(500)
  expect(chapterAt(-3, 500, 1000)).toBe(0)
})

test('a promise made before the part that was read begins at its edge, and one kept later ends there', () => {
  // Leaves ordinals 40 to 59, the chapters 41 to 60. Chapter 50 is therefore column 9, and 99
  // falls back to the last column, 19.
  const read = chapters(60).slice(40)
  expect([3, 41, 50, 99].map((number) => columnOf(read, number))).toEqual([0, 0, 9, 19])
})

test('labels that begin close together stand above each other, also at the end of the line', () => {
  // Each label takes 47.5 px. The last two pins, at 588 and 594 px, have no room behind them, so
  // their labels extend to the left and overlap there.
  const pins = [0, 0.001, 0.002, 0.003, 0.004, 0.5, 0.98, 0.99].map((at) => {
    return { label: 'Odile', at, kind: 'cast' as const }
  })
  expect(lanes(pins, 600).map(({ lane }) => lane)).toEqual([0, 1, 2, 3, 4, 0, 0, 1])
})

test('where chapters share a pixel, the strongest is seen', () => {
  const values = Array.from({ length: 1000 }, (_, at) => (at === 501 ? 8 : 1))
  const [faint, , , , strong] = heatPaths(values, 100, 12)
  // Splitting at 99 move commands gives 100 pieces: one column for each pixel but the strong one.
  expect(faint!.split('M')).toHaveLength(100)
  expect(strong).toMatch(/^M50 0/)
})

test('the chosen word of the cloud faces the reader, and is seen whatever it covers', () => {
  const count = 48
  const points = Array.from({ length: count }, (_, index) => spherePoint(index, count))
  expect(new Set(points.map(({ y }) => y.toFixed(6))).size).toBe(count)
  const { yaw, pitch } = facing(points[30]!)
  const { x, y, z } = turned(points[30]!, yaw, pitch)
  // Adding 0 turns a rounded -0 into 0, which toEqual tells apart.
  expect([x, y, z].map((value) => Math.round(value * 1000) + 0)).toEqual([0, 0, 1000])

  const words = points.map((point, at) => ({ point, width: 90, height: 20, isImportant: at === 5 }))
  const placed = placeWords(words, { yaw, pitch }, { width: 480, height: 268 })
  expect(placed[5]!.isVisible && placed[30]!.isVisible).toBe(true)
  expect(placed.filter(({ isVisible }) => !isVisible).length).toBeGreaterThan(10)
  expect(Math.min(...placed.map(({ opacity }) => opacity))).toBeGreaterThan(0.75)
  expect(wordSizes([4, 4], 480)).toEqual([34, 34])
})
