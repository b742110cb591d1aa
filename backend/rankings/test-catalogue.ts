import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'

/** The same id for the same kind and number, in every test. */
export const idOf = (kind: 'book' | 'cover' | 'snapshot', number: number): string =>
  `${{ book: 'b00c', cover: 'c0fe', snapshot: '5a9e' }[kind]}0000-0000-4000-8000-${String(number).padStart(12, '0')}`

interface ChartOnPaper {
  id: string
  name?: string
  platform?: string
  language?: string
  /** Of its first book; the next ones follow. */
  firstBook?: number
  /** The newest has the highest. */
  snapshot?: number
  /** What differs in an entry, by rank. */
  entries?: Record<number, object>
  /** How many books it has. */
  length?: number
}

/** A folder with charts for the local backend. Every tenth book is without a picture. */
export class TestCatalogue {
  readonly folder: string

  constructor(folder: string) {
    this.folder = folder
    for (const part of ['charts', 'covers']) mkdirSync(join(folder, part), { recursive: true })
  }

  /** Takes the place of the chart's earlier snapshot. */
  async publish({
    id,
    name = 'Most read',
    platform = 'harbour',
    language = 'en-US',
    firstBook = 1,
    snapshot = 1,
    entries = {},
    length = 50,
  }: ChartOnPaper): Promise<void> {
    const books = Array.from({ length }, (_, index) => firstBook + index)
    const ranking = {
      chart: { id, name, platform, language, url: `https://${platform}.example/${id}` },
      snapshot: {
        id: idOf('snapshot', snapshot),
        publishedAt: '2026-12-30T04:00:00Z',
        freshness: 'fresh',
        batch: {
          period: '2026-12-23/2026-12-29',
          capturedAt: '2026-12-29T22:00:00+08:00',
          entries: books.map((book, index) => ({
            rank: index + 1,
            bookId: idOf('book', book),
            title: `Book ${book}`,
            author: `Author ${book}`,
            synopsis: `What happens in book ${book}.`,
            category: 'Mystery',
            url: `https://${platform}.example/books/${book}`,
            ...(hasCover(book) && { cover: coverOf(book) }),
            ...entries[index + 1],
          })),
        },
      },
    }
    writeFileSync(this.#chart(id), JSON.stringify(ranking))
    await Promise.all(books.filter(hasCover).map((book) => this.draw(book)))
  }

  withdraw(id: string): void {
    rmSync(this.#chart(id))
  }

  async draw(book: number): Promise<void> {
    const background = `hsl(${(book * 47) % 360} 40% 45%)`
    const picture = sharp({ create: { ...SIZE, channels: 3, background } }).jpeg()
    writeFileSync(join(this.folder, 'covers', `${idOf('cover', book)}-1-thumb.jpg`), await picture.toBuffer())
  }

  #chart(id: string): string {
    return join(this.folder, 'charts', `${id}.json`)
  }
}

const SIZE = { width: 120, height: 180 }
const hasCover = (book: number) => book % 10 !== 0
const coverOf = (book: number) => ({ assetId: idOf('cover', book), coverRevision: '1', ...SIZE })
