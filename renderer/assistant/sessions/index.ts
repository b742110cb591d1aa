export { AiAssistantSessionHistory } from './session-history.tsx'
export { useSessionActions } from './session-menu.tsx'
export { SidebarSessions } from './sidebar-sessions.tsx'
export { findSession, useSessionGroups } from './use-session-groups.ts'
