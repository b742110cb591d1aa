// How a chapter begins: what the chapters before it have established, gathered around those who will be in it.
export type { EventHint } from './event-hints.ts'
export { type ProseReadHint } from './read-hints.ts'
export { type EntrySceneState, resolveEntrySceneState, type SceneStateInput } from './scene-state.ts'
