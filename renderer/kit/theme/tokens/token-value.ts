/** CSS text, or a pair of texts: one for the light and one for the dark colour scheme. */
export type TokenValue = string | readonly [light: string, dark: string]

export function lightDark(light: string, dark: string): string {
  return `light-dark(${light}, ${dark})`
}
