// How the people, places and plotlines of a novel are shown, wherever a page speaks of them.
export { AssetAvatar } from './asset-avatar.tsx'
export {
  AssetDetailView,
  assetImportanceKeys,
  DetailSection,
  DetailTags,
  renderTypedDetail,
} from './asset-detail-view.tsx'
export {
  ASSET_TYPE_ORDER,
  assetGroupLabelKeys,
  assetTextLabelKeys,
  assetTypeCatColors,
  assetTypeIcons,
  assetTypeLabelKeys,
  assetTypeTint,
} from './asset-kinds.ts'
export { PlotlineEffects, usePlotlineEffects } from './plotline/plotline-effects.tsx'
export { PlotlineLegend, PlotlineThread } from './plotline/plotline-thread.tsx'
export { PromiseThread } from './plotline/promise-thread.tsx'
export { type StoryAxis, useStoryAxis } from './plotline/story-axis.ts'
export { ProposalRow } from './proposal-row.tsx'
export {
  assetRelationTypeLabelKeys,
  relationEnds,
  relationLabel,
  type StandardRelationType,
} from './relation-label.ts'
