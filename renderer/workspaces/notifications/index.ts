export { NotificationsWorkspace } from './notifications-workspace.tsx'
