interface AutomatonNode {
  /** By the next UTF-16 unit of the text. */
  next: Map<number, number>
  /** Where the search goes on when no term does with the next unit. */
  fail: number
  /** The terms that end here, the longest first. */
  outputs: number[]
}

/** Many terms, prepared to be looked for in one pass over a text. The first node is the root. */
export interface LexiconAutomaton {
  terms: readonly string[]
  nodes: readonly AutomatonNode[]
}

export interface LexiconMatch {
  termIndex: number
  start: number
  end: number
}

const newNode = (): AutomatonNode => ({ next: new Map(), fail: 0, outputs: [] })

/** An empty term is never found, and moves no other one's index. */
export function buildAhoCorasick(terms: readonly string[]): LexiconAutomaton {
  const nodes = [newNode()]
  for (const [index, term] of terms.entries()) {
    if (term === '') continue
    let at = 0
    for (let place = 0; place < term.length; place++) {
      const { next } = nodes[at]!
      const unit = term.charCodeAt(place)
      at = next.get(unit) ?? nodes.push(newNode()) - 1
      next.set(unit, at)
    }
    nodes[at]!.outputs.push(index)
  }
  const queue = [0]
  for (const parent of queue) {
    for (const [unit, child] of nodes[parent]!.next) {
      const fail = parent === 0 ? 0 : stepFrom(nodes, nodes[parent]!.fail, unit)
      nodes[child]!.fail = fail
      nodes[child]!.outputs.push(...nodes[fail]!.outputs)
      queue.push(child)
    }
  }
  return { terms, nodes }
}

function stepFrom(nodes: readonly AutomatonNode[], from: number, unit: number): number {
  for (let at = from; ; at = nodes[at]!.fail) {
    const next = nodes[at]!.next.get(unit)
    if (next !== undefined) return next
    if (at === 0) return 0
  }
}

/**
 * Where the terms stand, from the first place to the last. Of two that begin together the longer one counts, and one inside
 * of another doesn't; they may overlap. `accepts` decides before that, so that a word which is none hides no other.
 */
export function searchAhoCorasick(
  { terms, nodes }: LexiconAutomaton,
  text: string,
  accepts: (start: number, end: number) => boolean = () => true,
): LexiconMatch[] {
  const matches: LexiconMatch[] = []
  let at = 0
  for (let place = 0; place < text.length; place++) {
    at = stepFrom(nodes, at, text.charCodeAt(place))
    for (const termIndex of nodes[at]!.outputs) {
      const [start, end] = [place + 1 - terms[termIndex]!.length, place + 1]
      if (accepts(start, end)) matches.push({ termIndex, start, end })
    }
  }
  let coveredEnd = -1
  return matches
    .sort((one, other) => one.start - other.start || other.end - one.end)
    .filter(({ end }) => {
      if (end <= coveredEnd) return false
      coveredEnd = end
      return true
    })
}
