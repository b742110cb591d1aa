import { isRecord } from '../shared/json.ts'

/**
 * Checks for what the main process pushes. A check answers the value as a page may see it, or `REJECTED`;
 * one bad field rejects the whole message, and a field that no check names is never passed on.
 */
export const REJECTED = Symbol('rejected')
export type Check<T> = (value: unknown) => T | typeof REJECTED

const when =
  <T>(holds: (value: unknown) => value is T): Check<T> =>
  (value) =>
    holds(value) ? value : REJECTED

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

export const text = when((value): value is string => typeof value === 'string')
export const filledText = when((value): value is string => typeof value === 'string' && value.length > 0)
export const flag = when((value): value is boolean => typeof value === 'boolean')
export const number = when(isNumber)
/** Also a time: milliseconds since the epoch are never negative. */
export const positive = when((value): value is number => isNumber(value) && value >= 0)
export const count = when((value): value is number => Number.isInteger(value) && (value as number) >= 0)
export const bytes = when((value): value is Uint8Array => value instanceof Uint8Array)

export const countUpTo =
  (most: number): Check<number> =>
  (value) => {
    const counted = count(value)
    return counted !== REJECTED && counted <= most ? counted : REJECTED
  }

export const oneOf = <const T extends string>(words: readonly T[]) =>
  when((value): value is T => (words as readonly unknown[]).includes(value))

export const orNull =
  <T>(check: Check<T>): Check<T | null> =>
  (value) =>
    value === null ? null : check(value)

/** For fields that may be missing: `check` sees the value, everything else becomes `fallback`. */
export const otherwise =
  <T>(check: Check<T>, fallback: T): Check<T> =>
  (value) => {
    const checked = check(value)
    return checked === REJECTED ? fallback : checked
  }

export const listOf =
  <T>(check: Check<T>): Check<T[]> =>
  (value) => {
    if (!Array.isArray(value)) return REJECTED
    const kept: T[] = []
    for (const element of value) {
      const checked = check(element)
      if (checked === REJECTED) return REJECTED
      kept.push(checked)
    }
    return kept
  }

type Checked<Fields> = { [Name in keyof Fields]: Fields[Name] extends Check<infer T> ? T : never }

export const record =
  <Fields extends Record<string, Check<unknown>>>(fields: Fields): Check<Checked<Fields>> =>
  (value) => {
    if (!isRecord(value)) return REJECTED
    const kept: Record<string, unknown> = {}
    for (const [name, check] of Object.entries(fields)) {
      const checked = check(value[name])
      if (checked === REJECTED) return REJECTED
      kept[name] = checked
    }
    return kept as Checked<Fields>
  }
