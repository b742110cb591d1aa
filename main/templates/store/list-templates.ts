/*
 * Lists the templates that are not deleted, a page at a time, and keeps those whose words contain
 * the query. Rows are read one by one and filtered here instead of in SQL, because most of the
 * words sit inside JSON columns. Reading stops once a page is full and one more match is known to
 * follow. Each match is cut down to a summary, with its provenance if it has one.
 */
import { isRecord } from '../../../shared/json.ts'
import {
  NARRATIVE_ROLES,
  type TemplateContent,
  templateProductInventory,
  type TemplateSummary,
} from '../../../shared/templates/index.ts'
import { comparableText } from '../../../shared/text/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { contentOfRow, provenanceOfRow, TEMPLATE_ROWS, type TemplateRow } from './template-rows.ts'

/**
 * Counts the templates that fit the query, not the rows read.
 */
const USUAL_LIMIT = 30

/** The one changed last comes first. */
export function listTemplates(
  connection: Connection,
  { cursor, limit = USUAL_LIMIT, query = '' }: { cursor?: string; limit?: number; query?: string },
): { items: TemplateSummary[]; nextCursor: string | null } {
  const wanted = comparableText(query.trim())
  // Time and id are compared as a pair, so equal times lose nothing: with a and b both changed at
  // 7, b comes first and cursor b leaves a. A deleted template still works as a cursor, since its
  // row and its updated_at stay.
  const behind = cursor
    ? 'AND (updated_at, id) < (SELECT updated_at, id FROM templates WHERE id = @cursor)'
    : ''
  const rows = statement(
    connection,
    `${TEMPLATE_ROWS} WHERE deleted_at IS NULL ${behind} ORDER BY updated_at DESC, id DESC`,
  ).iterate(cursor ? { cursor } : {}) as IterableIterator<TemplateRow>
  const items: TemplateSummary[] = []
  // With a limit of 3, a fourth match ends the read and the third one's id becomes the cursor.
  // Exactly three matches run through to the end and give null.
  for (const row of rows) {
    const content = contentOfRow(row)
    const provenance = provenanceOfRow(row)
    // The book's title and author lie outside the content, so they are handed to the search
    // separately.
    const { bookTitle, bookAuthor } = provenance ?? {}
    if (wanted && !speaksOf([content, bookTitle, bookAuthor], wanted)) continue
    // One more than fits says that there is another page.
    if (items.length === limit) return { items, nextCursor: items.at(-1)!.id }
    items.push({ ...summaryOf(row, content), ...(provenance && { provenance }) })
  }
  return { items, nextCursor: null }
}

function summaryOf(
  { id, createdAt, updatedAt }: TemplateRow,
  { title, sections, structure }: TemplateContent,
): TemplateSummary {
  return {
    id,
    title,
    summary: structure?.summary ?? '',
    useCases: structure?.useCases ?? [],
    parameters: structure?.templateParameters ?? [],
    products: templateProductInventory(structure),
    sectionCount: sections.length,
    createdAt,
    updatedAt,
  }
}

/** Ids and kinds are no words of the author's. */
const NO_WORDS: ReadonlySet<unknown> = new Set([
  'id',
  'when',
  'kind',
  'category',
  'type',
  'key',
  'parameterKey',
  'targetIds',
  'dependsOn',
  'sectionId',
  'from',
  'to',
  'after',
  'skillId',
  'mechanismRole',
])

/**
 * A field whose whole value is one of these roles is skipped, whatever the field is called.
 */
const BEAT_ROLES: ReadonlySet<unknown> = new Set(NARRATIVE_ROLES)

/**
 * Walks down through arrays and records until a string contains the words. Field names are never
 * compared, so 'useCases' finds nothing by itself. The caller must already have put `wanted`
 * through comparableText, as is done here with each string.
 */
function speaksOf(value: unknown, wanted: string): boolean {
  if (typeof value === 'string') return comparableText(value).includes(wanted)
  if (Array.isArray(value)) return value.some((item) => speaksOf(item, wanted))
  return (
    isRecord(value) &&
    Object.entries(value).some(
      ([field, item]) => !NO_WORDS.has(field) && !BEAT_ROLES.has(item) && speaksOf(item, wanted),
    )
  )
}
