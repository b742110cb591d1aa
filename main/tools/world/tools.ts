import type { ToolFactories } from '../catalogue/tool.ts'
import { manageAssets } from './assets/manage-assets.ts'
import { readAssets } from './assets/read-assets.ts'
import { manageAssetRelationship } from './relationships/manage-relationship.ts'

export const worldTools: ToolFactories = {
  read_assets: readAssets,
  manage_assets: manageAssets,
  manage_asset_relationship: manageAssetRelationship,
}
