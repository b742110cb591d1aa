/*
 * Turns a theme's description into CSS text by custom property name, together with the rules for
 * its components. Everything is laid into one new object, step after step, so a later step
 * overwrites an earlier one that uses the same name. Only tokens written by name go through
 * `resolveTokenValue`, so strictness touches nothing else.
 */
import { expandColorScale, type ColorAxis } from '../color/color-scale.ts'
import { buildFontFamilyTokens } from '../scales/font-family.ts'
import { expandMotionScale, type MotionScale } from '../scales/motion-scale.ts'
import { expandRadiusScale, type RadiusScale } from '../scales/radius-scale.ts'
import {
  buildTypeScaleConfig,
  expandTypeScale,
  generateTypeScaleComponents,
  type Typography,
} from '../scales/type-scale.ts'
import { deepMergeComponents, type ComponentRules } from './component-rules.ts'
import { resolveTokenValue, type Tokens, type TokenValue } from './token-value.ts'

/** The four scales by which a theme can be described instead of by every token. */
export type ThemeAxes = {
  typography?: Typography
  color?: ColorAxis
  radius?: RadiusScale
  motion?: MotionScale
}

export type ThemeInput = ThemeAxes & {
  /** Colours of code, by kind of word. */
  syntax?: { tokens?: Tokens }
  tokens?: { [name: string]: TokenValue | undefined }
  components?: ComponentRules
}

type ThemeValues = { tokens: Tokens; components: ComponentRules | undefined }

/** Later sources win: the seed, the scales, the syntax colours, then the tokens written out by name. */
export function resolveThemeValues(
  input: ThemeInput,
  seed?: Pick<ThemeValues, 'tokens'>,
  { strictTokens = false } = {},
): ThemeValues {
  const { typography, color, radius, motion, syntax } = input
  const typeScale = buildTypeScaleConfig(typography)
  // A scale that is not given spreads as nothing. The spread also copies the seed, so the writes
  // below leave the caller's object as it was.
  const tokens: Tokens = {
    ...seed?.tokens,
    ...(color && expandColorScale(color)),
    ...(typeScale && expandTypeScale(typeScale)),
    ...(radius && expandRadiusScale(radius)),
    ...(motion && expandMotionScale(motion)),
    ...(typography && buildFontFamilyTokens(typography)),
  }
  for (const [name, value] of Object.entries(syntax?.tokens ?? {})) tokens[`--color-syntax-${name}`] = value
  for (const [name, value] of Object.entries(input.tokens ?? {})) {
    // Null or undefined means "not set here": what the seed or a scale gave under that name stays.
    if (value != null) tokens[name] = resolveTokenValue(value, { strict: strictTokens })
  }
  // The theme's own rules come second and win; without a type scale they are handed on unmerged,
  // even when undefined.
  const components = typeScale
    ? deepMergeComponents(generateTypeScaleComponents(), input.components)
    : input.components
  return { tokens, components }
}
