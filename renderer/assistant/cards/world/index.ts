// The novel's world: what the assistant has read of it, and what it changes.
export { ChangeContent } from './change-content.tsx'
export { changeTitleKey } from './change-texts.ts'
export {
  AssetsReadRenderer,
  NovelReadRenderer,
  OutlineReadRenderer,
  PlotlinesReadRenderer,
} from './looked-up.tsx'
export { namesOf } from './names-of.ts'
export { WorldApproval } from './world-approval.tsx'
export { WorldToolRenderer } from './world-tool.tsx'
