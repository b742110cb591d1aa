import {
  type AssetDetail,
  type AssetImportance,
  type AssetStateProjection,
  type AssetType,
  type AssetTypedDetail,
  type ClaimStance,
  createEmptyTypedDetail,
  type KnowledgeEntry,
  type UpdateAssetInput,
} from '../../../../shared/story/index.ts'
import type { AssetRecord, Part } from '../detail/use-asset-record.ts'

// What the author fills in to make or change an asset. A save compares it with what it was when it opened and sends
// only what the author changed: the assistant and other windows may have written meanwhile.

export interface AssetForm {
  type: AssetType
  name: string
  aliases: string[]
  coreSetting: string
  supplementarySettings: string
  tags: string[]
  importance: AssetImportance
  typedDetail: AssetTypedDetail
  /** Of kinds that the author has left again in this form: going back finds the texts. */
  otherDetails: Partial<Record<AssetType, AssetTypedDetail>>
  /** The picture that is stored goes, unless another one takes its place. */
  removesCover: boolean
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

type StoredState = AssetStateProjection['entries'][number]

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

/** Rules hold, and events are the change. */
export const assetTypeHasDurableState = (type: AssetType): boolean => type !== 'rule' && type !== 'event'

export const createAssetForm = (type: AssetType, linkedProjectId: string | null): AssetForm => ({
  type,
  name: '',
  aliases: [],
  coreSetting: '',
  supplementarySettings: '',
  tags: [],
  importance: 3,
  typedDetail: createEmptyTypedDetail(type),
  otherDetails: {},
  removesCover: false,
  initialRelations: [],
  linkedProjectId,
  linkedPlotlineIds: [],
  stateRows: [],
  knowledgeRows: [],
})

type OwnField = keyof AssetForm & keyof AssetDetail & keyof UpdateAssetInput

/** What a form has as the asset itself has it, and what therefore is read, compared, joined and saved field by field. */
export const ownFieldsOf = (asset: Pick<AssetForm, OwnField>): Pick<AssetForm, OwnField> => ({
  type: asset.type,
  name: asset.name,
  aliases: asset.aliases,
  coreSetting: asset.coreSetting,
  supplementarySettings: asset.supplementarySettings,
  tags: asset.tags,
  importance: asset.importance,
  typedDetail: asset.typedDetail,
})

/** The asset as it stands in the open novel, or in its own when none is open. */
export function formFromRecord(
  asset: AssetDetail,
  { ledgerProjectId, state, knowledge, plotlines }: Omit<AssetRecord, 'asset'>,
): AssetForm {
  return {
    ...createAssetForm(asset.type, ledgerProjectId ?? null),
    ...ownFieldsOf(asset),
    linkedPlotlineIds: valueOf(plotlines)?.map(({ plotlineId }) => plotlineId) ?? [],
    stateRows: valueOf(state)?.entries.map(rowFromState) ?? [],
    knowledgeRows: valueOf(knowledge)?.map(rowFromKnowledge) ?? [],
  }
}

const valueOf = <Value>(part: Part<Value>) => (part === 'failed' ? undefined : part?.value)

const rowFromState = (stored: StoredState): StateRow => ({
  key: stored.facet,
  facet: stored.facet,
  value: stored.value,
  stored,
  verb: 'revise',
})

const rowFromKnowledge = (stored: KnowledgeEntry): KnowledgeRow => ({
  key: stored.id,
  fact: stored.fact,
  stance: stored.stance,
  learnedChapterId: stored.learnedChapterId,
  stored,
  removed: false,
})

export const newStateRow = (): StateRow => ({
  key: crypto.randomUUID(),
  facet: '',
  value: '',
  stored: null,
  verb: 'revise',
})

export const newKnowledgeRow = (): KnowledgeRow => ({
  key: crypto.randomUUID(),
  fact: '',
  stance: 'believes',
  learnedChapterId: null,
  stored: null,
  removed: false,
})

export const changeKind = (form: AssetForm, type: AssetType): AssetForm => ({
  ...form,
  type,
  typedDetail: form.otherDetails[type] ?? createEmptyTypedDetail(type),
  otherDetails: { ...form.otherDetails, [form.type]: form.typedDetail },
})

/** Plotlines and eras belong to one novel, and what the other one has chosen would be refused. */
export function changeNovel(form: AssetForm, opened: AssetForm, linkedProjectId: string | null): AssetForm {
  const isBack = linkedProjectId === opened.linkedProjectId
  const { typedDetail } = form
  const eraId = isBack && opened.typedDetail.type === 'event' ? opened.typedDetail.detail.eraId : null
  return {
    ...form,
    linkedProjectId,
    linkedPlotlineIds: isBack ? opened.linkedPlotlineIds : [],
    initialRelations: isBack ? form.initialRelations : [],
    typedDetail:
      typedDetail.type === 'event'
        ? { type: 'event', detail: { ...typedDetail.detail, eraId } }
        : typedDetail,
  }
}

/** For an asset that takes the place of a deleted one: what was recorded of that one is recorded anew. */
export const withoutStored = (form: AssetForm): AssetForm => ({
  ...form,
  stateRows: form.stateRows.map((row) => ({ ...row, stored: null })),
  knowledgeRows: form.knowledgeRows.map((row) => ({ ...row, stored: null })),
})

export const isChangedState = ({ facet, value, stored }: StateRow): boolean =>
  stored ? value.trim() !== stored.value : facet.trim() !== '' && value.trim() !== ''

/** An asset has one state of each name; the ledger would take the first and drop the others. */
export const isRepeatedFacet = (rows: readonly StateRow[], row: StateRow): boolean =>
  row.facet.trim() !== '' &&
  rows.slice(0, rows.indexOf(row)).some(({ facet }) => facet.trim() === row.facet.trim())

/** Whether it can be saved as it stands. */
export const isComplete = ({ name, initialRelations, stateRows }: AssetForm): boolean =>
  name.trim() !== '' &&
  initialRelations.every(({ label, targetAssetId }) => label.trim() !== '' && targetAssetId !== '') &&
  !stateRows.some((row) => isRepeatedFacet(stateRows, row))
