import type { ResearchReportStatistics } from '../../../../../shared/research/index.ts'

export type MeasuredChapter = ResearchReportStatistics['chapters'][number]

const INTERVALS = [1, 5, 10, 20, 50, 100, 200, 500, 1000]
const LABEL_PX = 34
const FIRST_LABEL_PX = 28

export interface ChapterTick {
  x: number
  label: string
}

/** Which chapters are numbered below a figure, so that no number runs into the next one. A title page has none. */
export function chapterTicks(numbers: readonly (number | null)[], width: number): ChapterTick[] {
  const step = width / numbers.length
  const interval = INTERVALS.find((every) => step * every >= LABEL_PX) ?? INTERVALS.at(-1)!
  const labelled = numbers.flatMap((number, index) =>
    number !== null && number % interval === 0 ? index : [],
  )
  const begin = numbers.findIndex((number) => number !== null)
  const [first = Number.POSITIVE_INFINITY] = labelled
  if (begin >= 0 && (first - begin) * step > FIRST_LABEL_PX) labelled.unshift(begin)
  return labelled.map((index) => ({ x: (index + 0.5) * step, label: String(numbers[index]) }))
}

/** The chapter under the pointer; in a long book several share a pixel. */
export const chapterAt = (offset: number, width: number, count: number): number =>
  Math.min(count - 1, Math.max(0, Math.floor((offset / width) * count)))

/** The column of a chapter by its place, from 1. One that was not read lies where the next one stands that was. */
export function columnOf(chapters: readonly Pick<MeasuredChapter, 'ordinal'>[], place: number): number {
  const column = chapters.findIndex(({ ordinal }) => ordinal + 1 >= place)
  return column < 0 ? chapters.length - 1 : column
}

export interface Pin {
  label: string
  /** Within the chapter, from 0 to 1. */
  at: number
  kind: 'cast' | 'term' | 'dialogue'
}

const MOST_LANES = 4

/** Puts labels into rows, so that those that begin close together stand above each other. */
export function lanes(pins: readonly Pin[], width: number): (Pin & { x: number; lane: number })[] {
  const ends: number[] = []
  return pins
    .toSorted((one, other) => one.at - other.at)
    .map((pin) => {
      const x = pin.at * width
      const free = ends.findIndex((end) => end < x - 2)
      const lane = free >= 0 ? free : ends.length < MOST_LANES ? ends.length : ends.indexOf(Math.min(...ends))
      ends[lane] = x + pin.label.length * 12.5 + 10
      return { ...pin, x, lane }
    })
}
