import type { ProjectLanguage } from '../../../shared/novel/index.ts'
import { comparableText } from '../../../shared/text/index.ts'
import type { ChapterPlace } from '../../novel/index.ts'
import { fillCopy, reviewCopyFor } from '../../prompts/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { readCharacterClaimsAtOrder, readEventAwarenessAtOrder } from '../../story/index.ts'

/** Main characters know thousands of things; a chapter speaks of few. */
const KNOWLEDGE_CAP = 20
const CRITICAL_UNKNOWN_CAP = 8

export interface KnowledgeEntry {
  text: string
  stance: string
  /** Null for what has always been so. */
  chapterOrder: number | null
}

export interface KnowledgeSlice {
  knowledge: KnowledgeEntry[]
  criticalUnknowns: string[]
}

/** What these characters know before a chapter, and what they can't know, as far as the chapter may touch on it. */
export function buildKnowledgeSlice(
  connection: Connection,
  {
    language,
    projectId,
    place: before,
    text,
  }: { language: ProjectLanguage; projectId: string; place: ChapterPlace; text: string },
  characterAssetIds: readonly string[],
): Map<string, KnowledgeSlice> {
  const copy = reviewCopyFor(language)
  const known = new Map(characterAssetIds.map((id) => [id, [] as KnowledgeEntry[]]))
  for (const claim of readCharacterClaimsAtOrder(connection, projectId, before, { characterAssetIds }))
    known.get(claim.characterAssetId)?.push({
      text: claim.claimText,
      stance: claim.stance,
      chapterOrder: claim.sourceChapterOrderIndex,
    })
  for (const event of readEventAwarenessAtOrder(connection, projectId, before, { characterAssetIds })) {
    const isAware = event.awareness === 'aware'
    known.get(event.characterAssetId)?.push({
      text: fillCopy(isAware ? copy.knowsOf : copy.knowsNotOf, { event: event.eventName }),
      stance: isAware ? 'believes' : 'unknown',
      chapterOrder: event.sourceChapterOrderIndex,
    })
  }
  const chosen = chooserFor(text)
  return new Map(
    [...known].map(([id, entries]) => [
      id,
      {
        knowledge: chosen(
          entries.filter(({ stance }) => stance !== 'unknown'),
          KNOWLEDGE_CAP,
        ),
        criticalUnknowns: chosen(
          entries.filter(({ stance }) => stance === 'unknown'),
          CRITICAL_UNKNOWN_CAP,
        ).map((entry) => entry.text),
      },
    ]),
  )
}

/** What a chapter may touch on. */
type Touched = Pick<KnowledgeEntry, 'text' | 'chapterOrder'>

const orderOf = ({ chapterOrder }: Touched): number => chapterOrder ?? 0
const byText = (one: Touched, other: Touched): number =>
  one.text < other.text ? -1 : Number(one.text > other.text)

/** First what shares most words with the chapter, then the newest; told in the order of the book. */
export function chooserFor(
  text: string,
): <Entry extends Touched>(entries: readonly Entry[], cap: number) => Entry[] {
  const spoken = wordsOf(text)
  const shared = new Map<string, number>()
  const weigh = ({ text: entry }: Touched): number => {
    let weight = shared.get(entry)
    if (weight === undefined) {
      weight = [...wordsOf(entry)].filter((word) => spoken.has(word)).length
      shared.set(entry, weight)
    }
    return weight
  }
  return (entries, cap) => {
    const chosen =
      entries.length <= cap
        ? [...entries]
        : entries
            .toSorted(
              (one, other) =>
                weigh(other) - weigh(one) || orderOf(other) - orderOf(one) || byText(one, other),
            )
            .slice(0, cap)
    return chosen.sort((one, other) => orderOf(one) - orderOf(other) || byText(one, other))
  }
}

/** Scripts without blanks between words, or words by their letters. */
const WORDS =
  /([\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Thai}ー]+)|[^\P{L}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Thai}]{2,}/gu

/** The different words of a text; where no blanks divide them, its pairs of characters. */
function wordsOf(text: string): Set<string> {
  const words = new Set<string>()
  for (const [word, undivided] of comparableText(text).matchAll(WORDS)) {
    if (!undivided) words.add(word)
    else for (let at = 1; at < undivided.length; at++) words.add(undivided.slice(at - 1, at + 1))
  }
  return words
}
