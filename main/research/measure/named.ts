/*
 * Counts how often each person and term of a report is named, where this happens first, and which
 * people share a paragraph. The tallies live between calls: count() has to be called for the units
 * in reading order, or the first place found would not be the first in the book, and result()
 * after the last of them.
 */
import {
  type ResearchAnalysis,
  type ResearchReportStatistics,
  spellingsOf,
} from '../../../shared/research/index.ts'
import { createNameFinder } from '../../../shared/story/find-names.ts'
import { proseLength } from './paragraphs.ts'
import { share } from './quotations.ts'

type Entity = NonNullable<ResearchReportStatistics['entities']>[number]
type Tie = NonNullable<ResearchReportStatistics['ties']>[number]

const MOST_ENTITIES = 48
const MOST_TIES = 160

/**
 * Counts the people and terms of a report paragraph by paragraph. A heroine called Grace has nothing of "grace": names count as
 * they are written. A term may also begin a sentence.
 */
export function createNameCounter(
  { cast = [], terms = [] }: Pick<ResearchAnalysis, 'cast' | 'terms'>,
  units: number,
) {
  const taken = new Set<string>()
  // The first to claim a spelling keeps it, and the cast comes before the terms: a term spelled
  // like a person's alias is left without that spelling.
  const own = (names: readonly string[]) =>
    names.filter((name) => !taken.has(name) && Boolean(taken.add(name)))
  const entities = [
    ...cast.map(({ name, aliases = [] }) => ({
      name,
      kind: 'cast' as const,
      names: own([name, ...aliases]),
    })),
    ...terms.map(({ term }) => ({
      name: term,
      kind: 'term' as const,
      names: own(spellingsOf(term)),
    })),
  ].map((entity): Entity & { names: string[] } => ({ ...entity, mentions: Array<number>(units).fill(0) }))
  const find = createNameFinder(entities)
  const ties = new Map<string, Tie>()
  return {
    count(unit: number, paragraphs: readonly string[], characters: number): void {
      let before = 0
      for (const paragraph of paragraphs) {
        const present = new Set<string>()
        for (const { asset: entity, start } of find(paragraph).sort(
          (one, other) => one.start - other.start,
        )) {
          entity.mentions[unit]! += 1
          // The hits come sorted by their start, so the earliest one sets this and later ones
          // leave it alone.
          entity.first ??= {
            unit,
            at: share(before + paragraph.slice(0, start).replace(/\s+/g, '').length, characters),
          }
          if (entity.kind === 'cast') present.add(entity.name)
        }
        // Sorted, so that Grace with Lee and Lee with Grace share one key. As present is a set, a
        // pair counts once in a paragraph, however often both are named.
        const names = [...present].sort()
        names.forEach((a, at) => {
          for (const b of names.slice(at + 1)) {
            const key = JSON.stringify([a, b])
            const tie = ties.get(key) ?? { a, b, paragraphs: 0 }
            ties.set(key, { ...tie, paragraphs: tie.paragraphs + 1 })
          }
        })
        // Blanks are left out here as they are in characters, or the share would be wrong.
        before += proseLength(paragraph)
      }
    },
    // Entities without a mention go before the cut, so they take no place from others.
    result: (): Pick<ResearchReportStatistics, 'entities' | 'ties'> => ({
      ...(entities.length > 0 && {
        entities: entities
          .filter(({ mentions }) => mentions.some((count) => count > 0))
          .slice(0, MOST_ENTITIES)
          .map(({ names: _names, ...entity }) => entity),
      }),
      ...(ties.size > 0 && {
        ties: [...ties.values()].sort((one, other) => other.paragraphs - one.paragraphs).slice(0, MOST_TIES),
      }),
    }),
  }
}
