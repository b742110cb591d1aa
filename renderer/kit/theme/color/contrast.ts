import { parseColor } from './parse.ts'
import { toLinear, type Rgba } from './srgb.ts'

/** The least contrast of a boundary that a reader must see, such as the border of a field. */
export const NON_TEXT_MIN_CONTRAST = 3

/** WCAG contrast, from 1 to 21. A translucent foreground counts as it looks on the background. */
export function contrastRatio(foreground: string | Rgba, background: string | Rgba): number {
  const front = readColor(foreground, 'foreground')
  const back = readColor(background, 'background')
  if (back.a < 1) {
    throw new TypeError('contrastRatio: background must be opaque — composite it over its backdrop first')
  }
  const one = luminance(composite(front, back))
  const other = luminance(back)
  return (Math.max(one, other) + 0.05) / (Math.min(one, other) + 0.05)
}

function readColor(color: string | Rgba, role: 'foreground' | 'background'): Rgba {
  const read = typeof color === 'string' ? parseColor(color) : color
  if (!read) throw new Error(`contrastRatio: ${role} is not a colour: ${JSON.stringify(color)}`)
  return read
}

function composite(front: Rgba, back: Rgba): Rgba {
  const blend = (channel: 'r' | 'g' | 'b') => front[channel] * front.a + back[channel] * (1 - front.a)
  return { r: blend('r'), g: blend('g'), b: blend('b'), a: 1 }
}

function luminance({ r, g, b }: Rgba): number {
  return 0.2126 * toLinear(r) + 0.7152 * toLinear(g) + 0.0722 * toLinear(b)
}
