/*
 * Picks a project's assets by importance and type in SQL, then maps the raw rows to typed values
 * with defaults for nulls.
 */
import type { AssetType } from '../../../shared/story/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { selectInProject } from '../membership.ts'
import { assetTypeFromRow, importanceFromRow } from './summaries.ts'

interface ImportantAsset {
  id: string
  name: string
  type: AssetType
  importance: number
  coreSetting: string
}

/** What a novel is most about, as far as a model can be told of it: the most important assets first. */
export function listImportantAssets(
  connection: Connection,
  projectId: string,
  {
    limit = -1,
    least = 1,
    only,
    except,
  }: { limit?: number; least?: number; only?: AssetType; except?: AssetType },
): ImportantAsset[] {
  // A null importance counts as 3 in the filter: such an asset passes with least 3 and drops out
  // with least 4. IS NOT keeps all typed rows when except is null, where <> would keep none.
  // SQLite reads the default limit of -1 as no limit.
  const rows = statement(
    connection,
    `SELECT id, name, type, importance, coreSetting
     FROM (${selectInProject('id, name, type, importance, core_setting AS coreSetting')})
     WHERE coalesce(importance, 3) >= @least AND type IS NOT @except AND (@only IS NULL OR type = @only)
     ORDER BY importance DESC, id LIMIT @limit`,
  ).all({ projectId, limit, least, only: only ?? null, except: except ?? null }) as (Record<
    'id' | 'name' | 'type',
    string
  > & {
    importance: number | null
    coreSetting: string | null
  })[]
  return rows.map(({ type, importance, coreSetting, ...row }) => ({
    ...row,
    type: assetTypeFromRow(type),
    importance: importanceFromRow(importance),
    coreSetting: coreSetting ?? '',
  }))
}
