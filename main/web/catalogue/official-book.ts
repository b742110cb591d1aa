import { z } from 'zod'
import type { BookCoverMessage, OfficialBookMessage } from '../../../proto/index.ts'
import {
  type BookCoverReference,
  type OfficialBook,
  readingScopeSchema,
} from '../../../shared/research/index.ts'
import { LANGUAGES } from '../../../shared/text/index.ts'

/** Where a book can be read. */
export const bookAddress = z.url({ protocol: /^https$/ })
export const publishedTime = z.iso.datetime({ offset: true })

const pixels = z.int().min(1).max(1200)
const coverSchema = z.object({
  assetId: z.uuid(),
  coverRevision: z.int().min(0),
  width: pixels,
  height: pixels,
}) satisfies z.ZodType<BookCoverReference>

const bookSchema = z.object({
  bookId: z.uuid(),
  pairId: z.uuid(),
  title: z.string().min(1),
  author: z.string(),
  publishedAt: publishedTime,
  reportLanguage: z.enum(LANGUAGES),
  researchFocus: z.string(),
  tags: z.array(z.string()),
  scope: readingScopeSchema,
  sourceUrl: bookAddress.nullable(),
})

export const officialTemplateSchema = z.object({
  title: z.string().min(1),
  description: z.string(),
  sourceDisplay: z.string(),
  language: z.enum(LANGUAGES),
  sectionCount: z.int().min(0),
  contentHash: z.string().regex(/^[0-9a-f]{64}$/),
})

/** Null for a book without a picture. Throws where the picture is none that could be shown. */
export const mapCover = (cover: BookCoverMessage | undefined): BookCoverReference | null =>
  cover ? coverSchema.parse({ ...cover, coverRevision: Number(cover.coverRevision) }) : null

/** Throws on whatever is not as it should be: only whole records get among the author's own data. */
export function mapOfficialBook(message: OfficialBookMessage): OfficialBook {
  const book = bookSchema.parse({ ...message, sourceUrl: message.sourceUrl || null })
  return {
    ...book,
    cover: mapCover(message.cover),
    genre: message.genre || null,
    template: { id: book.pairId, ...officialTemplateSchema.parse(message.template) },
  }
}
