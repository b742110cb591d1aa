import { parsedJson } from '../../../shared/json.ts'
import { AUTHOR_WORDS } from '../../../shared/sync/author-words.ts'
import type { NamedRow } from '../../../shared/sync/conflicts.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import type { EntityPayload, EntityTable } from '../outbox/index.ts'

/** Whether a column holds more than its text. */
export const isStructured = (column: string): boolean => /_(json|config)$/.test(column)

/** What an author reads of a column: of a structured one its texts, a line each. */
export function readableText(column: string, value: unknown): string {
  if (typeof value !== 'string') return ''
  return isStructured(column) ? [...textsIn(parsedJson(value))].join('\n') : value
}

/** Ids, codes and addresses are no texts. */
const NO_TEXT = /(^|_)id$|Id$|Url$|Color$|^(type|kind)$/

function* textsIn(value: unknown, key = ''): Generator<string> {
  if (typeof value === 'string') {
    if (value.trim() && !NO_TEXT.test(key)) yield value
  } else if (typeof value === 'object' && value !== null)
    for (const [name, member] of Object.entries(value))
      yield* textsIn(member, Array.isArray(value) ? key : name)
}

const TITLE_LENGTH = 160

/** What the author calls a row, or how it begins; what belongs to assets is called after them, and told apart by what it says of them. */
export function nameOf(
  connection: Connection,
  table: EntityTable,
  row: EntityPayload,
): Pick<NamedRow, 'title' | 'part' | 'novelTitle'> {
  const novelTitle = novelTitleOf(connection, row)
  const textOf = (column: string) => readableText(column, row[column]).trim()
  const assets = [row.asset_id ?? row.source_asset_id, row.target_asset_id].flatMap((id) =>
    typeof id === 'string' ? (nameOfAsset(connection, id) ?? []) : [],
  )
  if (assets.length > 0) {
    const part = AUTHOR_WORDS[table].findLast((column) => textOf(column))
    const title = [...assets, textOf('facet')].filter(Boolean).join(' · ')
    return { title: title.slice(0, TITLE_LENGTH), part: part ?? null, novelTitle }
  }
  const columns = ['title', 'name', 'display_name', ...AUTHOR_WORDS[table]]
  const [own = ''] = columns.flatMap((column) => textOf(column).split('\n', 1)[0] || [])
  // A novel has them once, and they have a name of their own.
  const part = table === 'project_instructions' ? table : null
  return { title: own.slice(0, TITLE_LENGTH), part, novelTitle }
}

const nameOfAsset = (connection: Connection, id: string) =>
  statement(connection, 'SELECT name FROM assets WHERE id = ?').pluck().get(id) as string | undefined

function novelTitleOf(connection: Connection, { project_id: projectId }: EntityPayload): string | null {
  if (typeof projectId !== 'string') return null
  const find = statement(connection, 'SELECT title FROM projects WHERE id = ?').pluck()
  return (find.get(projectId) as string | undefined) ?? null
}
