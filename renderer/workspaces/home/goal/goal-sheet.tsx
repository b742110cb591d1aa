/*
 * Draws progress as 300 squares, 30 to a row. Two SVG patterns do most of the work: one rectangle
 * of empty squares covers the sheet, and two of ink lie over it, for the full rows and for the row
 * begun. The last filled square is drawn once more in the accent colour.
 */
import { useId } from 'react'

const COLUMNS = 30
const ROWS = 10
const SQUARES = COLUMNS * ROWS
/** From one square to the next. */
const STEP = 10

/** Ink never covers evenly. The patch is repeated over the sheet, and its odd sides keep that from showing. */
const PATCH = { columns: 11, rows: 7 }
/**
 * Opacities run from 0.8 to 0.99. Index 1 gives 0.89 and index 2 gives 0.98, so neighbours in a
 * row differ visibly.
 */
const SHADES = Array.from(
  { length: PATCH.columns * PATCH.rows },
  (_, index) => 0.8 + ((index * 29) % 20) / 100,
)

/** Today's goal as a sheet of manuscript squares, filled as far as the author has written. */
export function GoalSheet({ written, target }: { written: number; target: number }) {
  // Pattern ids hold for the whole page, so each sheet needs its own.
  const id = useId()
  const share = target > 0 ? written / target : 1
  // A few words already fill one square, and going past the goal stops at 300. With 1100 of 2000
  // words 165 are filled: 5 full rows, 15 squares more, and the accent at index 164.
  const filled = Math.min(SQUARES, written > 0 ? Math.max(1, Math.floor(share * SQUARES)) : 0)
  const fullRows = Math.floor(filled / COLUMNS)
  const rest = filled % COLUMNS
  const last = filled - 1
  return (
    <svg
      aria-hidden="true"
      viewBox={`0 0 ${COLUMNS * STEP - 2} ${ROWS * STEP - 2}`}
      className="block w-full fill-(--heat-3)"
    >
      <defs>
        <pattern id={`${id}-empty`} width={STEP} height={STEP} patternUnits="userSpaceOnUse">
          <rect
            x=".5"
            y=".5"
            width="7"
            height="7"
            rx="1"
            className="fill-none stroke-(--color-border) forced-colors:stroke-[CanvasText]"
          />
        </pattern>
        <pattern
          id={`${id}-ink`}
          width={PATCH.columns * STEP}
          height={PATCH.rows * STEP}
          patternUnits="userSpaceOnUse"
        >
          {SHADES.map((opacity, index) => (
            <Square key={index} index={index} columns={PATCH.columns} opacity={opacity} />
          ))}
        </pattern>
      </defs>
      <rect width="100%" height="100%" fill={`url(#${id}-empty)`} />
      <rect width="100%" height={fullRows * STEP} fill={`url(#${id}-ink)`} />
      <rect y={fullRows * STEP} width={rest * STEP} height={STEP} fill={`url(#${id}-ink)`} />
      {filled > 0 && <Square index={last} columns={COLUMNS} className="fill-(--color-accent)" />}
    </svg>
  )
}

interface SquareProps {
  index: number
  columns: number
  opacity?: number
  className?: string
}

function Square({ index, columns, ...look }: SquareProps) {
  const x = (index % columns) * STEP
  const y = Math.floor(index / columns) * STEP
  return <rect x={x} y={y} width="8" height="8" rx="1.5" {...look} />
}
