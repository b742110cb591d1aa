/*
 * Builds one lookup from lower-case names to channel values, with every entry opaque except
 * `transparent`; `parseColor` lowers the case of its text before it looks here, so a key with a
 * capital would never match.
 */
import type { Rgba } from './srgb.ts'

const OPAQUE = {
  black: [0, 0, 0],
  silver: [192, 192, 192],
  gray: [128, 128, 128],
  grey: [128, 128, 128],
  white: [255, 255, 255],
  maroon: [128, 0, 0],
  red: [255, 0, 0],
  purple: [128, 0, 128],
  fuchsia: [255, 0, 255],
  green: [0, 128, 0],
  lime: [0, 255, 0],
  olive: [128, 128, 0],
  yellow: [255, 255, 0],
  orange: [255, 165, 0],
  navy: [0, 0, 128],
  blue: [0, 0, 255],
  teal: [0, 128, 128],
  aqua: [0, 255, 255],
} as const

/** The basic colour names of CSS; a theme writes any other colour as numbers. */
export const NAMED_COLORS: ReadonlyMap<string, Rgba> = new Map([
  ['transparent', { r: 0, g: 0, b: 0, a: 0 }],
  ...Object.entries(OPAQUE).map(([name, [r, g, b]]): [string, Rgba] => [name, { r, g, b, a: 1 }]),
])
