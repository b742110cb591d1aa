import { type ChapterPlace, comparePlaces, placeColumns } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { HOLDS_TEXT } from './anchors.ts'

// How records become what holds at a chapter. Every family of the ledger is read through these functions, so that
// all of them agree on which records count and which one has the last word.

/** What each record of the ledger has, whatever it tells. */
export interface LedgerRow {
  id: string
  /** Null for what holds from the beginning. */
  sourceChapterId: string | null
  createdAt: number
}

interface SourceChapterPlace extends ChapterPlace {
  title: string
  holdsText: number
}

/** Where the live chapters of a novel stand, as far as somebody has asked. */
export type ChapterPlaces = ReadonlyMap<string, SourceChapterPlace>

const PLACES = `
  SELECT ${placeColumns('chapters')}, title, ${HOLDS_TEXT} AS holdsText FROM chapters
  WHERE project_id = ? AND deleted_at IS NULL`

/** From so many records on, reading all chapters at once beats looking one up for each. */
const MANY = 200

/** Where the chapters stand that these records come from. A join would ask for the same chapter again and again. */
export function readChapterPlaces(
  connection: Connection,
  projectId: string,
  rows: readonly LedgerRow[],
): ChapterPlaces {
  const read = () => {
    if (rows.length >= MANY) return statement(connection, PLACES).all(projectId)
    const find = statement(connection, `${PLACES} AND id = ?`)
    const ids = new Set(rows.map(({ sourceChapterId }) => sourceChapterId))
    return [...ids].flatMap((id) => find.get(projectId, id) ?? [])
  }
  return new Map((read() as SourceChapterPlace[]).map((place) => [place.id, place]))
}

export interface Reading {
  /**
   * Records of chapters from this place on don't count yet. At the entry of a chapter it is the chapter's own place, at an
   * anchor the one behind it. Absent, the whole book counts.
   */
  before?: ChapterPlace
  /** Whether the records of a chapter without text wait until it has some again. */
  needsText?: boolean
}

/** The records that count, in the order in which the book tells them: timeless ones, then chapter by chapter. */
export function inStoryOrder<Row extends LedgerRow>(
  places: ChapterPlaces,
  rows: readonly Row[],
  { before, needsText = false }: Reading = {},
): Row[] {
  const timeless: Row[] = []
  const byChapter = new Map<SourceChapterPlace, Row[]>()
  for (const row of rows) {
    if (row.sourceChapterId === null) {
      timeless.push(row)
      continue
    }
    const place = places.get(row.sourceChapterId)
    if (!place || (before && comparePlaces(place, before) >= 0) || (needsText && !place.holdsText)) continue
    const ofChapter = byChapter.get(place)
    if (ofChapter) ofChapter.push(row)
    else byChapter.set(place, [row])
  }
  const chapters = [...byChapter].sort(([one], [other]) => comparePlaces(one, other))
  return [timeless, ...chapters.map(([, ofChapter]) => ofChapter)].flatMap((group) => group.sort(byAge))
}

/**
 * What holds of the records that were found, and where their chapters stand: the last record of each key, unless it
 * cleared the key.
 */
export function foldRecords<Row extends LedgerRow & { action?: string }>(
  connection: Connection,
  projectId: string,
  rows: readonly Row[],
  keyOf: (row: Row) => string,
  reading: Reading = {},
): { holding: Row[]; places: ChapterPlaces } {
  const places = readChapterPlaces(connection, projectId, rows)
  const holding = new Map<string, Row>()
  for (const row of inStoryOrder(places, rows, reading)) {
    if (row.action === 'clear') holding.delete(keyOf(row))
    else holding.set(keyOf(row), row)
  }
  return { holding: [...holding.values()], places }
}

function byAge(one: LedgerRow, other: LedgerRow): number {
  return one.createdAt - other.createdAt || (one.id < other.id ? -1 : 1)
}
