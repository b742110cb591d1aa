import type { AssetType } from '../../../../shared/story/index.ts'
import { ownUnsaved, type OwnUnsaved } from '../../../shell/index.ts'
import type { AssetForm, KnowledgeRow, StateRow } from './asset-form.ts'

// What the author has written in a form and not saved, for the case that the program ends before they do.

/** Of which form: an asset's id, or the kind of a new one and its novel. */
type FormTarget = string

export const newAssetTarget = (type: AssetType, projectId: string | undefined): FormTarget =>
  `new ${type} ${projectId ?? ''}`

export interface FormChanges {
  /** Only the fields that the author has changed. */
  changes: Partial<AssetForm>
  /** What they were before. */
  before: Partial<AssetForm>
}
export interface KeptForm extends FormChanges {
  keptAt: number
}

export const unsavedFormOf = (target: FormTarget): OwnUnsaved => ownUnsaved(`quillVane_assetForm:${target}`)

export function readKeptForm(unsaved: OwnUnsaved): KeptForm | undefined {
  const kept = unsaved.read()
  return kept && { ...(kept.value as FormChanges), keptAt: kept.keptAt }
}

export function keepForm(unsaved: OwnUnsaved, opened: AssetForm, form: AssetForm): void {
  const changes = Object.fromEntries(
    Object.entries(form).filter(
      ([field, value]) => JSON.stringify(value) !== JSON.stringify(opened[field as keyof AssetForm]),
    ),
  )
  const before = Object.fromEntries(Object.entries(opened).filter(([field]) => field in changes))
  if (Object.keys(changes).length > 0) unsaved.keep({ changes, before } satisfies FormChanges)
  else unsaved.drop()
}

/** Puts what was kept into a form that has just been read: what the author had left alone may have changed since. */
export function restoreForm(opened: AssetForm, { changes }: Pick<KeptForm, 'changes'>): AssetForm {
  const form = { ...opened, ...changes }
  return {
    ...form,
    stateRows: joinRows<StateRow>(
      opened.stateRows,
      changes.stateRows,
      ({ value, stored }) => value !== stored?.value,
    ),
    knowledgeRows: joinRows<KnowledgeRow>(
      opened.knowledgeRows,
      changes.knowledgeRows,
      ({ stored, ...row }) =>
        row.removed ||
        row.fact !== stored?.fact ||
        row.stance !== stored.stance ||
        row.learnedChapterId !== stored.learnedChapterId,
    ),
  }
}

function joinRows<Row extends { key: string }>(
  opened: readonly Row[],
  kept: readonly Row[] = [],
  isChanged: (row: Row) => boolean,
): Row[] {
  const changed = new Map(kept.filter(isChanged).map((row) => [row.key, row]))
  const rows = opened.map((row) => {
    const mine = changed.get(row.key)
    changed.delete(row.key)
    return mine ? { ...mine, stored: (row as Row & { stored: unknown }).stored } : row
  })
  return [...rows, ...changed.values()]
}
