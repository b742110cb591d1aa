import type { MotionScale } from './motion-scale.ts'
import type { RadiusScale } from './radius-scale.ts'
import type { HeadingRole, TypeRole, Typography } from './type-scale.ts'

// A theme may adapt a part of an axis, say only the weight of headings. Scales expand whole axes, so the rest
// comes from the theme's own axis. `path` names the place in the theme's definition for the reader of an error.

/** A rule's typography before it is completed: each half of the scale may be missing. */
export type PartialTypography = Omit<Typography, 'scale'> & { scale?: { base?: number; ratio?: number } }

export function completeTypography(
  root: Typography | undefined,
  rule: PartialTypography,
  path: string,
): Typography {
  const roles = {
    body: mergeRole(root?.body, rule.body),
    heading: mergeRole(root?.heading, rule.heading),
    code: mergeRole(root?.code, rule.code),
  }
  const scale = rule.scale ? completeScale(root?.scale, rule.scale, path) : root?.scale
  if (!rule.scale && !writesWeights(rule)) return roles
  if (!scale) {
    throw new Error(
      `${path} sets typography weights without an effective root scale. Supply \`scale.base\` and \`scale.ratio\` in the same rule.`,
    )
  }
  return { scale, ...roles }
}

export function completeRadius(
  root: RadiusScale | undefined,
  rule: Partial<RadiusScale>,
  path: string,
): RadiusScale {
  const base = rule.base ?? root?.base
  const multiplier = rule.multiplier ?? root?.multiplier
  if (base == null || multiplier == null) {
    throw new Error(
      `${path} must supply both \`base\` and \`multiplier\` unless the missing field exists on the effective root radius axis.`,
    )
  }
  assertFiniteNumber(base, `${path}.base`)
  assertFiniteNumber(multiplier, `${path}.multiplier`)
  return { base, multiplier }
}

export function completeMotion(
  root: MotionScale | undefined,
  rule: Partial<MotionScale>,
  path: string,
): MotionScale {
  const fast = rule.fast ?? root?.fast
  const medium = rule.medium ?? root?.medium
  const ratio = rule.ratio ?? root?.ratio
  if (fast == null || medium == null || ratio == null) {
    throw new Error(
      `${path} must supply \`fast\`, \`medium\`, and \`ratio\` unless each missing field exists on the effective root motion axis.`,
    )
  }
  assertFiniteNumber(fast, `${path}.fast`)
  assertFiniteNumber(medium, `${path}.medium`)
  assertFiniteNumber(ratio, `${path}.ratio`)
  const slow = rule.slow ?? root?.slow
  if (slow != null) assertFiniteNumber(slow, `${path}.slow`)
  const easing = rule.easing ?? root?.easing
  return { fast, medium, ratio, ...(slow != null && { slow }), ...(easing != null && { easing }) }
}

function completeScale(
  root: Typography['scale'],
  rule: { base?: number; ratio?: number },
  path: string,
): { base: number; ratio: number } {
  const base = rule.base ?? root?.base
  const ratio = rule.ratio ?? root?.ratio
  if (base == null || ratio == null) {
    throw new Error(
      `${path}.scale must supply both \`base\` and \`ratio\` unless the missing field exists on the effective root typography axis.`,
    )
  }
  assertFiniteNumber(base, `${path}.scale.base`)
  assertFiniteNumber(ratio, `${path}.scale.ratio`)
  return { base, ratio }
}

function writesWeights({ body, heading, code }: PartialTypography): boolean {
  return [body?.weight, heading?.weight, heading?.weights, code?.weight].some((weight) => weight != null)
}

/** Weights of single heading levels add up: a rule that changes one level keeps the others. */
function mergeRole<Role extends TypeRole & Pick<HeadingRole, 'weights'>>(
  root: Role | undefined,
  rule: Role | undefined,
): Role | undefined {
  if (!root || !rule) return rule ?? root
  const weights = root.weights || rule.weights ? { ...root.weights, ...rule.weights } : undefined
  return { ...root, ...rule, ...(weights && { weights }) }
}

/** The value may come from a stored theme, whatever its type says. */
function assertFiniteNumber(value: unknown, path: string): void {
  if (!Number.isFinite(value)) throw new Error(`${path} must be a finite number.`)
}
