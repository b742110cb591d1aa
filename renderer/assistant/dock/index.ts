// What can be looked at beside a conversation.
export { ConversationDock, useCanOpenDock } from './conversation-dock.tsx'
export { useDockStore } from './tabs/dock-store.ts'
export { useOpenArtifact } from './use-open-artifact.ts'
export type { CollectionRef } from './viewers/artifact-collection.tsx'
export type { PlanRef } from './viewers/plan-artifact.tsx'
