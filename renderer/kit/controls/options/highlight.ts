import { isOptionDisabled, type OptionData } from './options.ts'

// How the highlight moves through the rows of an open list. It stops at both ends.

/** The rows that can be highlighted, ascending. */
export function getEnabledIndices(options: readonly OptionData[]): number[] {
  return options.flatMap((option, index) => (isOptionDisabled(option) ? [] : [index]))
}

/** While somebody searches: the only match that can be chosen, which Enter takes without an arrow key. −1 for none. */
export function findOnlyMatch(matches: readonly OptionData[], query: string, firstIndex = 0): number {
  const enabled = query === '' ? [] : getEnabledIndices(matches).filter((index) => index >= firstIndex)
  return enabled.length === 1 ? enabled[0]! : -1
}

/** Where a key leads from the highlighted row; nothing when it is no key that moves. */
export function moveHighlight(
  key: string,
  highlighted: number,
  enabled: readonly number[],
): number | undefined {
  const place = enabled.indexOf(highlighted)
  const isOnRow = place !== -1
  const rowAt = (index: number) => enabled[index] ?? highlighted
  switch (key) {
    case 'ArrowDown':
      return rowAt(isOnRow ? Math.min(place + 1, enabled.length - 1) : 0)
    case 'ArrowUp':
      return rowAt(isOnRow ? Math.max(place - 1, 0) : 0)
    case 'Home':
    case 'PageUp':
      return rowAt(0)
    case 'End':
    case 'PageDown':
      return rowAt(enabled.length - 1)
    default:
      return undefined
  }
}
