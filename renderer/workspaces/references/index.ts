// What authors learn from before they write: templates of their own, and the way of either into a novel.
export { CreativeReferencesWorkspace } from './creative-references-workspace.tsx'
export { useReferenceProjectEntry } from './use-reference-project-entry.ts'
