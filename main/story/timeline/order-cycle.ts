interface OrderEdge {
  before: string
  after: string
}

/** A way through the edges that comes back to where it began, with that event first and last. */
export function findOrderCycle(edges: readonly OrderEdge[]): string[] | null {
  const followers = new Map<string, string[]>()
  for (const { before, after } of edges) {
    if (before === after) return [before, before]
    for (const event of [before, after]) if (!followers.has(event)) followers.set(event, [])
    followers.get(before)!.push(after)
  }
  const finished = new Set<string>()
  for (const start of followers.keys()) {
    // A novel can order thousands of events in one chain: too many for a function that calls itself.
    const path: string[] = []
    const onPath = new Set<string>()
    const stack: { event: string; next: number }[] = []
    const enter = (event: string) => {
      path.push(event)
      onPath.add(event)
      stack.push({ event, next: 0 })
    }
    if (!finished.has(start)) enter(start)
    while (stack.length) {
      const top = stack.at(-1)!
      const event = followers.get(top.event)![top.next++]
      if (event === undefined) {
        finished.add(top.event)
        onPath.delete(top.event)
        path.pop()
        stack.pop()
      } else if (onPath.has(event)) {
        return [...path.slice(path.indexOf(event)), event]
      } else if (!finished.has(event)) {
        enter(event)
      }
    }
  }
  return null
}

export const wouldCreateCycle = (edges: readonly OrderEdge[], edge: OrderEdge): string[] | null =>
  findOrderCycle([...edges, edge])
