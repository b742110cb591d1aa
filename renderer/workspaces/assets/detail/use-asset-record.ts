import type {
  AssetDetail,
  AssetRelationshipGraph,
  AssetStateProjection,
  KnowledgeEntry,
} from '../../../../shared/story/index.ts'
import { quillVane, useRead } from '../../../shell/index.ts'
import { assetTypeHasDurableState } from '../form/asset-form.ts'

/** What was read; "failed" when it could not be, and absent when there is nothing of the kind to ask for. */
export type Part<Value> = { value: Value } | 'failed' | undefined

export interface AssetRecord {
  /** Null for one that is gone. */
  asset: AssetDetail | null
  /** In whose ledger its states and its knowledge stand: the open novel's, else its own. */
  ledgerProjectId: string | undefined
  state: Part<AssetStateProjection>
  knowledge: Part<KnowledgeEntry[]>
  plotlines: Part<{ plotlineId: string; plotlineName: string }[]>
  graph: Part<AssetRelationshipGraph>
}

/** Of an asset that is still there. */
export type ReadRecord = AssetRecord & { asset: AssetDetail }

const attempt = <Value>(reading: Promise<Value>): Promise<Part<Value>> =>
  reading.then(
    (value) => ({ value }),
    () => 'failed',
  )

/** Everything that is known of an asset, as one answer: nothing of it is older than the rest. */
export async function readAssetRecord(id: string, projectId: string | undefined): Promise<AssetRecord> {
  const asset = await quillVane.getAsset({ id, projectId })
  const ledgerProjectId = projectId ?? (asset?.projectId || undefined)
  if (!asset) {
    return {
      asset,
      ledgerProjectId,
      state: undefined,
      knowledge: undefined,
      plotlines: undefined,
      graph: undefined,
    }
  }
  const { type } = asset
  const [state, knowledge, plotlines, graph] = await Promise.all([
    ledgerProjectId && assetTypeHasDurableState(type)
      ? attempt(quillVane.getAssetStateProjection({ projectId: ledgerProjectId, assetId: id }))
      : undefined,
    ledgerProjectId && type === 'character'
      ? attempt(quillVane.listCharacterKnowledge({ assetId: id, projectId: ledgerProjectId }))
      : undefined,
    // Plotlines bind only what their own novel owns.
    type !== 'event' && asset.projectId && asset.projectId === ledgerProjectId
      ? attempt(quillVane.listPlotlinesForAsset({ assetId: id }))
      : undefined,
    attempt(quillVane.getAssetRelationshipGraph({ centerAssetId: id, projectId, depth: 1 })),
  ])
  return { asset, ledgerProjectId, state, knowledge, plotlines, graph }
}

export const useAssetRecord = (id: string | undefined, projectId: string | undefined) =>
  useRead(`asset:${projectId ?? ''}:${id ?? ''}`, () => readAssetRecord(id!, projectId), {
    shows: ['assets', 'relationships', 'ledger', 'plotlines', 'outline'],
    projectId,
    isEnabled: id !== undefined,
  })
