/** Checks shared by everything that reads an authored or stored theme. `path` names the place for the reader. */

type UnknownRecord = Record<string, unknown>

export function assertRecord(value: unknown, path: string): asserts value is UnknownRecord {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) {
    throw new Error(`${path} must be an object.`)
  }
}

export function assertAllowedKeys(value: UnknownRecord, allowed: readonly string[], path: string): void {
  const unknown = Object.keys(value).find((key) => !allowed.includes(key))
  if (unknown !== undefined) {
    throw new Error(`${path} must not contain \`${unknown}\`; it may hold ${allowed.join(', ')}.`)
  }
}

/** Copies lists and records all the way down, so that a theme cannot change under the kit. */
export function cloneData<Value>(value: Value): Value {
  if (Array.isArray(value)) return value.map(cloneData) as Value
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, cloneData(part)])) as Value
}

/** A missing number or field shows as the word NaN or undefined in the text that was built from it. */
export function assertConcreteLeaf(value: unknown, path: string): void {
  if (typeof value === 'string') {
    if (/\b(NaN|undefined)\b/.test(value)) {
      throw new Error(`${path} resolved to the invalid CSS value ${JSON.stringify(value)}.`)
    }
    return
  }
  if (typeof value !== 'object' || value === null || Array.isArray(value)) {
    throw new Error(`${path} must resolve to a concrete CSS string.`)
  }
  for (const [key, part] of Object.entries(value)) assertConcreteLeaf(part, `${path}.${key}`)
}

/** The beginning of every path: the call that defined the theme. */
export function themePath(themeName: string): string {
  return `defineTheme("${themeName}")`
}
