/** Channels from 0 to 255, not necessarily whole; opacity from 0 to 1. */
export type Rgba = { r: number; g: number; b: number; a: number }

/** An sRGB channel, 0 to 255, as linear light, 0 to 1. */
export function toLinear(channel: number): number {
  const value = channel / 255
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
}

export function fromLinear(linear: number): number {
  const value = linear <= 0.0031308 ? linear * 12.92 : 1.055 * linear ** (1 / 2.4) - 0.055
  return value * 255
}

export function formatHex(r: number, g: number, b: number): string {
  const pair = (channel: number) => Math.round(channel).toString(16).padStart(2, '0').toUpperCase()
  return `#${pair(r)}${pair(g)}${pair(b)}`
}
