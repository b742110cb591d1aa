import {
  type AssetDetail,
  type AssetTypedDetailPatch,
  type AuthorStateEdit,
  createEmptyTypedDetail,
  type KnowledgeEntry,
  MAX_AUTHOR_STATE_ROWS,
  type UpdateAssetInput,
} from '../../../../shared/story/index.ts'
import { quillVane } from '../../../shell/index.ts'
import {
  type AssetForm,
  assetTypeHasDurableState,
  isChangedState,
  type KnowledgeRow,
  ownFieldsOf,
} from './asset-form.ts'

// Every step may be done a second time without harm: after a failure the author presses the same button again.

export async function createAssetFromForm(form: AssetForm): Promise<AssetDetail> {
  const { linkedProjectId } = form
  return quillVane.createAsset({
    projectId: linkedProjectId,
    linkedProjectId,
    scope: linkedProjectId ? 'project' : 'global',
    ...(linkedProjectId && { linkType: 'owned' }),
    // What a new asset does not take, the change that follows writes.
    ...ownFieldsOf(form),
    name: form.name.trim(),
    initialRelations: form.initialRelations.map(({ targetAssetId, relationType, label }) => ({
      targetAssetId,
      relationType,
      label: label.trim(),
    })),
  })
}

/** Writes what the author has changed since the form opened, and leaves alone what others have changed since. */
export async function updateAssetFromForm(id: string, opened: AssetForm, form: AssetForm): Promise<void> {
  const ledgerProjectId = opened.linkedProjectId
  // Facts of the novel that the asset leaves: afterwards it would refuse them.
  if (ledgerProjectId && assetTypeHasDurableState(form.type)) {
    const changed = changedStates(form)
    for (let from = 0; from < changed.length; from += MAX_AUTHOR_STATE_ROWS) {
      const entries = changed.slice(from, from + MAX_AUTHOR_STATE_ROWS)
      await quillVane.applyAssetStateEdits({ projectId: ledgerProjectId, assetId: id, entries })
    }
  }
  if (ledgerProjectId && form.type === 'character') {
    await writeKnowledge(ledgerProjectId, id, form.knowledgeRows)
  }
  const wanted = new Set(form.type === 'event' ? [] : form.linkedPlotlineIds)
  for (const plotlineId of opened.linkedPlotlineIds) {
    if (!wanted.has(plotlineId)) await quillVane.unlinkPlotlineAsset({ plotlineId, assetId: id })
  }
  const changes = changedFields(opened, form)
  if (Object.keys(changes).length > 0) await quillVane.updateAsset({ id, ...changes })
  await linkPlotlines(id, opened, form)
}

async function linkPlotlines(
  assetId: string,
  opened: Pick<AssetForm, 'linkedPlotlineIds'>,
  { type, linkedPlotlineIds, linkedProjectId: projectId }: AssetForm,
): Promise<void> {
  const wanted = linkedPlotlineIds.filter((id) => !opened.linkedPlotlineIds.includes(id))
  if (type === 'event' || !projectId || wanted.length === 0) return
  // Nobody can be in one that was deleted since it was chosen.
  for (const { id: plotlineId } of await quillVane.listPlotlines({ projectId })) {
    if (wanted.includes(plotlineId)) await quillVane.linkPlotlineAsset({ plotlineId, assetId })
  }
}

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

export function changedFields(opened: AssetForm, form: AssetForm): Omit<UpdateAssetInput, 'id'> {
  const { typedDetail: _, ...plain } = ownFieldsOf(form)
  const changes: Omit<UpdateAssetInput, 'id'> = Object.fromEntries(
    Object.entries(plain).filter(([field, value]) => !isSame(opened[field as keyof typeof plain], value)),
  )
  const detail = changedDetail(opened, form)
  if (detail) changes.typedDetail = detail
  if (form.removesCover) changes.removeCover = true
  if (form.linkedProjectId !== opened.linkedProjectId) {
    // A novel that is only named as the new one would leave the asset in the old one too.
    if (opened.linkedProjectId) changes.leaveProjectId = opened.linkedProjectId
    if (form.linkedProjectId) {
      changes.linkedProjectId = form.linkedProjectId
      changes.linkType = 'owned'
    }
  }
  return changes
}

/** An asset that is of a former kind again still has what was written of it then, wherever nothing new is. */
function changedDetail(opened: AssetForm, { typedDetail }: AssetForm): AssetTypedDetailPatch | undefined {
  const { type } = typedDetail
  const known = type === opened.typedDetail.type ? opened.typedDetail : createEmptyTypedDetail(type)
  const before = (known.detail ?? {}) as Record<string, unknown>
  const detail = Object.fromEntries(
    Object.entries(typedDetail.detail ?? {}).filter(
      ([field, value]) => !isSame(before[field] ?? null, value),
    ),
  )
  return Object.keys(detail).length > 0 ? ({ type, detail } as AssetTypedDetailPatch) : undefined
}

const changedStates = ({ stateRows }: AssetForm): AuthorStateEdit[] =>
  stateRows.filter(isChangedState).map(({ facet, value, verb, stored }) => ({
    facet: facet.trim(),
    value: value.trim(),
    verb,
    deltaRef: stored?.deltaRef,
  }))

const isChangedKnowledge = ({ fact, stance, learnedChapterId, stored }: KnowledgeRow): boolean =>
  !stored ||
  fact.trim() !== stored.fact ||
  stance !== stored.stance ||
  learnedChapterId !== stored.learnedChapterId

/** One after another: two entries may be about the same fact. */
async function writeKnowledge(
  projectId: string,
  assetId: string,
  rows: readonly KnowledgeRow[],
): Promise<void> {
  const changed = rows.filter((row) => row.removed || isChangedKnowledge(row))
  if (changed.length === 0) return
  const live = await quillVane.listCharacterKnowledge({ assetId, projectId })
  const { deleted, updated, created } = diffKnowledgeRows(changed, live)
  for (const id of deleted) await quillVane.deleteKnowledgeEntry({ id })
  for (const { id, row } of updated) await quillVane.updateKnowledgeEntry({ id, ...changedWordsOf(row) })
  for (const row of created) {
    await quillVane.createKnowledgeEntry({ projectId, knowerAssetId: assetId, ...wordsOf(row) })
  }
}

const wordsOf = ({ fact, stance, learnedChapterId }: KnowledgeRow) => ({
  fact: fact.trim(),
  stance,
  learnedChapterId,
})

/** The rest may have been told otherwise since the form opened. */
const changedWordsOf = (row: KnowledgeRow): Partial<ReturnType<typeof wordsOf>> =>
  Object.fromEntries(
    Object.entries(wordsOf(row)).filter(
      ([field, value]) => value !== row.stored?.[field as keyof KnowledgeEntry],
    ),
  )

/**
 * What an author has changed of an entry that is gone meanwhile is written anew. The ledger has one record for each fact
 * and chapter, so an entry moves only once the one that stood there has moved on; of those that change places, one is
 * taken out and written last.
 */
export function diffKnowledgeRows(rows: readonly KnowledgeRow[], live: readonly KnowledgeEntry[]) {
  const liveIds = new Set(live.map(({ id }) => id))
  const deleted: string[] = []
  const moving: { id: string; row: KnowledgeRow }[] = []
  const created: KnowledgeRow[] = []
  for (const row of rows) {
    const id = row.stored && liveIds.has(row.stored.id) ? row.stored.id : undefined
    const isWanted = !row.removed && row.fact.trim() !== ''
    if (id && !isWanted) deleted.push(id)
    else if (id) moving.push({ id, row })
    else if (isWanted) created.push(row)
  }
  const updated: typeof moving = []
  while (moving.length > 0) {
    const free = moving.findIndex(
      ({ row }) => !moving.some((other) => other.row !== row && isRecordOf(other.row.stored, row)),
    )
    for (const next of moving.splice(Math.max(free, 0), 1)) {
      if (free >= 0) {
        updated.push(next)
      } else {
        deleted.push(next.id)
        created.push(next.row)
      }
    }
  }
  return { deleted, updated, created }
}

const isRecordOf = (stored: KnowledgeEntry | null, { fact, learnedChapterId }: KnowledgeRow): boolean =>
  stored?.fact === fact.trim() && stored.learnedChapterId === learnedChapterId
