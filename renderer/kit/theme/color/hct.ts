import { parseHex } from './parse.ts'
import { formatHex, fromLinear, toLinear } from './srgb.ts'

/**
 * Hue in degrees, chroma from 0, tone from 0 to 100: the polar form of CIE L*a*b*. Colours of one tone have
 * the same lightness, so contrast can be chosen before the hue.
 */
export type Hct = { hue: number; chroma: number; tone: number }

type Triple = readonly [number, number, number]

const WHITE: Triple = [0.95047, 1, 1.08883]

const RGB_TO_XYZ: readonly Triple[] = [
  [0.4124564, 0.3575761, 0.1804375],
  [0.2126729, 0.7151522, 0.072175],
  [0.0193339, 0.119192, 0.9503041],
]

const XYZ_TO_RGB: readonly Triple[] = [
  [3.2404542, -1.5371385, -0.4985314],
  [-0.969266, 1.8760108, 0.041556],
  [0.0556434, -0.2040259, 1.0572252],
]

/** Where the cube root of L*a*b* gives way to a straight line. */
const KINK = 6 / 29

/** A text that is no hex colour counts as black. */
export function hexToHct(hex: string): Hct {
  const { r, g, b } = parseHex(hex) ?? { r: 0, g: 0, b: 0 }
  const linear: Triple = [toLinear(r), toLinear(g), toLinear(b)]
  const [x, y, z] = transform(RGB_TO_XYZ, linear).map((value, axis) => curve(value / (WHITE[axis] ?? 1)))
  const [fx, fy, fz] = [x ?? 0, y ?? 0, z ?? 0]
  const a = 500 * (fx - fy)
  const bStar = 200 * (fy - fz)
  const angle = (Math.atan2(bStar, a) * 180) / Math.PI
  return {
    hue: angle < 0 ? angle + 360 : angle,
    chroma: Math.hypot(a, bStar),
    tone: Math.min(100, Math.max(0, 116 * fy - 16)),
  }
}

/** The most saturated colour that a screen can show with that hue and tone, up to the chroma asked for. */
export function hctToHex({ hue, chroma, tone }: Hct): string {
  if (tone <= 0) return '#000000'
  if (tone >= 100) return '#FFFFFF'
  if (chroma < 0.5) return toneToGray(tone)
  let low = 0
  let high = chroma
  let best = '#000000'
  for (let halving = 0; halving < 16; halving++) {
    const middle = (low + high) / 2
    const color = hctComponentToHex(hue, middle, tone)
    if (color) {
      best = color
      low = middle
    } else {
      high = middle
    }
  }
  return best
}

/** Undefined when a screen cannot show the colour. */
export function hctComponentToHex(hue: number, chroma: number, tone: number): string | undefined {
  const angle = (hue * Math.PI) / 180
  const fy = (tone + 16) / 116
  const cubes = [fy + (Math.cos(angle) * chroma) / 500, fy, fy - (Math.sin(angle) * chroma) / 200]
  const [x = 0, y = 0, z = 0] = cubes.map((value, axis) => uncurve(value) * (WHITE[axis] ?? 1))
  const channels = transform(XYZ_TO_RGB, [x, y, z]).map(fromLinear)
  if (channels.some((channel) => channel < 0 || channel > 255)) return undefined
  const [r = 0, g = 0, b = 0] = channels
  return formatHex(r, g, b)
}

function toneToGray(tone: number): string {
  const channel = fromLinear(uncurve((tone + 16) / 116))
  return formatHex(channel, channel, channel)
}

function transform(matrix: readonly Triple[], [x, y, z]: Triple): number[] {
  return matrix.map(([a, b, c]) => a * x + b * y + c * z)
}

function curve(value: number): number {
  return value > KINK ** 3 ? Math.cbrt(value) : value / (3 * KINK ** 2) + 4 / 29
}

function uncurve(value: number): number {
  return value > KINK ? value ** 3 : 3 * KINK ** 2 * (value - 4 / 29)
}
