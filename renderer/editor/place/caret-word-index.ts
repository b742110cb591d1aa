import { localWordCount } from '../../../shared/text/index.ts'

/** The words of every block, counted once and again only where something changed. */
export interface CaretBlockIndex {
  order: readonly string[]
  indexByKey: ReadonlyMap<string, number>
  wordCounts: number[]
  /** The words before each block. */
  prefixWordCounts: number[]
  /** The keys of the blocks that changed since they were counted. */
  dirty: Set<string>
}

export interface BlockReader {
  readBlockKeys: () => readonly string[]
  readBlockText: (key: string) => string
}

export const createCaretBlockIndex = (): CaretBlockIndex => ({
  order: [],
  indexByKey: new Map(),
  wordCounts: [],
  prefixWordCounts: [],
  dirty: new Set(),
})

/** How many words stand before the caret; undefined for a block that is not in the chapter. */
export function resolveCaretWordIndex(
  cache: CaretBlockIndex,
  blockKey: string,
  textBeforeCaret: string,
  reader: BlockReader,
): number | undefined {
  updateBlockIndex(cache, reader)
  const index = cache.indexByKey.get(blockKey)
  if (index === undefined) return undefined
  return (cache.prefixWordCounts[index] ?? 0) + localWordCount(textBeforeCaret)
}

/** The words of the whole chapter. */
export function countWords(cache: CaretBlockIndex, reader: BlockReader): number {
  updateBlockIndex(cache, reader)
  return (cache.prefixWordCounts.at(-1) ?? 0) + (cache.wordCounts.at(-1) ?? 0)
}

function updateBlockIndex(cache: CaretBlockIndex, reader: BlockReader): void {
  const keys = reader.readBlockKeys()
  if (keys !== cache.order && !isSameOrder(keys, cache.order)) {
    rebuildCaretBlockIndex(cache, keys, reader)
    return
  }
  let hasChanged = false
  for (const key of cache.dirty) {
    const index = cache.indexByKey.get(key)
    if (index === undefined) continue
    const count = localWordCount(reader.readBlockText(key))
    if (count !== cache.wordCounts[index]) hasChanged = true
    cache.wordCounts[index] = count
  }
  cache.dirty.clear()
  if (hasChanged) addUp(cache)
}

/** Blocks that are still there and have not changed keep their counts: a new paragraph costs one count. */
function rebuildCaretBlockIndex(cache: CaretBlockIndex, keys: readonly string[], reader: BlockReader): void {
  const known = (key: string) => {
    const index = cache.dirty.has(key) ? undefined : cache.indexByKey.get(key)
    return index === undefined ? undefined : cache.wordCounts[index]
  }
  cache.wordCounts = keys.map((key) => known(key) ?? localWordCount(reader.readBlockText(key)))
  cache.order = keys
  cache.indexByKey = new Map(keys.map((key, index) => [key, index]))
  cache.dirty.clear()
  addUp(cache)
}

function addUp(cache: CaretBlockIndex): void {
  let sum = 0
  cache.prefixWordCounts = cache.wordCounts.map((count) => {
    sum += count
    return sum - count
  })
}

const isSameOrder = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((key, index) => key === other[index])
