// What holds when a chapter begins.
export { type EntrySceneState, resolveEntrySceneState } from './entry-scene.ts'
