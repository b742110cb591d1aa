import type { TemplateBeat } from '../../../../../shared/templates/index.ts'

// How the story runs, from 0 to 100 percent of the novel.

const round = (place: number) => Math.round(place * 10) / 10

/** Moves the beat as far as the novel reaches. */
export function moveBeat(beat: TemplateBeat, by: number): TemplateBeat {
  const shift = Math.max(-beat.start, Math.min(by, 100 - beat.end))
  return shift ? { ...beat, start: round(beat.start + shift), end: round(beat.end + shift) } : beat
}

/** The beats that this one follows, and that end only after it has begun. */
export const tooLateFor = (beat: TemplateBeat, beats: readonly TemplateBeat[]): TemplateBeat[] =>
  beat.after.flatMap((id) => beats.find((other) => other.id === id && other.end > beat.start) ?? [])

export interface PlacedBeat {
  beat: TemplateBeat
  /** In percent of the track. */
  left: number
  width: number
  lane: number
  /** There is no room for its name behind where it begins. */
  isAtEnd: boolean
}

/** Puts the beats of a track into lanes, so that no name covers another. */
export function placeBeats(
  beats: readonly TemplateBeat[],
  [low, high]: readonly [number, number],
  trackWidth: number,
): PlacedBeat[] {
  const lanes: number[] = []
  const position = (place: number) => ((place - low) / (high - low)) * 100
  return beats
    .filter(({ start, end }) => end >= low && start <= high)
    .toSorted((one, other) => one.start - other.start)
    .map((beat) => {
      const left = Math.max(0, position(beat.start))
      const right = Math.min(100, position(beat.end))
      const nameWidth = (Math.min(155, 12 * beat.label.length + 10) / Math.max(1, trackWidth)) * 100
      const isAtEnd = left > 78
      const nameStart = isAtEnd ? Math.max(0, right - nameWidth) : left
      const free = lanes.findIndex((end) => end + 3 < nameStart)
      const lane = free < 0 ? lanes.length : free
      lanes[lane] = Math.max(right, nameStart + nameWidth)
      return { beat, left, width: Math.max(0.5, right - left), lane, isAtEnd }
    })
}
