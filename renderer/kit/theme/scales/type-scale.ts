import type { ComponentRules } from '../tokens/component-rules.ts'

/** A family name with its fallbacks and a weight: a name of the kit's weight scale, or a number. */
export type TypeRole = {
  family?: string
  fallbacks?: readonly string[]
  weight?: FontWeight
}

type FontWeight = number | string

export type HeadingLevel = 1 | 2 | 3 | 4 | 5 | 6

export type HeadingRole = TypeRole & { weights?: Partial<Record<HeadingLevel, FontWeight>> }

/** How a theme describes its type: a size and a ratio, and who speaks in which face. */
export type Typography = {
  scale?: { base: number; ratio: number }
  body?: TypeRole
  heading?: HeadingRole
  code?: TypeRole
}

type TypeScaleConfig = {
  base: number
  ratio: number
  weights: {
    heading?: Partial<Record<HeadingLevel, string>>
    text?: Partial<Record<TextType, string>>
  }
}

/** The twelve font sizes, from step −5 to step 6 of the scale. */
export const STEP_TO_SIZE_TOKEN = new Map([
  [-5, '--font-size-4xs'],
  [-4, '--font-size-3xs'],
  [-3, '--font-size-2xs'],
  [-2, '--font-size-xs'],
  [-1, '--font-size-sm'],
  [0, '--font-size-base'],
  [1, '--font-size-lg'],
  [2, '--font-size-xl'],
  [3, '--font-size-2xl'],
  [4, '--font-size-3xl'],
  [5, '--font-size-4xl'],
  [6, '--font-size-5xl'],
])

const NORMAL = 'var(--font-weight-normal)'
const MEDIUM = 'var(--font-weight-medium)'
const SEMIBOLD = 'var(--font-weight-semibold)'

const HEADING_FAMILY = 'var(--font-family-heading)'
const BODY_FAMILY = 'var(--font-family-body)'
const CODE_FAMILY = 'var(--font-family-code)'

const HEADINGS = [
  { level: 1, step: 3, weight: SEMIBOLD },
  { level: 2, step: 2, weight: SEMIBOLD },
  { level: 3, step: 1, weight: SEMIBOLD },
  { level: 4, step: 0, weight: SEMIBOLD },
  { level: 5, step: -1, weight: SEMIBOLD },
  { level: 6, step: -2, weight: SEMIBOLD },
] as const

const TEXTS = [
  { type: 'body', step: 0, weight: NORMAL, family: BODY_FAMILY },
  { type: 'large', step: 1, weight: SEMIBOLD, family: BODY_FAMILY },
  { type: 'label', step: 0, weight: MEDIUM, family: BODY_FAMILY },
  { type: 'code', step: 0, weight: NORMAL, family: CODE_FAMILY },
  { type: 'supporting', step: -1, weight: NORMAL, family: BODY_FAMILY },
  { type: 'display-1', step: 6, weight: NORMAL, family: HEADING_FAMILY },
  { type: 'display-2', step: 5, weight: NORMAL, family: HEADING_FAMILY },
  { type: 'display-3', step: 4, weight: NORMAL, family: HEADING_FAMILY },
] as const

export type TextType = (typeof TEXTS)[number]['type']

const HEADING_LEVELS = HEADINGS.map((heading) => heading.level)

const NAMED_WEIGHTS = ['normal', 'medium', 'semibold', 'bold']

/** A name of the weight scale becomes its token; anything else is a CSS weight already. */
export function resolveFontWeight(weight: FontWeight): string {
  return NAMED_WEIGHTS.includes(String(weight)) ? `var(--font-weight-${weight})` : String(weight)
}

/** Answers undefined for a theme that only names families: it keeps the sizes that are in force. */
export function buildTypeScaleConfig(typography: Typography | undefined): TypeScaleConfig | undefined {
  if (!typography?.scale) return undefined
  const { scale, body, heading, code } = typography

  const headingWeights: Partial<Record<HeadingLevel, string>> = {}
  for (const level of HEADING_LEVELS) {
    const weight = heading?.weights?.[level] ?? heading?.weight
    if (weight != null) headingWeights[level] = resolveFontWeight(weight)
  }
  const textWeights: Partial<Record<TextType, string>> = {}
  if (body?.weight != null) textWeights.body = resolveFontWeight(body.weight)
  if (code?.weight != null) textWeights.code = resolveFontWeight(code.weight)

  return {
    base: scale.base,
    ratio: scale.ratio,
    weights: {
      ...(Object.keys(headingWeights).length && { heading: headingWeights }),
      ...(Object.keys(textWeights).length && { text: textWeights }),
    },
  }
}

/** Line height over font size. Lines stand on a grid of 4 px, at least an eighth and 4 px above the size. */
export function computeLeading(size: number): number {
  const lineHeight = Math.ceil((size * 1.125 + 4) / 4) * 4
  return Math.round((lineHeight / size) * 10_000) / 10_000
}

/** Tokens for every size, then size, weight and leading of every heading level and text type. */
export function expandTypeScale({ base, ratio, weights }: TypeScaleConfig): Record<string, string> {
  const tokens: Record<string, string> = {}
  const sizes = new Map<number, number>()
  for (const [step, token] of STEP_TO_SIZE_TOKEN) {
    const size = Math.round(base * ratio ** step)
    sizes.set(step, size)
    tokens[token] = `${size / 16}rem`
  }
  const addRole = (role: string, step: number, weight: string) => {
    tokens[`--text-${role}-size`] = `var(${STEP_TO_SIZE_TOKEN.get(step)})`
    tokens[`--text-${role}-weight`] = weight
    tokens[`--text-${role}-leading`] = String(computeLeading(sizes.get(step) ?? base))
  }
  for (const { level, step, weight } of HEADINGS) {
    addRole(`heading-${level}`, step, weights.heading?.[level] ?? weight)
  }
  for (const { type, step, weight } of TEXTS) addRole(type, step, weights.text?.[type] ?? weight)
  return tokens
}

/** Binds the heading and text components to the tokens above. */
export function generateTypeScaleComponents(): ComponentRules {
  const heading: ComponentRules[string] = {}
  const text: ComponentRules[string] = {}
  for (const { level } of HEADINGS) {
    heading[`level:${level}`] = {
      fontFamily: HEADING_FAMILY,
      fontSize: `var(--text-heading-${level}-size)`,
      fontWeight: `var(--text-heading-${level}-weight)`,
      lineHeight: `var(--text-heading-${level}-leading)`,
    }
  }
  for (const { type, family } of TEXTS) {
    const record = {
      fontFamily: family,
      fontSize: `var(--text-${type}-size)`,
      lineHeight: `var(--text-${type}-leading)`,
    }
    text[`type:${type}`] = record
    if (type.startsWith('display-')) heading[`type:${type}`] = { ...record }
  }
  return { heading, text }
}
