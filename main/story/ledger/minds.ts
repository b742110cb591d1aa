import type { ChapterPlace } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { type ChapterPlaces, foldRecords, type LedgerRow } from '../facts/index.ts'
import { distinctIds } from '../given-text.ts'

interface Mind extends LedgerRow {
  characterAssetId: string
}

/**
 * What characters have in mind before a chapter: of events, whether they know of them, and of claims, what they think. The
 * query ends in its conditions. Of its columns, `about` names the event or the claim, and `wanted` whose records it may
 * find: a list that holds none asks for nobody, not for everybody.
 */
export function foldMinds<Row extends Mind>(
  connection: Connection,
  { projectId, before }: { projectId: string; before: ChapterPlace },
  query: string,
  about: keyof Row & string,
  wanted: Partial<Record<keyof Row & string, readonly string[]>>,
): { holding: Row[]; places: ChapterPlaces } {
  const lists = Object.entries<readonly string[] | undefined>(wanted).flatMap(([column, ids]) =>
    ids ? [[column, distinctIds(ids)] as const] : [],
  )
  if (lists.some(([, ids]) => ids.length === 0)) return { holding: [], places: new Map() }
  const conditions = lists.map(([column]) => `AND ${column} IN (SELECT value FROM json_each(@${column}))`)
  const rows = statement(connection, [query, ...conditions].join(' ')).all({
    projectId,
    ...Object.fromEntries(lists.map(([column, ids]) => [column, JSON.stringify(ids)])),
  }) as Row[]
  const keyOf = (row: Row) => `${row.characterAssetId}\n${String(row[about])}`
  return foldRecords(connection, projectId, rows, keyOf, { before })
}
