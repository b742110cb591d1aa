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

interface ChapterPlace {
  title: string
  orderIndex: number
  holdsText: number
}

/** Where the live chapters of a novel stand, as far as somebody has asked. */
type ChapterPlaces = ReadonlyMap<string, ChapterPlace>

const PLACES = `
  SELECT id, title, order_index AS orderIndex, ${HOLDS_TEXT} AS holdsText FROM chapters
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
  return new Map((read() as (ChapterPlace & { id: string })[]).map((place) => [place.id, place]))
}

export interface Reading {
  /**
   * Records of this chapter and later ones don't count yet. At the entry of a chapter it is the chapter's own
   * place, at an anchor the next one. Absent, the whole book counts.
   */
  maxExclusiveOrder?: number
  /** Whether the records of a chapter without text wait until it has some again. */
  needsText?: boolean
}

/** The records that count, in the order in which the book tells them: timeless ones, then chapter by chapter. */
export function inStoryOrder<Row extends LedgerRow>(
  places: ChapterPlaces,
  rows: readonly Row[],
  { maxExclusiveOrder = Infinity, needsText = false }: Reading = {},
): Row[] {
  const timeless: Row[] = []
  const byOrder = new Map<number, Row[]>()
  for (const row of rows) {
    if (row.sourceChapterId === null) {
      timeless.push(row)
      continue
    }
    const place = places.get(row.sourceChapterId)
    if (!place || place.orderIndex >= maxExclusiveOrder || (needsText && !place.holdsText)) continue
    const sameOrder = byOrder.get(place.orderIndex)
    if (sameOrder) sameOrder.push(row)
    else byOrder.set(place.orderIndex, [row])
  }
  const orders = [...byOrder.keys()].sort((one, other) => one - other)
  return [timeless, ...orders.map((order) => byOrder.get(order)!)].flatMap((group) => group.sort(byAge))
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
