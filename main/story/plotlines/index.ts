// The threads of the story: what each chapter does to them, where they stand, and what they owe the reader.
export {
  linkPlotlineAsset,
  listPlotlineAssetLinksForProject,
  listPlotlinesForAsset,
  unlinkPlotlineAsset,
} from './asset-links.ts'
export { readEffectEvents, readPlotlineEffectTimelineAtAnchor } from './effect-timeline.ts'
export { listChapterPlotlineEffects, recordPlotlineEffect, retractPlotlineEffect } from './effects.ts'
export { listForeshadowLensFromEffects } from './foreshadowing.ts'
export { registerPlotlineHandlers } from './handlers.ts'
export {
  listDuePromisesForProject,
  listOpenPromisesAtAnchor,
  selectPromisesAtAnchor,
} from './owed-promises.ts'
export { createPlotline, deletePlotline, findPlotline, listPlotlines, updatePlotline } from './plotlines.ts'
export { listPendingPlotlineProposals, listPlotlineProposals, proposePlotline } from './proposals.ts'
export {
  listPromisesOpenedBy,
  listPromisesPaidBy,
  openPlotlinePromise,
  readPlotlinePromise,
  retractPlotlinePromise,
  revisePlotlinePromise,
  setEffectPayoffs,
} from './promises.ts'
export {
  derivePlotlineEffectStates,
  listActivePlotlinesFromEffects,
  listPlotlinesWithEffectState,
  selectPlotlineEffects,
} from './states.ts'
