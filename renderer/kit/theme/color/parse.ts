import { NAMED_COLORS } from './named-colors.ts'
import type { Rgba } from './srgb.ts'

/** Reads a name, a hex text or an rgb() text; anything else gives undefined. */
export function parseColor(text: string): Rgba | undefined {
  const trimmed = text.trim()
  const named = NAMED_COLORS.get(trimmed.toLowerCase())
  if (named) return { ...named }
  if (trimmed.startsWith('#')) return parseHex(trimmed)
  return /^rgba?\(/i.test(trimmed) ? parseRgb(trimmed) : undefined
}

/** Takes what a stored theme holds, so the value may be of any type. */
export function parseHex(text: unknown): Rgba | undefined {
  if (typeof text !== 'string') return undefined
  let digits = text.trim().replace(/^#/, '')
  if (digits.length === 3 || digits.length === 4) digits = digits.replace(/./g, '$&$&')
  if (!/^([\da-f]{6}|[\da-f]{8})$/i.test(digits)) return undefined
  const pair = (index: number) => Number.parseInt(digits.slice(index * 2, index * 2 + 2), 16)
  return { r: pair(0), g: pair(1), b: pair(2), a: digits.length === 8 ? pair(3) / 255 : 1 }
}

export function parseRgb(text: string): Rgba | undefined {
  const trimmed = text.trim()
  const open = trimmed.indexOf('(')
  if (open < 0 || !trimmed.endsWith(')')) return undefined
  const parts = trimmed
    .slice(open + 1, -1)
    .replaceAll('/', ' ')
    .split(/[\s,]+/)
    .filter(Boolean)
  const [r, g, b] = parts.slice(0, 3).map((part) => share(part, 255))
  const a = parts[3] === undefined ? 1 : share(parts[3], 1)
  return r === undefined || g === undefined || b === undefined || a === undefined ? undefined : { r, g, b, a }
}

/** A number, or a percentage of the whole, held between 0 and the whole. */
function share(part: string, whole: number): number | undefined {
  const number = Number.parseFloat(part)
  if (Number.isNaN(number)) return undefined
  return Math.min(whole, Math.max(0, part.endsWith('%') ? (number / 100) * whole : number))
}
