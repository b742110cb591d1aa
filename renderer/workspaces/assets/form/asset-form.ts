import type {
  AssetDetail,
  AssetImportance,
  AssetStateProjection,
  AssetType,
  AssetTypedDetail,
  ClaimStance,
  KnowledgeEntry,
} from '../../../../shared/story/index.ts'
import { createEmptyTypedDetail } from './typed-detail.ts'

// What the author fills in to make or change an asset. A save compares it with what it was when it opened and sends
// only what the author changed: the assistant and other windows may have written meanwhile.

export interface AssetForm {
  type: AssetType
  name: string
  coreSetting: string
  supplementarySettings: string
  tags: string[]
  importance: AssetImportance
  typedDetail: AssetTypedDetail
  /** Of kinds that the author has left again in this form: going back finds the texts. */
  otherDetails: Partial<Record<AssetType, AssetTypedDetail>>
  /** Only for a new asset, which is the source of each. */
  initialRelations: RelationDraft[]
  linkedProjectId: string | null
  linkedPlotlineIds: string[]
  stateRows: StateRow[]
  knowledgeRows: KnowledgeRow[]
}

export interface RelationDraft {
  /** Holds the row's place while others come and go. */
  key: string
  targetAssetId: string
  relationType: string
  label: string
}

export type StoredState = AssetStateProjection['entries'][number]

export interface StateRow {
  key: string
  facet: string
  /** Empty says that a stored state has ended. */
  value: string
  stored: StoredState | null
  verb: 'revise' | 'record'
}

export interface KnowledgeRow {
  key: string
  fact: string
  stance: ClaimStance
  learnedChapterId: string | null
  stored: KnowledgeEntry | null
  removed: boolean
}

export const createAssetForm = (type: AssetType, linkedProjectId: string | null): AssetForm => ({
  type,
  name: '',
  coreSetting: '',
  supplementarySettings: '',
  tags: [],
  importance: 3,
  typedDetail: createEmptyTypedDetail(type),
  otherDetails: {},
  initialRelations: [],
  linkedProjectId,
  linkedPlotlineIds: [],
  stateRows: [],
  knowledgeRows: [],
})

/** Without what the ledger and the plotlines say, which is read separately. */
export const formFromAsset = (asset: AssetDetail): AssetForm => ({
  ...createAssetForm(asset.type, asset.projectId || null),
  name: asset.name,
  coreSetting: asset.coreSetting,
  supplementarySettings: asset.supplementarySettings,
  tags: asset.tags,
  importance: asset.importance,
  typedDetail: asset.typedDetail,
})

export const changeKind = (form: AssetForm, type: AssetType): AssetForm => ({
  ...form,
  type,
  typedDetail: form.otherDetails[type] ?? createEmptyTypedDetail(type),
  otherDetails: { ...form.otherDetails, [form.type]: form.typedDetail },
})
