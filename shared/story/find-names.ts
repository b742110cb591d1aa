import { buildAhoCorasick, searchAhoCorasick } from '../lint/engine/automaton.ts'
import { isWholeWord, placesInGiven, unifySpelling } from '../text/index.ts'
import type { AssetNames } from './assets.ts'

interface Named {
  names: readonly string[]
}

/** Where a text names something of the story world. */
export interface Mention<Asset extends Named = AssetNames> {
  asset: Asset
  start: number
  end: number
}

/** A single character is found everywhere. */
const isLongEnough = (name: string): boolean => name.length > (name.codePointAt(0)! > 0xffff ? 2 : 1)

/** Finds names as they are written: Will is somebody, "will" is not. Of names that overlap the longest counts. */
export function createNameFinder<Asset extends Named = AssetNames>(
  assets: readonly Asset[],
): (text: string) => Mention<Asset>[] {
  const named = assets.flatMap((asset) =>
    asset.names
      .map((name) => ({ asset, name: unifySpelling(name) }))
      .filter(({ name }) => isLongEnough(name)),
  )
  const automaton = buildAhoCorasick(named.map(({ name }) => name))
  return (text) => {
    const unified = unifySpelling(text)
    const found = searchAhoCorasick(automaton, unified, (start, end) => isWholeWord(unified, start, end))
    if (found.length === 0) return []
    const placeInGiven = placesInGiven(text)
    const kept: typeof found = []
    for (const match of found.sort((one, other) => other.end - other.start - (one.end - one.start))) {
      if (kept.every(({ start, end }) => match.end <= start || match.start >= end)) kept.push(match)
    }
    return kept.map(({ termIndex, start, end }) => ({
      asset: named[termIndex]!.asset,
      start: placeInGiven(start),
      end: placeInGiven(end),
    }))
  }
}
