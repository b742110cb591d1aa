/*
 * Searches the documents of a conversation by title or text and returns one page of them. The
 * candidates come from one database read; their texts are read only when the title step yields
 * nothing for a query. Each family may first narrow its own documents, then the rest are read one
 * after another and their matches cut into excerpts. Model and author get separate hits, because a
 * document may be shown to its author as fields, not as its raw text.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { z } from 'zod'
import { isWholeWord } from '../../../shared/text/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { defineTool } from '../catalogue/tool.ts'
import { locatorFields } from './input.ts'
import { isIn, type LookedFor, lookForPhrase, lookForWords, readAlike } from './looked-for.ts'
import { meantDocuments, type NamedDocument } from './named.ts'

interface Hit {
  offset: number
  excerpt: string
}

interface FoundDocument extends NamedDocument {
  /**
   * Offsets count in the text as read. Documents found by title have no hits at all.
   */
  hits?: Hit[]
  /** What of them the author sees. */
  shownHits?: Hit[]
}

const MAX_HITS = 3
/**
 * With the longest hit an excerpt has at most 80 + 400 + 120 = 600 characters.
 */
const BEFORE_HIT = 80
const BEHIND_HIT = 120
/** Of a place whose words stand far apart. */
const LONGEST_HIT = 400
/** So many texts are read before whoever else waits has a turn. */
const READ_AT_ONCE = 50

/**
 * Finding shows nothing: only what was read can be changed. A model that finds nothing says that the book doesn't have it, so
 * the search goes on: in titles, then for the same words in texts, then for all of them in one paragraph.
 */
export const findDocuments = (scope: ToolScope) =>
  defineTool({
    description:
      'Find accessible documents by title or text. Filter by English kind, project, volume or chapter number. Returns original titles and read arguments; page with nextOffset.',
    input: z.strictObject({
      ...z.object(locatorFields(scope)).partial().shape,
      query: z.string().max(1000).optional(),
      in: z.enum(['title', 'text']).optional(),
      offset: z.int().min(0).optional(),
      limit: z.int().min(1).max(50).optional(),
    }),
    access: () => ({ mode: 'shared', reads: [['documents']] }),
    async run({ query = '', in: place = 'title', offset = 0, limit = 20, ...wanted }) {
      const documents = scope.database.read((connection) => meantDocuments(connection, scope, wanted))
      // With `in: 'text'` this stays empty, which sends the query straight on to the texts; titles
      // are not tried afterwards.
      const titled = !query || place === 'title' ? documents.filter(hasTitleWith(query)) : []
      let found: FoundDocument[] = titled
      for (const lookedFor of query ? [lookForPhrase(query), lookForWords(query)] : [])
        if (!found.length && lookedFor) found = await searchTexts(scope, documents, lookedFor)
      // Each page repeats the whole search. Of 45 matches, offset 20 with limit 20 gives 40 as the
      // next offset; offset 40 gives the last five and null.
      const page = found.slice(offset, offset + limit)
      const end = offset + page.length
      const hasMore = page.length > 0 && end < found.length
      const rest = { totalMatches: found.length, nextOffset: hasMore ? end : null, hasMore }
      return {
        items: page.map(({ family, path, locator, shownHits }) => ({
          title: locator.name,
          kind: locator.kind,
          read: locator,
          path,
          artifact: family.artifact?.({ path, locator }),
          hits: shownHits,
        })),
        ...rest,
        modelView: { items: page.map(({ locator, hits }) => ({ read: locator, hits })), ...rest },
      }
    },
  })

function hasTitleWith(query: string): (document: NamedDocument) => boolean {
  // Query and titles go through the same `readAlike`, or they could not be compared.
  const wanted = readAlike(query)
  return ({ locator: { name, section = '' } }) =>
    [name, section].some((title) => readAlike(title).includes(wanted))
}

async function searchTexts(
  scope: ToolScope,
  documents: readonly NamedDocument[],
  lookedFor: LookedFor,
): Promise<FoundDocument[]> {
  const found: FoundDocument[] = []
  for (const [index, document] of (await narrowed(scope, documents, lookedFor)).entries()) {
    // Awaiting a read that is already settled lets only microtasks run, so a real turn is given
    // before documents 0, 50, 100 and so on.
    if (index % READ_AT_ONCE === 0) await nextTurn()
    const { family, path } = document
    const { text } = await family.read(scope, path)
    const hits = hitsIn(text, lookedFor)
    if (!hits.length) continue
    const fields = family.shown?.(scope, path, text)
    // The raw text decides whether a document is found, so this may be empty for one that is. Here
    // the limit of three holds for each field, and offsets count within it.
    const shownHits = fields ? fields.flatMap(({ after = '' }) => hitsIn(after, lookedFor)) : hits
    found.push({ ...document, hits, shownHits })
  }
  return found
}

function hitsIn(text: string, lookedFor: LookedFor): Hit[] {
  const hits: Hit[] = []
  for (const { start, end } of lookedFor(text)) {
    const excerpt = surroundingsOf(text, start, Math.min(end, start + LONGEST_HIT))
    // `push` returns the new length, so the third hit ends the loop. The offset is that of the
    // match, not of its excerpt.
    if (hits.push({ offset: start, excerpt }) === MAX_HITS) break
  }
  return hits
}

/** In whole words. */
function surroundingsOf(text: string, from: number, to: number): string {
  let start = Math.max(0, from - BEFORE_HIT)
  let end = Math.min(text.length, to + BEHIND_HIT)
  // Both ends move inwards to a word boundary but stop at the match. For one from 200 to 205, the
  // start moves from 120 up to 200 at most, the end from 325 down to 205.
  while (start < from && !isWholeWord(text, start, start)) start += 1
  while (end > to && !isWholeWord(text, end, end)) end -= 1
  return text.slice(start, end)
}

async function narrowed(
  scope: ToolScope,
  documents: readonly NamedDocument[],
  lookedFor: LookedFor,
): Promise<NamedDocument[]> {
  const left: NamedDocument[] = []
  // Groups the documents by family, in the order in which each family first appears. What `narrow`
  // returns carries no family, so it is put back below.
  for (const family of new Set(documents.map((document) => document.family))) {
    const own = documents.filter((document) => document.family === family)
    const entries = (await family.narrow?.(scope, own, (text) => isIn(lookedFor, text))) ?? own
    left.push(...entries.map((entry) => ({ ...entry, family })))
  }
  return left
}
