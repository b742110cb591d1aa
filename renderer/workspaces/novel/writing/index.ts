export { ChapterEditorWorkspace } from './chapter-editor-workspace.tsx'
