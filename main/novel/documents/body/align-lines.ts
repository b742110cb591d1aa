/**
 * Finds the lines that two texts share, as pairs of positions in rising order. Between equal ends it holds on
 * to lines that stand once in either text; those tell for certain what has moved where.
 */
export function alignLines(before: readonly string[], after: readonly string[]): [number, number][] {
  const pairs: [number, number][] = []
  align(0, before.length, 0, after.length)
  return pairs

  function align(fromBefore: number, toBefore: number, fromAfter: number, toAfter: number): void {
    let [start, startAfter, end, endAfter] = [fromBefore, fromAfter, toBefore, toAfter]
    while (start < end && startAfter < endAfter && before[start] === after[startAfter]) {
      pairs.push([start++, startAfter++])
    }
    while (end > start && endAfter > startAfter && before[end - 1] === after[endAfter - 1]) {
      end--
      endAfter--
    }
    const anchors = sharedOnce(start, end, startAfter, endAfter)
    for (const [anchor, anchorAfter] of anchors) {
      align(start, anchor, startAfter, anchorAfter)
      pairs.push([anchor, anchorAfter])
      start = anchor + 1
      startAfter = anchorAfter + 1
    }
    if (anchors.length > 0) align(start, end, startAfter, endAfter)
    for (; end < toBefore; end++, endAfter++) pairs.push([end, endAfter])
  }

  function sharedOnce(start: number, end: number, startAfter: number, endAfter: number): [number, number][] {
    const positions = onlyPositions(before, start, end)
    const shared: [number, number][] = []
    for (const [line, positionAfter] of onlyPositions(after, startAfter, endAfter)) {
      const position = positions.get(line)
      if (position !== undefined && position >= 0 && positionAfter >= 0)
        shared.push([position, positionAfter])
    }
    return longestRising(shared.sort(([, one], [, other]) => one - other))
  }
}

/** Where each line stands; -1 for one that stands there more than once. */
function onlyPositions(lines: readonly string[], from: number, to: number): Map<string, number> {
  const positions = new Map<string, number>()
  for (let at = from; at < to; at++) {
    const line = lines[at] ?? ''
    positions.set(line, positions.has(line) ? -1 : at)
  }
  return positions
}

/** The longest run of pairs whose first positions rise as well. */
function longestRising(pairs: readonly [number, number][]): [number, number][] {
  const ends: number[] = []
  const previous: number[] = []
  for (const [index, [position]] of pairs.entries()) {
    let low = 0
    let high = ends.length
    while (low < high) {
      const middle = (low + high) >> 1
      if ((pairs[ends[middle] ?? 0]?.[0] ?? 0) < position) low = middle + 1
      else high = middle
    }
    previous[index] = ends[low - 1] ?? -1
    ends[low] = index
  }
  const rising: [number, number][] = []
  for (let index = ends.at(-1) ?? -1; index >= 0; index = previous[index] ?? -1) {
    const pair = pairs[index]
    if (pair) rising.unshift(pair)
  }
  return rising
}
