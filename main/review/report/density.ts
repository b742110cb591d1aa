/*
 * Measures how the texture of a chapter changes along its length. Whole paragraphs are gathered
 * until they fill a window, each such group becomes one point with its measures, and bands over
 * all points show what is usual for this chapter. Paragraphs and speeches both carry offsets into
 * the full text, which is what allows one to be set against the other.
 */
import { findSpeech, type QuoteSpan } from '../../../shared/lint/engine/index.ts'
import { splitParagraphs } from '../../../shared/lint/index.ts'
import {
  DENSITY_MEASURES,
  type DensityBand,
  type DensityPoint,
  type NarrativeDensityCurve,
} from '../../../shared/review/index.ts'
import { comparableText, splitSentences, type TextSpan } from '../../../shared/text/index.ts'

const DEFAULT_DENSITY_WINDOW_CHARS = 500
const MIN_WINDOW_CHARS = 20

/** How the texture of a chapter changes from its beginning to its end: paragraphs are taken together, never cut. */
export function computeNarrativeDensityCurve(
  fullText: string,
  givenWindow = DEFAULT_DENSITY_WINDOW_CHARS,
): NarrativeDensityCurve {
  const windowChars = Math.max(MIN_WINDOW_CHARS, Math.floor(givenWindow))
  const paragraphs = splitParagraphs(fullText)
  const totalChars = lengthOf(paragraphs)
  // Past this line there is at least one group, since the paragraphs together reach the window.
  // The access to the last group below relies on that, and so does the division by charCount,
  // which is at least 20.
  if (totalChars < windowChars) return { windowChars, totalChars, points: [], bands: null }

  const groups: TextSpan[][] = []
  let group: TextSpan[] = []
  for (const paragraph of paragraphs) {
    group.push(paragraph)
    if (lengthOf(group) < windowChars) continue
    groups.push(group)
    group = []
  }
  // What is left over is shorter than a window and goes to the last group instead of making a
  // point of its own.
  groups.at(-1)!.push(...group)
  const speech = findSpeech(fullText)
  // The last group may be longer; measured over the same stretch, it is not judged by that.
  const mattrWindow = Math.max(2, Math.round(windowChars * 0.4))
  const points = groups.map((some, index) => buildPoint(index, some, speech, mattrWindow))
  return { windowChars, totalChars, points, bands: buildBands(points) }
}

const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0)
/**
 * An empty list gives 0 and not NaN.
 */
const mean = (values: readonly number[]): number => (values.length ? sum(values) / values.length : 0)
/**
 * Line breaks between paragraphs are not counted, so a charCount can be less than the distance
 * from start to end.
 */
const lengthOf = (spans: readonly TextSpan[]): number => sum(spans.map(({ text }) => text.length))

function buildPoint(
  index: number,
  paragraphs: readonly TextSpan[],
  speech: readonly QuoteSpan[],
  mattrWindow: number,
): DensityPoint {
  const charCount = lengthOf(paragraphs)
  const [from, to] = [paragraphs[0]!.start, paragraphs.at(-1)!.end]
  // A long chapter has thousands of speeches, and each stretch of it a few.
  const near = speech.filter(({ start, end }) => start < to && end > from)
  // The overlap of each near speech with each paragraph; where they do not meet the difference is
  // negative and becomes 0. A speech at 40 to 70 over paragraphs at 10 to 50 and 52 to 90 gives 10
  // and 18, and the gap between them counts for nothing.
  const spoken = paragraphs.flatMap((paragraph) =>
    near.map(({ start, end }) =>
      Math.max(0, Math.min(end, paragraph.end) - Math.max(start, paragraph.start)),
    ),
  )
  const sentences = paragraphs.flatMap(({ text }) => splitSentences(text))
  return {
    index,
    start: from,
    end: to,
    charCount,
    dialogueRatio: sum(spoken) / charCount,
    sentenceLengthMean: mean(sentences.map(({ text }) => text.length)),
    paragraphLengthMean: charCount / paragraphs.length,
    lexicalDiversityMattr: charBigramMattr(paragraphs.map(({ text }) => text).join('\n'), mattrWindow),
  }
}

/** How many pairs of letters are different ones, on average over all stretches of so many pairs. */
export function charBigramMattr(text: string, windowSize: number): number {
  // Only letters and digits remain, so a pair can reach across a space, a full stop or the end of
  // a paragraph.
  const letters = comparableText(text).match(/[\p{L}\p{N}]/gu) ?? []
  const pairs = letters.slice(1).map((letter, index) => `${letters[index]}${letter}`)
  if (pairs.length === 0) return 0
  // A text with fewer pairs than the window is measured as one single stretch.
  const size = Math.min(windowSize, pairs.length)
  const counts = new Map<string, number>()
  let total = 0
  for (const [index, pair] of pairs.entries()) {
    counts.set(pair, (counts.get(pair) ?? 0) + 1)
    // The window is full for the first time at index size - 1. From there on each step counts its
    // different pairs and then lets the oldest go. For "aaaa" and a size of 2 there are three
    // pairs "aa"; both windows hold one different pair, so the total is 2, and 2 / 2 / 2 is 0.5.
    if (index < size - 1) continue
    total += counts.size
    const leaving = pairs[index - size + 1]!
    const left = counts.get(leaving)! - 1
    // A pair that is used up has to leave the map, because counts.size stands for the number of
    // different pairs.
    if (left) counts.set(leaving, left)
    else counts.delete(leaving)
  }
  return total / (pairs.length - size + 1) / size
}

function buildBands(points: readonly DensityPoint[]): NarrativeDensityCurve['bands'] {
  // A single point has nothing to be compared with.
  if (points.length < 2) return null
  const bands = DENSITY_MEASURES.map((measure) => [measure, bandOf(points.map((point) => point[measure]))])
  return Object.fromEntries(bands) as NarrativeDensityCurve['bands']
}

/** One standard deviation around the mean; nothing here is less than 0. */
function bandOf(values: readonly number[]): DensityBand {
  const middle = mean(values)
  // Divides by the number of points, not by one less. Values of 2 and 6 give a band from 2 to 6;
  // values of 0, 0 and 3 have a mean of 1 and a deviation of about 1.41, so the low end is raised
  // to 0.
  const deviation = Math.sqrt(mean(values.map((value) => (value - middle) ** 2)))
  return { mean: middle, low: Math.max(0, middle - deviation), high: middle + deviation }
}
