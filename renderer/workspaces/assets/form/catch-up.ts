import {
  ASSET_TEXTS,
  type AssetDetail,
  type AssetText,
  type AssetTypedDetail,
  type AssetTypedDetailPatch,
} from '../../../../shared/story/index.ts'
import { hidesNews, type OwnUnsaved } from '../../../shell/index.ts'
import { type AssetForm, ownFieldsOf } from './asset-form.ts'
import { type FormChanges, type KeptForm, restoreForm } from './kept-forms.ts'
import { changedFields } from './save-asset.ts'

// While a form is open, the assistant and other windows write, too. Before it is saved, the form catches up with them.

/** Too long for one of two versions to go unseen. */
type LongText = 'coreSetting' | 'supplementarySettings' | Exclude<AssetText, 'occurredAtText'>
const LONG_TEXTS: LongText[] = [
  'coreSetting',
  'supplementarySettings',
  ...Object.values(ASSET_TEXTS)
    .flat()
    .filter((text) => text !== 'occurredAtText'),
]
export type LongTexts = Partial<Record<LongText, string>>

export interface CaughtUp {
  /** What the form would hold, had it been opened now. */
  opened: AssetForm
  /** That, with what the author has changed. */
  form: AssetForm
  /** What is stored now of texts that the author has rewritten without having seen it. */
  unseen: LongTexts
}

export function catchUp(opened: AssetForm, form: AssetForm, asset: AssetDetail): CaughtUp {
  const stored = ownFieldsOf(asset)
  const mine = changedFields(opened, form)
  const left = Object.fromEntries(Object.entries(stored).filter(([field]) => !(field in mine)))
  const caughtUp = {
    ...form,
    ...left,
    aliases: joinWords(opened.aliases, form.aliases, asset.aliases),
    tags: joinWords(opened.tags, form.tags, asset.tags),
    typedDetail: mine.type ? form.typedDetail : joinDetail(asset.typedDetail, mine.typedDetail),
  }
  return {
    opened: { ...opened, ...stored },
    form: caughtUp,
    unseen: findUnseen(longTextsOf(opened), longTextsOf(form), longTextsOf(asset)),
  }
}

/** A form that was kept catches up with what others have saved since, too. */
export function restoreCaughtUp(
  opened: AssetForm,
  kept: KeptForm,
  asset: AssetDetail | undefined,
): Pick<CaughtUp, 'form' | 'unseen'> {
  const form = restoreForm(opened, kept)
  return asset ? catchUp({ ...opened, ...kept.before }, form, asset) : { form, unseen: {} }
}

/** What other windows have written in the long texts of the same form, and not saved. */
export function writtenByOthers(unsaved: OwnUnsaved, opened: AssetForm, form: AssetForm): LongTexts {
  const mine = longTextsOf(form)
  const found: LongTexts = {}
  for (const { changes } of unsaved.readOthers() as FormChanges[]) {
    const theirs = longTextsOf({ ...opened, ...changes })
    for (const field of LONG_TEXTS)
      if (hidesNews(longTextsOf(opened)(field), mine(field), theirs(field))) found[field] ??= theirs(field)
  }
  return found
}

const joinWords = (opened: readonly string[], mine: readonly string[], stored: readonly string[]) => [
  ...stored.filter((word) => mine.includes(word) || !opened.includes(word)),
  ...mine.filter((word) => !opened.includes(word) && !stored.includes(word)),
]

/** Of another kind than the form's, the asset has no place for what the author has changed. */
const joinDetail = (stored: AssetTypedDetail, mine: AssetTypedDetailPatch | undefined): AssetTypedDetail =>
  mine?.type === stored.type
    ? ({ ...stored, detail: { ...stored.detail, ...mine.detail } } as AssetTypedDetail)
    : stored

type Described = Pick<AssetForm, 'coreSetting' | 'supplementarySettings' | 'typedDetail'>

function longTextsOf({ coreSetting, supplementarySettings, typedDetail }: Described) {
  const texts: Partial<Record<string, string | number | null>> = {
    coreSetting,
    supplementarySettings,
    ...typedDetail.detail,
  }
  return (field: string) => String(texts[field] ?? '').trim()
}

type TextOf = ReturnType<typeof longTextsOf>

const findUnseen = (opened: TextOf, mine: TextOf, stored: TextOf): LongTexts =>
  Object.fromEntries(
    LONG_TEXTS.filter(
      (field) => mine(field) !== opened(field) && hidesNews(opened(field), mine(field), stored(field)),
    ).map((field) => [field, stored(field)]),
  )
