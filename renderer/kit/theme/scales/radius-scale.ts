export type RadiusScale = { base: number; multiplier: number }

/** Corners as multiples of one radius; a conversation is as round as a page, but may be set apart from it. */
export function expandRadiusScale({ base, multiplier }: RadiusScale): Record<string, string> {
  const radius = (steps: number) => `${Math.round(base * steps * multiplier)}px`
  return {
    '--radius-none': '0px',
    '--radius-inner': radius(1),
    '--radius-element': radius(2),
    '--radius-container': radius(3),
    '--radius-page': radius(7),
    '--radius-chat': radius(7),
    '--radius-full': '9999px',
  }
}
