/*
 * Lists for each asset of a project its trimmed name, followed by its aliases.
 */
import type { AssetNames } from '../../../shared/story/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { assetTypeFromRow, collectAssetAliases } from '../assets/index.ts'
import { selectInProject } from '../membership.ts'

type AssetRow = [id: string, type: string, name: string, metadataJson: string | null]

/** How a novel's text may call everything in its story world. */
export function listAssetNames(connection: Connection, projectId: string): AssetNames[] {
  // `raw` gives each row as an array in the order of the selected columns, so this list and
  // `AssetRow` must change together.
  const rows = statement(connection, selectInProject('id, type, name, metadata_json'))
    .raw()
    .all({ projectId }) as AssetRow[]
  return rows.map(([id, type, name, metadataJson]) => ({
    id,
    type: assetTypeFromRow(type),
    names: [name.trim(), ...collectAssetAliases(metadataJson)],
  }))
}
