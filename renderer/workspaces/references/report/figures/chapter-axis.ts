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

const GAP_PX = 10
const WIDE = /[\u3000-\u9fff\uac00-\ud7af\uff00-\uffef]/

/** Puts labels into as many rows as they need: none is written over another one. */
export function lanes(
  pins: readonly Pin[],
  width: number,
): (Pin & { x: number; lane: number; isLate: boolean })[] {
  const taken: { left: number; right: number }[][] = []
  return pins
    .toSorted((one, other) => one.at - other.at)
    .map((pin) => {
      const x = pin.at * width
      const long = pin.label.length * (WIDE.test(pin.label) ? 12.5 : 7.5) + GAP_PX
      // At the end of the line there is no room behind the pin.
      const isLate = x + long > width && x > long
      const own = isLate ? { left: x - long, right: x + 3 } : { left: x - 3, right: x + long }
      const isFree = (row: (typeof taken)[number]) =>
        row.every(({ left, right }) => right <= own.left || left >= own.right)
      const free = taken.findIndex(isFree)
      const lane = free < 0 ? taken.push([]) - 1 : free
      taken[lane]!.push(own)
      return { ...pin, x, lane, isLate }
    })
}
