import type { Tokens } from './token-value.ts'

/** Adds every custom property that a var() in the value names, those of fallbacks included. */
export function collectCustomPropertyReferences(value: unknown, references: Set<string>): void {
  if (typeof value === 'string') {
    for (const [, name] of value.matchAll(/var\(\s*(--[^\s,)]+)/g)) if (name) references.add(name)
  } else if (typeof value === 'object' && value !== null) {
    for (const part of Object.values(value)) collectCustomPropertyReferences(part, references)
  }
}

/**
 * Tokens that refer to each other in a circle have no value at all, and the page says nothing. So a theme
 * with such a circle is refused. With `relevantNames`, only circles through one of these names count.
 */
export function assertNoTokenCycles(
  tokenValues: Tokens,
  context?: string,
  relevantNames?: ReadonlySet<string>,
): void {
  const dependencies = dependenciesOf(tokenValues)
  for (const group of connectedGroups(dependencies)) {
    const [only] = group
    const isCycle = group.length > 1 || (only !== undefined && dependencies.get(only)?.includes(only))
    const start = relevantNames ? group.find((name) => relevantNames.has(name)) : only
    if (!isCycle || start === undefined) continue
    const cycle = cycleFrom(start, dependencies, new Set(group))
    throw new Error(`${context ? `${context}: ` : ''}Theme token cycle detected: ${cycle.join(' -> ')}.`)
  }
}

type Dependencies = ReadonlyMap<string, readonly string[]>

function dependenciesOf(tokenValues: Tokens): Dependencies {
  return new Map(
    Object.entries(tokenValues).map(([name, value]) => {
      const references = new Set<string>()
      collectCustomPropertyReferences(value, references)
      return [name, [...references].filter((reference) => Object.hasOwn(tokenValues, reference))]
    }),
  )
}

/** Tarjan's strongly connected components, each with its most recently visited member first. */
function* connectedGroups(dependencies: Dependencies): Generator<string[]> {
  const order = new Map<string, number>()
  const lowest = new Map<string, number>()
  const open: string[] = []

  function* visit(name: string): Generator<string[]> {
    const index = order.size
    let low = index
    order.set(name, index)
    open.push(name)
    for (const dependency of dependencies.get(name) ?? []) {
      if (!order.has(dependency)) {
        yield* visit(dependency)
        low = Math.min(low, lowest.get(dependency) ?? low)
      } else if (open.includes(dependency)) {
        low = Math.min(low, order.get(dependency) ?? low)
      }
    }
    lowest.set(name, low)
    if (low === index) yield open.splice(open.indexOf(name)).reverse()
  }

  for (const name of dependencies.keys()) if (!order.has(name)) yield* visit(name)
}

function cycleFrom(start: string, dependencies: Dependencies, group: ReadonlySet<string>): string[] {
  const path = [start]
  const search = (name: string): boolean => {
    for (const dependency of dependencies.get(name) ?? []) {
      if (!group.has(dependency)) continue
      if (dependency !== start && path.includes(dependency)) continue
      path.push(dependency)
      if (dependency === start || search(dependency)) return true
      path.pop()
    }
    return false
  }
  search(start)
  return path
}
