// How a chapter begins: what the chapters before it have established, gathered around those who will be in it.
export type { ContinuityAsset, NominationSource } from './continuity.ts'
export type { EventHint } from './event-hints.ts'
export type { CharacterKnowledge } from './knowledge.ts'
export type { ActivePlotline, DuePromiseHint } from './plotlines.ts'
export { type ProseReadHint } from './read-hints.ts'
export {
  type EntrySceneState,
  type EntryStates,
  resolveEntrySceneState,
  type SceneStateInput,
} from './scene-state.ts'
