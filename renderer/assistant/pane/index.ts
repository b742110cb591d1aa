export { AssistantFullPage, AssistantRail } from './assistant-pane.tsx'
