/*
 * Spells out the tours as lists of steps: what each points at, its words and the side they stand
 * on. `step` derives the message keys from one name, and the mode from whether a condition for
 * going on is given. RunningTour goes through a list by index and passes over a step whose target
 * doesn't come in time.
 */
import type { MessageKey, TourTarget } from '../../shell/index.ts'
import type { PreferredSide } from './place-tooltip.ts'
import type { TourId } from './tour-store.ts'

export interface TourStep {
  target: TourTarget
  titleKey: MessageKey
  bodyKey: MessageKey
  /** Whether the author reads on, or does what is spoken of. */
  mode: 'next' | 'click-target'
  /** With "click-target": what has come, or gone, once it is done. */
  advanceOnAppear?: TourTarget
  /**
   * Counts once the thing has been seen during the step, as what hasn't come yet can't have gone.
   * If both are given, `advanceOnAppear` is the one watched.
   */
  advanceOnDisappear?: TourTarget
  placement?: PreferredSide
}

/**
 * From `tour.assets.new.body` this takes `tour.assets.new`. A name without a body text is thus
 * refused by the compiler.
 */
type StepName = Extract<MessageKey, `tour.${string}.body`> extends `${infer Name}.body` ? Name : never

const step = (
  target: TourTarget,
  name: StepName,
  placement: PreferredSide,
  advance?: Pick<TourStep, 'advanceOnAppear' | 'advanceOnDisappear'>,
): TourStep => ({
  target,
  titleKey: `${name}.title`,
  bodyKey: `${name}.body`,
  mode: advance ? 'click-target' : 'next',
  placement,
  ...advance,
})

const FEATURE_TOUR = [
  step('shelf', 'tour.feature.shelf', 'auto'),
  step('goal', 'tour.feature.goal', 'auto'),
  step('assistant', 'tour.feature.assistant', 'auto'),
  step('palette', 'tour.feature.palette', 'right'),
  step('settings', 'tour.feature.settings', 'right'),
]

/**
 * The order matters: the step at `assetNew` waits for the dialog, and the one at `assetModeManual`
 * for the name field, which is the next target. The last step goes on when the dialog has gone.
 */
export const ASSETS_TOUR = [
  step('assetFilters', 'tour.assets.filters', 'bottom'),
  step('assetNew', 'tour.assets.new', 'bottom', { advanceOnAppear: 'assetDialog' }),
  step('assetModeManual', 'tour.assets.modeManual', 'bottom', { advanceOnAppear: 'assetFieldName' }),
  step('assetFieldName', 'tour.assets.fieldName', 'bottom'),
  step('assetFieldType', 'tour.assets.fieldType', 'bottom'),
  step('assetFieldCoreSetting', 'tour.assets.fieldCoreSetting', 'top'),
  step('assetFieldImportance', 'tour.assets.fieldImportance', 'top'),
  step('assetFieldRelations', 'tour.assets.fieldRelations', 'top'),
  step('assetDialogClose', 'tour.assets.close', 'bottom', { advanceOnDisappear: 'assetDialog' }),
]

/**
 * The editor has to be gone before the tour moves on to the market. There the tab's step waits for
 * `skillsMarket`, which is itself the last target.
 */
export const SKILLS_TOUR = [
  step('skillsPanel', 'tour.skills.panel', 'right'),
  step('skillsCreate', 'tour.skills.create', 'bottom', { advanceOnAppear: 'skillEditor' }),
  step('skillModeManual', 'tour.skills.manual', 'bottom', { advanceOnAppear: 'skillFieldName' }),
  step('skillFieldName', 'tour.skills.fieldName', 'right'),
  step('skillFieldDescription', 'tour.skills.fieldDescription', 'right'),
  step('skillFieldTargets', 'tour.skills.fieldTargets', 'right'),
  step('skillFieldTools', 'tour.skills.fieldTools', 'right'),
  step('skillFieldBody', 'tour.skills.fieldBody', 'right'),
  step('skillEditorClose', 'tour.skills.close', 'bottom', { advanceOnDisappear: 'skillEditor' }),
  step('skillsMarketTab', 'tour.skills.marketTab', 'bottom', { advanceOnAppear: 'skillsMarket' }),
  step('skillsMarket', 'tour.skills.market', 'right'),
]

/** The guide to what the assistant writes is a dialog of its own. */
export const TOURS: Record<Exclude<TourId, 'ai-quality'>, readonly TourStep[]> = {
  feature: FEATURE_TOUR,
  assets: ASSETS_TOUR,
  skills: SKILLS_TOUR,
}
