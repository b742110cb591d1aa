export { AiAssistantSessionHistory } from './session-history.tsx'
export { useSessionDeletion } from './session-menu.tsx'
export { SidebarSessions } from './sidebar-sessions.tsx'
export { useSessionGroups } from './use-session-groups.ts'
