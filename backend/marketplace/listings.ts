/*
 * Keeps the skills that accounts share in the shared_skills table and reads them back as listings.
 * Sharing, updating and withdrawing name the account in the SQL itself, so an account changes its
 * own rows alone; counting a download and judging go by id and leave any check to the caller.
 * Reads go through one SELECT that joins the accounts for the author's name, and toListing unpacks
 * each row. A skill's texts lie as JSON in a single column, so one comparison in SQL decides
 * whether its version rises.
 */
import { randomInt } from 'node:crypto'
import type { Database } from 'better-sqlite3'

/** What its author can change of a shared skill. */
export interface SharedTexts {
  description: string
  bodyMarkdown: string
  targetAgents: string[]
  canAutoTrigger: boolean
  canCommand: boolean
  isStyle: boolean
  references: { name: string; description: string; bodyMarkdown: string }[]
}

export interface Listing extends SharedTexts {
  id: number
  accountId: string
  slug: string
  language: string
  author: string
  isAnonymous: boolean
  version: number
  review: 'approved' | 'pending' | 'rejected'
  rejectReason: string
  isTakenDown: boolean
  downloadCount: number
  /**
   * Set when the row is inserted. Neither an update nor a repeated share moves it, so a changed
   * skill keeps its place among the newest.
   */
  publishedAt: number
}

interface ListingRow {
  id: number
  account_id: string
  slug: string
  language: string
  author: string
  is_anonymous: number
  texts: string
  version: number
  review: Listing['review']
  reject_reason: string
  is_taken_down: number
  download_count: number
  published_at: number
}

/**
 * The JSON is spread first, so a column wins over a key of the same name in the texts. SQLite
 * keeps the flags as 0 or 1.
 */
const toListing = (row: ListingRow): Listing => ({
  ...(JSON.parse(row.texts) as SharedTexts),
  id: row.id,
  accountId: row.account_id,
  slug: row.slug,
  language: row.language,
  author: row.author,
  isAnonymous: row.is_anonymous === 1,
  version: row.version,
  review: row.review,
  rejectReason: row.reject_reason,
  isTakenDown: row.is_taken_down === 1,
  downloadCount: row.download_count,
  publishedAt: row.published_at,
})

/**
 * An inner join, so a listing whose account has no row is neither found nor counted. The author's
 * name is the present one, not the one at the time of sharing.
 */
const FROM = 'FROM shared_skills JOIN accounts ON accounts.id = account_id'
const SELECT = `SELECT shared_skills.*, accounts.display_name AS author ${FROM}`
/**
 * Both orders end with the id: rows that tie in the rest keep one order, and pages cut from it do
 * not repeat or skip them. The texts go into the SQL as they stand, so they have to be constants.
 */
const ORDERS = {
  downloads: 'download_count DESC, published_at DESC, shared_skills.id',
  newest: 'published_at DESC, shared_skills.id',
}

/** Every share is approved at once, since nobody reviews the skills of a local backend. */
export class Listings {
  readonly #db: Database
  readonly #now: () => number

  constructor(db: Database, now: () => number) {
    this.#db = db
    this.#now = now
  }

  /** The same key again changes the listing that it has made. */
  share(
    accountId: string,
    shared: { key: string; slug: string; language: string; isAnonymous: boolean; texts: SharedTexts },
  ): Listing {
    const { key, slug, language, isAnonymous, texts } = shared
    // One statement makes or changes the listing. On a conflict the row keeps its id, download
    // count, review and takedown, the new random id is dropped, and RETURNING gives the old one.
    // The comparison counts as 1 or 0: version 3 becomes 4 with other texts, but stays 3 when just
    // the slug changes.
    const id = this.#db
      .prepare(
        `INSERT INTO shared_skills (id, account_id, share_key, slug, language, is_anonymous, texts, published_at)
         VALUES (@id, @accountId, @key, @slug, @language, @isAnonymous, @texts, @now)
         ON CONFLICT (account_id, share_key) DO UPDATE SET
           version = version + (texts <> excluded.texts), slug = excluded.slug, language = excluded.language,
           is_anonymous = excluded.is_anonymous, texts = excluded.texts
         RETURNING id`,
      )
      .pluck()
      .get({
        // Whoever has installed a listing that is gone must never find another one in its place.
        id: randomInt(1, 2 ** 47),
        accountId,
        key,
        slug,
        language,
        isAnonymous: Number(isAnonymous),
        texts: JSON.stringify(texts),
        now: this.#now(),
      }) as number
    return this.find(id)!
  }

  /** Undefined when the account has no such listing. */
  update(accountId: string, id: number, texts: SharedTexts): Listing | undefined {
    // The right-hand sides see the row as it was, so the old texts are compared although the same
    // statement replaces them. It is the JSON text that counts: the same fields in another order
    // would raise the version.
    const { changes } = this.#db
      .prepare(
        `UPDATE shared_skills SET version = version + (texts <> @texts), texts = @texts
         WHERE id = @id AND account_id = @accountId`,
      )
      .run({ id, accountId, texts: JSON.stringify(texts) })
    // A matched row counts as changed even if its texts are the same, so saving without a
    // difference still answers the listing.
    return changes ? this.find(id) : undefined
  }

  /** What was taken down stays known, or whoever has installed it could use it again. */
  withdraw(accountId: string, id: number): void {
    this.#db
      .prepare('DELETE FROM shared_skills WHERE id = ? AND account_id = ? AND is_taken_down = 0')
      .run(id, accountId)
  }

  find(id: number): Listing | undefined {
    const row = this.#db.prepare(`${SELECT} WHERE shared_skills.id = ?`).get(id) as ListingRow | undefined
    return row && toListing(row)
  }

  ofAccount(accountId: string): Listing[] {
    const rows = this.#db.prepare(`${SELECT} WHERE account_id = ? ORDER BY ${ORDERS.newest}`).all(accountId)
    return (rows as ListingRow[]).map(toListing)
  }

  search(wanted: { language: string; search: string; sort: string; page: number; size: number }): {
    listings: Listing[]
    total: number
  } {
    const { language, search, sort, page, size } = wanted
    // The page and the count share this condition, so the total fits the pages. Unlike LIKE, instr
    // takes % and _ literally. Slug and description are joined by a space, so one search can span
    // the end of the one and the start of the other.
    const isWanted = `
      review = 'approved' AND is_taken_down = 0 AND @language IN ('', language)
      AND instr(lower(slug || ' ' || (texts ->> 'description')), lower(@search)) > 0`
    // Pages count from 1: page 3 of size 20 skips 40 rows. The sort only picks one of two
    // constants, and anything but "newest" means downloads.
    const rows = this.#db
      .prepare(
        `${SELECT} WHERE ${isWanted}
         ORDER BY ${sort === 'newest' ? ORDERS.newest : ORDERS.downloads} LIMIT @size OFFSET @offset`,
      )
      .all({ language, search, size, offset: (page - 1) * size }) as ListingRow[]
    const count = this.#db.prepare(`SELECT count(*) ${FROM} WHERE ${isWanted}`).pluck()
    return { listings: rows.map(toListing), total: count.get({ language, search }) as number }
  }

  countDownload(id: number): void {
    this.#db.prepare('UPDATE shared_skills SET download_count = download_count + 1 WHERE id = ?').run(id)
  }

  /** How a review ends, in tests. */
  judge(id: number, judged: Partial<Pick<Listing, 'review' | 'rejectReason' | 'isTakenDown'>>): void {
    // What is judged comes last and wins; fields left out are written back as they were.
    const { review, rejectReason, isTakenDown } = { ...this.find(id)!, ...judged }
    this.#db
      .prepare('UPDATE shared_skills SET review = ?, reject_reason = ?, is_taken_down = ? WHERE id = ?')
      .run(review, rejectReason, Number(isTakenDown), id)
  }
}
