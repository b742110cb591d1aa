export { AssistantConversationOpening } from './conversation-opening.tsx'
