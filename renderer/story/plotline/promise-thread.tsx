import type { StoryAxis } from './story-axis.ts'
import { arc, Knots, stroke, ThreadCanvas, uprights } from './thread-drawing.tsx'

interface PromiseThreadProps {
  axis: StoryAxis
  /** The numbers of chapters: where it was made, by which it is due, and where it was kept. */
  planted: number
  due: number | null
  isPaid: boolean
  /** Absent where another plotline kept it. */
  paidIn?: number
}

/** From the chapter that made a promise to the one that keeps it; dotted as long as the reader waits, and amber once it is late. */
export function PromiseThread({ axis, planted, due, isPaid, paidIn }: PromiseThreadProps) {
  const from = axis.placeOf(planted)
  if (isPaid) {
    const ends = paidIn === undefined ? [] : [axis.placeOf(paidIn)]
    return (
      <ThreadCanvas axis={axis}>
        <path d={ends.map((end) => arc(from, end)).join('')} {...stroke} />
        <Knots kind="setup" places={[from]} />
        <Knots kind="payoff" places={ends} />
      </ThreadCanvas>
    )
  }
  const dueAt = due === null ? undefined : axis.placeOf(due)
  const waiting = { ...stroke, strokeDasharray: '1.5 4' }
  return (
    <ThreadCanvas axis={axis}>
      <path d={arc(from, dueAt ?? axis.now)} {...waiting} stroke="var(--color-text-secondary)" />
      {dueAt !== undefined && (
        <>
          {dueAt < axis.now && (
            <path d={arc(dueAt, axis.now)} {...waiting} stroke="var(--mark-finding)" strokeWidth={2} />
          )}
          <path d={uprights([dueAt])} {...stroke} />
        </>
      )}
      <Knots kind="setup" places={[from]} />
    </ThreadCanvas>
  )
}
