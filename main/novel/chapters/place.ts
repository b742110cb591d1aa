/**
 * Where a chapter stands in its novel: by its number, then by its age, then by its id. Two computers can each write a
 * chapter 12, so the number alone never says which one is first. Whoever orders or compares chapters does it with this.
 */
export interface ChapterPlace {
  orderIndex: number
  createdAt: number
  id: string
}

/** For `ORDER BY`, and for comparing two chapters of one query as row values: `(${placeOf('a')}) < (${placeOf('b')})`. */
export const placeOf = (chapters: string): string =>
  `${chapters}.order_index, ${chapters}.created_at, ${chapters}.id`

/** Negative when the first chapter comes before the second. */
export const comparePlaces = (one: ChapterPlace, other: ChapterPlace): number =>
  one.orderIndex - other.orderIndex ||
  one.createdAt - other.createdAt ||
  // As SQLite compares texts, not as a language does.
  (one.id < other.id ? -1 : Number(one.id > other.id))
