/** CSS text, or a pair of texts: one for the light and one for the dark colour scheme. */
export type TokenValue = string | readonly [light: string, dark: string]

/** CSS text by custom property name. */
export type Tokens = Record<string, string>

export function lightDark(light: string, dark: string): string {
  return `light-dark(${light}, ${dark})`
}

/**
 * The CSS text of a token. Strict resolution refuses what is neither a text nor a pair; otherwise a theme's
 * own tokens keep such a value as it is.
 */
export function resolveTokenValue(value: unknown, { strict = false } = {}): string {
  const text = cssText(value)
  if (text !== undefined) return text
  if (strict) throw new Error('Theme token values must be CSS strings or [light, dark] string tuples.')
  return Array.isArray(value) ? lightDark(String(value[0]), String(value[1])) : (value as string)
}

/** Always strict; the error says where in the theme's definition the value stands. */
export function resolveTokenValueAt(value: unknown, path: string): string {
  const text = cssText(value)
  if (text === undefined) throw new Error(`${path} must be a CSS string or a [light, dark] string tuple.`)
  return text
}

function cssText(value: unknown): string | undefined {
  if (typeof value === 'string') return value
  if (!Array.isArray(value) || value.length !== 2) return undefined
  const [light, dark]: unknown[] = value
  return typeof light === 'string' && typeof dark === 'string' ? lightDark(light, dark) : undefined
}
