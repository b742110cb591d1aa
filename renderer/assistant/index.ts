// The assistant's door for the pages. Nothing behind it loads before somebody opens the pane, or an answer is on its way.
export { useAiAssistantStore } from './assistant-store.ts'
export { AssistantPage, useAssistantRail } from './assistant-views.tsx'
