export { recallPlace } from './place/chapter-places.ts'
export { ChapterEditorWorkspace } from './chapter-editor-workspace.tsx'
