/*
 * Expands a short description of colours into CSS tokens that carry a light and a dark value. Each
 * scheme has a seed, from whose hue three tonal palettes are drawn: the accent, the greys and a
 * more tinted variant of the greys. Tokens then pick fixed tones from these palettes, with
 * stronger tones for high contrast. The emphasized border is the exception: its tone is searched
 * for until it stands out from the surface.
 */
import { lightDark } from '../tokens/token-value.ts'
import { contrastRatio, NON_TEXT_MIN_CONTRAST } from './contrast.ts'
import { hctToHex, hexToHct, type Hct } from './hct.ts'
import { parseHex } from './parse.ts'

/** How a theme describes its colours: one accent (or one for each scheme), the tint of its greys, the contrast. */
export type ColorAxis = {
  accent?: string | readonly [light: string, dark: string]
  /**
   * A name that the chroma maps do not know is treated like `cool`.
   */
  neutralStyle?: string
  contrast?: 'standard' | 'high'
}

/**
 * Used for a scheme without an accent. It then only tints the greys, since no accent token is
 * written.
 */
export const DEFAULT_ACCENT_SEED = '#274F83'

export const NEUTRAL_CHROMA = new Map([
  ['gray', 0],
  ['cool', 5],
  ['warm', 6],
  ['vivid', 12],
])

/**
 * At least as strong as `NEUTRAL_CHROMA` for each style. Secondary and disabled text, quiet fills
 * and emphasized borders use it.
 */
export const NEUTRAL_VARIANT_CHROMA = new Map([
  ['gray', 0],
  ['cool', 8],
  ['warm', 9],
  ['vivid', 18],
])

/**
 * Tone 0 is black and 100 is white. Only tones listed here can be picked from a palette; the types
 * refuse others.
 */
const TONES = [0, 5, 10, 20, 30, 40, 60, 70, 80, 90, 95, 99, 100] as const

type Tone = (typeof TONES)[number]
type Palette = Record<Tone, string>

/** A pale seed still gives an accent that reads as a colour. */
const ACCENT_MIN_CHROMA = 48

type Side = { hue: number; accent: Palette; neutral: Palette; variant: Palette }

export function expandColorScale(color: ColorAxis): Record<string, string> {
  // One colour serves both schemes, a pair gives each its own, and no accent leaves both
  // undefined.
  const [lightAccent, darkAccent] =
    typeof color.accent === 'string' ? [color.accent, color.accent] : (color.accent ?? [])
  const neutralChroma = NEUTRAL_CHROMA.get(color.neutralStyle ?? 'cool') ?? 5
  const variantChroma = NEUTRAL_VARIANT_CHROMA.get(color.neutralStyle ?? 'cool') ?? 8
  // The greys take the hue of the seed but not its chroma. For the accent, a seed of chroma 20 is
  // raised to 48, while one of 70 stays.
  const side = (seed: Hct): Side => ({
    hue: seed.hue,
    accent: tonalPalette(seed.hue, Math.max(seed.chroma, ACCENT_MIN_CHROMA)),
    neutral: tonalPalette(seed.hue, neutralChroma),
    variant: tonalPalette(seed.hue, variantChroma),
  })
  const light = side(hexToHct(lightAccent ?? DEFAULT_ACCENT_SEED))
  // Also true when both are undefined, so the palettes are built twice only for two different
  // accents.
  const dark = darkAccent === lightAccent ? light : side(hexToHct(darkAccent ?? DEFAULT_ACCENT_SEED))

  const isHigh = color.contrast === 'high'
  // More contrast means moving towards the ends of the range: from tone 10 to 0 in light, from 90
  // to 99 in dark.
  const primaryText = lightDark(light.neutral[isHigh ? 0 : 10], dark.neutral[isHigh ? 99 : 90])
  const secondaryText = lightDark(light.variant[isHigh ? 20 : 30], dark.variant[isHigh ? 80 : 70])
  const disabledText = lightDark(light.variant[60], dark.variant[40])
  const quietFill = lightDark(light.variant[70], dark.variant[30])
  const surface = lightDark(light.neutral[99], dark.neutral[10])
  const borderAlpha = isHigh ? 0.2 : 0.1
  const alpha = hexWithAlpha

  // Without an accent its three tokens are left out, so a value set elsewhere is not overwritten.
  // The text and icon accents stay, as they only refer to `--color-accent`. Key order shows in the
  // results of the tests.
  return {
    ...(color.accent != null && {
      '--color-accent': lightDark(light.accent[40], dark.accent[80]),
      '--color-accent-muted': lightDark(accentWithAlpha(0.2), accentWithAlpha(0.25)),
      '--color-on-accent': lightDark(light.accent[100], dark.accent[20]),
    }),
    '--color-neutral': lightDark(alpha(light.neutral[10], 0.1), alpha(dark.neutral[90], 0.2)),
    '--color-background-surface': surface,
    '--color-background-body': lightDark(light.neutral[95], dark.neutral[5]),
    '--color-overlay': lightDark(alpha(light.neutral[10], 0.4), alpha(dark.neutral[10], 0.6)),
    '--color-overlay-hover': lightDark(alpha(light.neutral[10], 0.05), alpha(dark.neutral[100], 0.05)),
    '--color-overlay-pressed': lightDark(alpha(light.neutral[10], 0.1), alpha(dark.neutral[100], 0.1)),
    '--color-background-muted': lightDark(alpha(light.neutral[10], 0.05), alpha(dark.neutral[10], 0.5)),
    '--color-text-primary': primaryText,
    '--color-text-secondary': secondaryText,
    '--color-text-disabled': disabledText,
    '--color-text-accent': 'var(--color-accent)',
    '--color-icon-accent': 'var(--color-accent)',
    '--color-icon-primary': primaryText,
    '--color-icon-secondary': secondaryText,
    '--color-icon-disabled': disabledText,
    '--color-background-card': surface,
    '--color-background-popover': lightDark(light.neutral[99], dark.neutral[20]),
    '--color-background-inverted': lightDark(light.neutral[10], dark.neutral[99]),
    '--color-border': lightDark(alpha(light.neutral[10], borderAlpha), alpha(dark.neutral[95], borderAlpha)),
    '--color-border-emphasized': lightDark(
      ensureContrastTone(
        light.hue,
        variantChroma,
        isHigh ? 50 : 70,
        -1,
        light.neutral[99],
        NON_TEXT_MIN_CONTRAST,
      ),
      ensureContrastTone(
        dark.hue,
        variantChroma,
        isHigh ? 50 : 30,
        1,
        dark.neutral[10],
        NON_TEXT_MIN_CONTRAST,
      ),
    ),
    '--color-skeleton': quietFill,
    '--color-track': quietFill,
    '--color-shadow': lightDark(alpha(light.neutral[0], 0.1), alpha(dark.neutral[0], 0.3)),
    '--color-tint-hover': lightDark('black', 'white'),
  }
}

/** Walks the tones from the start until the contrast is reached; at the end of the range the last colour stays. */
export function ensureContrastTone(
  hue: number,
  chroma: number,
  startTone: number,
  step: number,
  background: string,
  minRatio: number,
): string {
  // For emphasized borders the light scheme starts at tone 70, or 50 for high contrast, and walks
  // down against a surface of tone 99; the dark scheme walks up against tone 10. A start that
  // already has enough contrast is kept. The result may still fall short of `minRatio` when the
  // tones run out, and `step` must not be 0, or the loop could not end.
  let tone = startTone
  let color = hctToHex({ hue, chroma, tone })
  while (contrastRatio(color, background) < minRatio && tone + step >= 0 && tone + step <= 100) {
    tone += step
    color = hctToHex({ hue, chroma, tone })
  }
  return color
}

function tonalPalette(hue: number, chroma: number): Palette {
  const palette: Partial<Palette> = {}
  for (const tone of TONES) palette[tone] = hctToHex({ hue, chroma, tone })
  // The cast holds because the loop has filled each tone of the list.
  return palette as Palette
}

/**
 * Turns `#336699` at 0.1 into `rgb(51 102 153 / 0.1)`. Text that `parseHex` cannot read counts as
 * black.
 */
function hexWithAlpha(hex: string, alpha: number): string {
  const { r, g, b } = parseHex(hex) ?? { r: 0, g: 0, b: 0 }
  return `rgb(${r} ${g} ${b} / ${alpha})`
}

/** An expression, not a colour: it follows any value that a part of the page gives the accent. */
function accentWithAlpha(alpha: number): string {
  // Computing the channels here would freeze the theme's own accent into the muted one.
  return `rgb(from var(--color-accent) r g b / ${alpha})`
}
