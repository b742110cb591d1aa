/*
 * Draws a decorative mist from two groups of ellipses that share one gradient and one filter of
 * noise and blur. It is hidden from assistive technology and stretches with its box, without
 * keeping its proportions.
 */
import { useId } from 'react'

const BACK = [
  [115, 130, 100, 68],
  [222, 110, 118, 76],
] as const
const FRONT = [
  [150, 93, 80, 74],
  [240, 143, 100, 55],
  [160, 157, 130, 49],
] as const

/**
 * Each place is centre x, centre y, radius x and radius y in units of the 360 by 240 view box. The
 * first also serves as the key, so it must differ within a list.
 */
const ellipses = (places: readonly (readonly [number, number, number, number])[]) =>
  places.map(([cx, cy, rx, ry]) => <ellipse key={cx} cx={cx} cy={cy} rx={rx} ry={ry} />)

/** Behind the words, so that they seem to float. */
export function CloudMist() {
  // `url(#…)` looks an id up in the whole document, so fixed names would clash between two mists.
  const id = useId()
  return (
    <svg className="report-mist" viewBox="0 0 360 240" preserveAspectRatio="none" aria-hidden="true">
      <defs>
        <radialGradient id={`${id}-violet`}>
          <stop offset="0" stopColor="var(--cat-character)" stopOpacity="0.13" />
          <stop offset="1" stopColor="var(--cat-character)" stopOpacity="0" />
        </radialGradient>
        <filter id={`${id}-mist`} x="-30%" y="-40%" width="160%" height="180%">
          <feTurbulence type="fractalNoise" baseFrequency="0.018" numOctaves="3" seed="8" />
          <feDisplacementMap in="SourceGraphic" scale="28" xChannelSelector="R" yChannelSelector="G" />
          <feGaussianBlur stdDeviation="3" />
        </filter>
      </defs>
      <g filter={`url(#${id}-mist)`} fill={`url(#${id}-violet)`}>
        <g className="report-mist-back">{ellipses(BACK)}</g>
        <g className="report-mist-front">{ellipses(FRONT)}</g>
      </g>
    </svg>
  )
}
