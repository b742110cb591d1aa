/** Durations in milliseconds. The ratio, below 1, leads from each duration to its shorter and longer form. */
export type MotionScale = { fast: number; medium: number; slow?: number; ratio: number; easing?: string }

export function expandMotionScale(motion: MotionScale): Record<string, string> {
  const tokens: Record<string, string> = {}
  for (const name of ['fast', 'medium', 'slow'] as const) {
    const duration = motion[name]
    if (duration == null) continue
    tokens[`--duration-${name}-min`] = `${roundMs(duration * motion.ratio)}ms`
    tokens[`--duration-${name}`] = `${roundMs(duration)}ms`
    tokens[`--duration-${name}-max`] = `${roundMs(duration / motion.ratio)}ms`
  }
  if (motion.easing) tokens['--ease-standard'] = motion.easing
  return tokens
}

/** Whole milliseconds stay; a fraction shows that the value was computed, and goes to the nearest ten. */
function roundMs(duration: number): number {
  return Number.isInteger(duration) ? duration : Math.round(duration / 10) * 10
}
