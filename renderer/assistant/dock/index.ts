// What can be looked at beside a conversation.
export { ConversationDock, useCanOpenDock } from './conversation-dock.tsx'
export { artifactIcon, artifactLabel, artifactTitle } from './tabs/artifact-name.tsx'
export { type ArtifactTabRef, tabKey } from './tabs/artifact.ts'
export { useDockStore } from './tabs/dock-store.ts'
export { useOpenArtifact } from './use-open-artifact.ts'
