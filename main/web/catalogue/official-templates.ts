/*
 * Offers published templates from two sources as one list: those that come with official books,
 * taken from the directory, and designs, which are fetched in one request and cached under their
 * own key. Listing chooses by language and cuts the result into pages. Reading a single one looks
 * among the designs first, and opens a book's pair when no design has the id.
 */
import type { OfficialDesignMessage } from '../../../proto/index.ts'
import type {
  OfficialTemplateDetail,
  OfficialTemplateResult,
  OfficialTemplateSummary,
} from '../../../shared/templates/index.ts'
import { type LocalDatabase, warnErrorMetadata } from '../../runtime/index.ts'
import { readCachedCatalogue, storedCatalogue } from './cached.ts'
import { askCatalogue } from './client.ts'
import { listOfficialBooks } from './directory.ts'
import { officialTemplateSchema } from './official-book.ts'
import { checkedTemplate, readOfficialPair } from './pairs.ts'

// Templates that the program's maker has published: those made of books, and designs of their own.

const PAGE_SIZE = 30

interface Design extends OfficialTemplateDetail {
  /** The same in every language. */
  name: string
}

/**
 * The summary is checked first because the template's JSON is then checked against it. If either
 * check throws, fetchDesigns puts null in the design's place.
 */
function mapDesign({ id, name, template, templateJson }: OfficialDesignMessage): Design {
  const summary = officialTemplateSchema.parse(template)
  return { id, name, ...summary, ...checkedTemplate(templateJson, summary) }
}

const KEY = 'designs'

async function readDesigns(database: LocalDatabase): Promise<Design[]> {
  const designs = await readCachedCatalogue({
    database,
    key: KEY,
    fetch: fetchDesigns,
    // The nulls are stored along with the designs, so that a list with gaps can be told from a
    // whole one; they are taken out on return.
    find: (connection) =>
      storedCatalogue<(Design | null)[]>(connection, KEY, (stored) => stored.includes(null)),
  })
  return designs.filter((design) => design !== null)
}

/** With null for each that can't be read. */
async function fetchDesigns(): Promise<(Design | null)[]> {
  const { designs } = await askCatalogue((catalogue, options) => catalogue.listOfficialDesigns({}, options))
  return designs.map((design) => {
    try {
      return mapDesign(design)
    } catch (error) {
      warnErrorMetadata('[web] An official template is left out', error, { ids: { template: design.id } })
      return null
    }
  })
}

/** Of what there is in several languages, only the author's. */
export async function readOfficialTemplates(
  database: LocalDatabase,
  { locale, cursor }: { locale: string; cursor?: string },
): Promise<{ templates: OfficialTemplateSummary[]; nextCursor: string | null }> {
  // listOfficialBooks answers a failure with an empty list, so designs can still be shown when the
  // books can't be had.
  const [designs, { books }] = await Promise.all([readDesigns(database), listOfficialBooks(database)])
  const all = [
    ...books.map(({ bookId, template }) => ({ origin: bookId, template })),
    ...designs.map(({ name, sections: _sections, structure: _structure, ...template }) => ({
      origin: name,
      template,
    })),
  ]
  // Versions of one template share an origin: the book's id, or the design's name. For en-US, an
  // origin with en-US and zh-CN shows just the first, while one in zh-CN alone is still shown.
  const inLocale = new Set(
    all.flatMap(({ origin, template }) => (template.language === locale ? origin : [])),
  )
  const templates = all
    .filter(({ origin, template }) => template.language === locale || !inLocale.has(origin))
    .map(({ template }) => template)
  // The cursor is an offset written as text. Of 70 templates, pages start at 0, 30 and 60, and the
  // last has no next because 90 isn't below 70. Text that is no number starts at 0.
  const start = Number(cursor ?? 0) || 0
  const end = start + PAGE_SIZE
  return {
    templates: templates.slice(start, end),
    nextCursor: end < templates.length ? String(end) : null,
  }
}

export async function readOfficialTemplate(
  database: LocalDatabase,
  id: string,
): Promise<OfficialTemplateResult> {
  const design = (await readDesigns(database)).find((one) => one.id === id)
  if (design) return { status: 'available', template: design }
  const { books } = await listOfficialBooks(database)
  // A book's template goes by the id of its pair, not by that of the book.
  const book = books.find(({ pairId }) => pairId === id)
  if (!book) return { status: 'unavailable' }
  return { status: 'available', template: (await readOfficialPair(database, book)).template }
}
