export { AiAssistantMessageList } from './message-list.tsx'
