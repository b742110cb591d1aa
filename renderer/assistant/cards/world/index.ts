// The novel's world: what the assistant has read of it, and what it changes.
export { ChangeContent } from './change-content.tsx'
export {
  AssetsReadRenderer,
  NovelReadRenderer,
  OutlineReadRenderer,
  PlotlinesReadRenderer,
} from './looked-up.tsx'
export { WorldApproval } from './world-approval.tsx'
export { WorldToolRenderer } from './world-tool.tsx'
