import type { z } from 'zod'

/** What must not be, the field at which the model should look, and what it should do instead. */
type InputRule = readonly [isBroken: boolean, field: string, message: string]

/** Says everything that is wrong at once. */
export function addIssues(
  context: z.core.$RefinementCtx,
  rules: readonly InputRule[],
  path: readonly (string | number)[] = [],
): void {
  for (const [isBroken, field, message] of rules)
    if (isBroken) context.addIssue({ code: 'custom', path: [...path, field], message })
}

/** Null stands for a field that was left out. */
export const isGiven = (value: unknown): boolean => value !== undefined && value !== null
