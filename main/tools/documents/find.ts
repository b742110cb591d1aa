import { setImmediate as nextTurn } from 'node:timers/promises'
import { z } from 'zod'
import { comparableText, isWholeWord } from '../../../shared/text/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { defineTool } from '../catalogue/tool.ts'
import { locatorFields } from './input.ts'
import { type NamedDocument, namedDocuments } from './named.ts'

interface Hit {
  offset: number
  excerpt: string
}

const MAX_HITS = 3
const BEFORE_HIT = 80
const BEHIND_HIT = 120
/** So many texts are read before whoever else waits has a turn. */
const READ_AT_ONCE = 50

/** Finding shows nothing: only what was read can be changed. */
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
      const documents = scope.database.read((connection) => namedDocuments(connection, scope, wanted))
      const found =
        query && place === 'text'
          ? await searchTexts(scope, documents, query)
          : documents
              .filter(hasTitleWith(query))
              .map((document) => ({ ...document, hits: undefined, shownHits: undefined }))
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
  const wanted = comparableText(query.trim())
  return ({ locator: { name, section = '' } }) =>
    comparableText(name).includes(wanted) || comparableText(section).includes(wanted)
}

async function searchTexts(scope: ToolScope, documents: readonly NamedDocument[], query: string) {
  const pattern = new RegExp(query.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&'), 'giu')
  const found: (NamedDocument & { hits: Hit[]; shownHits: Hit[] })[] = []
  for (const [index, document] of (await narrowed(scope, documents, pattern)).entries()) {
    if (index % READ_AT_ONCE === 0) await nextTurn()
    const { family, path } = document
    const { text } = await family.read(scope, path)
    const hits = hitsIn(text, pattern)
    if (!hits.length) continue
    const fields = family.shown?.(scope, path, text)
    const shownHits = fields ? fields.flatMap(({ after = '' }) => hitsIn(after, pattern)) : hits
    found.push({ ...document, hits, shownHits })
  }
  return found
}

function hitsIn(text: string, pattern: RegExp): Hit[] {
  const hits: Hit[] = []
  for (const { index, 0: match } of text.matchAll(pattern)) {
    const excerpt = surroundingsOf(text, index, index + match.length)
    if (hits.push({ offset: index, excerpt }) === MAX_HITS) break
  }
  return hits
}

/** In whole words. */
function surroundingsOf(text: string, from: number, to: number): string {
  let start = Math.max(0, from - BEFORE_HIT)
  let end = Math.min(text.length, to + BEHIND_HIT)
  while (start < from && !isWholeWord(text, start, start)) start += 1
  while (end > to && !isWholeWord(text, end, end)) end -= 1
  return text.slice(start, end)
}

async function narrowed(
  scope: ToolScope,
  documents: readonly NamedDocument[],
  pattern: RegExp,
): Promise<NamedDocument[]> {
  const left: NamedDocument[] = []
  for (const family of new Set(documents.map((document) => document.family))) {
    const own = documents.filter((document) => document.family === family)
    const entries = (await family.narrow?.(scope, own, pattern)) ?? own
    left.push(...entries.map((entry) => ({ ...entry, family })))
  }
  return left
}
