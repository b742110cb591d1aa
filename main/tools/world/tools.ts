/*
 * Gathers the tools for a novel's world in one table that maps each tool name to its factory; no
 * tool is built here.
 */
import type { ToolFactories } from '../catalogue/tool.ts'
import { manageAssets } from './assets/manage-assets.ts'
import { readAssets } from './assets/read-assets.ts'
import { manageMemory } from './memories/manage-memory.ts'
import { createProjectTool } from './novels/create-project.ts'
import { manageProjectMetadata, readProjectMetadata } from './novels/metadata.ts'
import { listOutlineNodesTool } from './outline/list-outline.ts'
import { manageOutlineNodes } from './outline/manage-outline.ts'
import { listPlotlinesTool } from './plotlines/list-plotlines.ts'
import { managePlotlines } from './plotlines/manage-plotlines.ts'
import { manageAssetRelationship } from './relationships/manage-relationship.ts'

/**
 * The keys are the names the model uses, and descriptions and error messages of other tools quote
 * some of them, such as list_plotlines and read_assets. Whoever renames a key has to change those
 * texts too.
 */
export const worldTools: ToolFactories = {
  create_project: createProjectTool,
  read_project_metadata: readProjectMetadata,
  manage_project_metadata: manageProjectMetadata,
  read_assets: readAssets,
  manage_assets: manageAssets,
  manage_asset_relationship: manageAssetRelationship,
  list_plotlines: listPlotlinesTool,
  manage_plotlines: managePlotlines,
  list_outline_nodes: listOutlineNodesTool,
  manage_outline_nodes: manageOutlineNodes,
  manage_memory: manageMemory,
}
