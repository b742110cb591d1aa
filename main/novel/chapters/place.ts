/**
 * Where a chapter stands in its novel: by its number, then by its age, then by its id. Two computers can each write a
 * chapter 12, so the number alone never says which one is first. Whoever orders or compares chapters does it with this.
 */
export interface ChapterPlace {
  orderIndex: number
  createdAt: number
  id: string
}

/** Before every chapter of this number. */
export const placeOfNumber = (orderIndex: number): ChapterPlace => ({ orderIndex, createdAt: 0, id: '' })

/** Before all chapters. What holds there has always held. */
export const BEGINNING = placeOfNumber(0)

/** Behind a chapter and before the next one: before it lies all that the chapter itself tells. */
export const placeBehind = (place: ChapterPlace): ChapterPlace => ({ ...place, id: `${place.id} ` })

/** Negative when the first chapter comes before the second. */
export const comparePlaces = (one: ChapterPlace, other: ChapterPlace): number =>
  one.orderIndex - other.orderIndex ||
  one.createdAt - other.createdAt ||
  // As SQLite compares texts, not as a language does.
  (one.id < other.id ? -1 : Number(one.id > other.id))

/** For `SELECT`, beside what else is read of a chapter: the columns of a `ChapterPlace`. */
export const placeColumns = (chapters: string): string =>
  `${chapters}.order_index AS orderIndex, ${chapters}.created_at AS createdAt, ${chapters}.id`

/** For `ORDER BY`, and for comparing two chapters of one query as row values: `(${placeOf('a')}) < (${placeOf('b')})`. */
export const placeOf = (chapters: string): string =>
  `${chapters}.order_index, ${chapters}.created_at, ${chapters}.id`

/** For `ORDER BY`, from the last chapter to the first. */
export const latestFirst = (chapters: string): string =>
  `${chapters}.order_index DESC, ${chapters}.created_at DESC, ${chapters}.id DESC`

/** For `WHERE`: chapters before a place, which `beforePlace` puts among the parameters. */
export const isBefore = (chapters: string): string =>
  `(${placeOf(chapters)}) < (@beforeOrder, @beforeTime, @beforeId)`

export const beforePlace = ({ orderIndex, createdAt, id }: ChapterPlace) => ({
  beforeOrder: orderIndex,
  beforeTime: createdAt,
  beforeId: id,
})
