import { normalizeRules, type AdaptationRule, type ThemeAdaptations } from './adaptations/adaptations.ts'
import {
  assertIncreasingBreakpoints,
  DEFAULT_WIDTH_BREAKPOINTS,
  normalizeBreakpointOverrides,
  type Breakpoints,
} from './adaptations/breakpoints.ts'
import type { ResolvedAdaptationRule } from './adaptations/resolve-rules.ts'
import { themePath } from './adaptations/validation.ts'
import { deepMergeComponents, type ComponentRules } from './tokens/component-rules.ts'
import { assertNoTokenCycles } from './tokens/cycles.ts'
import { resolveThemeValues, type ThemeAxes, type ThemeInput } from './tokens/resolve-values.ts'
import { resolveTokenValue, type Tokens, type TokenValue } from './tokens/token-value.ts'

/** What a theme changes on a part of the page that is always dark or always light, such as a cover. */
type SurfaceOverrides = { tokens: Tokens; components?: ComponentRules }

/** A theme as the theme root takes it. Fields with underscores are the kit's own bookkeeping. */
export type ThemeDefinition = {
  /** Written into selectors as it stands, so a plain identifier. */
  name: string
  tokens: Tokens
  /** Custom properties that this theme declares beside the kit's tokens. */
  localTokens?: Tokens
  components?: ComponentRules
  __axes?: ThemeAxes
  __adaptations?: ThemeAdaptations
  __adaptationRules?: ResolvedAdaptationRule[]
  __onDark?: SurfaceOverrides
  __onLight?: SurfaceOverrides
  /** The page stylesheet holds the theme's CSS already. */
  __built?: boolean
}

/** A theme as its author writes it. */
export type ThemeSource = ThemeInput & {
  name: string
  extends?: ThemeDefinition
  localTokens?: { [name: string]: TokenValue }
  adaptations?: { widthBreakpoints?: Partial<Breakpoints>; rules?: AdaptationRule[] }
  onDark?: Pick<ThemeInput, 'tokens' | 'components'>
  onLight?: Pick<ThemeInput, 'tokens' | 'components'>
}

/** Fails, with the place in the definition, on a theme whose values could not work in any page. */
export function defineTheme(source: ThemeSource): ThemeDefinition {
  const { name, extends: base, typography, color, radius, motion } = source
  const { tokens, components: own } = resolveThemeValues(source, base)
  const localTokens = { ...base?.localTokens, ...resolveTokens(source.localTokens) }
  assertNoTokenCycles({ ...tokens, ...localTokens }, themePath(name))

  const components = deepMergeComponents(base?.components, own)
  const adaptations = combineAdaptations(source)
  const onDark = surfaceOverrides(base?.__onDark, source.onDark)
  const onLight = surfaceOverrides(base?.__onLight, source.onLight)
  return {
    name,
    tokens,
    ...(Object.keys(localTokens).length && { localTokens }),
    ...(components && { components }),
    __axes: {
      ...base?.__axes,
      ...(typography && { typography }),
      ...(color && { color }),
      ...(radius && { radius }),
      ...(motion && { motion }),
    },
    ...(adaptations && { __adaptations: adaptations }),
    ...(onDark && { __onDark: onDark }),
    ...(onLight && { __onLight: onLight }),
  }
}

function resolveTokens(tokens: ThemeInput['tokens'] = {}): Tokens {
  return Object.fromEntries(
    Object.entries(tokens).flatMap(([name, value]) =>
      value == null ? [] : [[name, resolveTokenValue(value)]],
    ),
  )
}

/** The rules of an extended theme come first, so that the theme's own win. */
function combineAdaptations({ name, extends: base, adaptations }: ThemeSource): ThemeAdaptations | undefined {
  if (!adaptations) return base?.__adaptations
  const path = `${themePath(name)}.adaptations`
  const widthBreakpoints = {
    ...(base?.__adaptations?.widthBreakpoints ?? DEFAULT_WIDTH_BREAKPOINTS),
    ...normalizeBreakpointOverrides(adaptations.widthBreakpoints ?? {}, `${path}.widthBreakpoints`),
  }
  assertIncreasingBreakpoints(widthBreakpoints, `${path}.widthBreakpoints`)
  const rules = normalizeRules(adaptations.rules ?? [], `${path}.rules`)
  return { widthBreakpoints, rules: [...(base?.__adaptations?.rules ?? []), ...rules] }
}

function surfaceOverrides(
  base: SurfaceOverrides | undefined,
  source: ThemeSource['onDark'],
): SurfaceOverrides | undefined {
  if (!source) return base
  const components = deepMergeComponents(base?.components, source.components)
  return {
    tokens: { ...base?.tokens, ...resolveTokens(source.tokens) },
    ...(components && { components }),
  }
}
