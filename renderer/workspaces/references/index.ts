// What authors learn from before they write: templates, reports and charts, and the way of each into a novel.
export { CreativeReferencesWorkspace } from './creative-references-workspace.tsx'
