// The assistant's door for the pages. Nothing behind it loads before somebody opens the pane, or an answer is on its way.
export {
  type ArtifactKind,
  type ArtifactTabRef,
  type ArtifactViewerProps,
  registerArtifactKinds,
} from './artifact-kinds.ts'
export { useAiAssistantStore } from './assistant-store.ts'
export { beginMessage } from './begin-message.ts'
export { AiAssistantEntryButton } from './entry-button.tsx'
export { AssistantPage, ImportBookDialog, useAssistantRail, useAssistantSidebar } from './assistant-views.tsx'
export { useRunSummaries } from './attention/attention-dot.tsx'
export { toolAboutKey, toolLabelKey } from './cards/registry.ts'
export { isCompactCommand } from './compact-command.ts'
export { NoModelError, startConversation } from './start-conversation.ts'
export { useOpenSession } from './use-open-session.ts'
