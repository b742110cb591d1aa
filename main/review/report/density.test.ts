/*
 * Pins down how paragraphs are gathered into stretches, how speech and sentences are measured
 * within one, and what the pair measure gives for tiny strings.
 */
import { expect, test } from 'vitest'
import { charBigramMattr, computeNarrativeDensityCurve } from './density.ts'

const lines = (length: number, count: number) =>
  Array.from({ length: count }, () => '潮'.repeat(length)).join('\n')

// With a window of 100, four paragraphs of 30 close a group at 120, and the fifth, too short for
// its own, joins it: one point of 150. A window of 100.7 is rounded down to 100, and one of 5 is
// raised to 20.
test.each([
  ['five paragraphs of 30', lines(30, 5), 100, [150]],
  ['one of many windows', lines(900, 1), 100, [900]],
  ['less than a window', lines(30, 3), 100, []],
  ['two windows', lines(50, 4), 100.7, [100, 100]],
  ['the least window', lines(10, 4), 5, [20, 20]],
])('a curve over %s', (_what, text, window, points) => {
  const curve = computeNarrativeDensityCurve(text, window)
  expect(curve.points.map(({ charCount }) => charCount)).toEqual(points)
  expect(curve.bands === null).toBe(points.length < 2)
})

test('speech counts once, and "Mr." ends no sentence', () => {
  // The outer speech takes 26 of the 36 characters, and ‘No’ inside it must not be added again.
  // The sentences are 26 and 9 long, which makes 17.5 on average.
  const speech = `“He said ‘No’ to Mr. Lee.” She left.\n${'x'.repeat(35)}`
  const [spoken, silent] = computeNarrativeDensityCurve(speech, 20).points
  expect(spoken!.dialogueRatio).toBeCloseTo(26 / 36)
  expect(spoken!.sentenceLengthMean).toBe(17.5)
  expect(silent).toMatchObject({ dialogueRatio: 0, sentenceLengthMean: 35 })
})

test('a chapter in which people talk for as long as a book holds the program up no longer than another one', () => {
  const talk = '“Are you back?” asked Wren.\nThe tide had gone out, and nobody was on the pier.\n'.repeat(
    10_000,
  )
  const { points } = computeNarrativeDensityCurve(talk)
  expect(points.length).toBeGreaterThan(1000)
  expect(points.every(({ dialogueRatio }) => dialogueRatio > 0.1 && dialogueRatio < 0.3)).toBe(true)
})

test('a text is rich when its pairs of letters differ', () => {
  const values = ['a', 'ab', 'abab', 'abcd', 'aaaa'].map((text) => charBigramMattr(text, 2))
  expect(values).toEqual([0, 1, 1, 1, 0.5])
})
