// The assistant's door for the pages. Nothing behind it loads before somebody opens the pane, or an answer is on its way.
export { useAiAssistantStore } from './assistant-store.ts'
export { AiAssistantEntryButton } from './entry-button.tsx'
export { AssistantPage, useAssistantRail, useAssistantSidebar } from './assistant-views.tsx'
export { NoModelError, startConversation } from './start-conversation.ts'
