export { AssistantPane } from './assistant-pane.tsx'
