// One notification per subject, written by its owner, for an author who was elsewhere when it changed.
export { registerNotificationHandlers } from './handlers.ts'
export { connectNotificationPorts } from './ports.ts'
export {
  projectTaskNotification,
  publishNotification,
  readNotificationOf,
  type TaskNotificationInput,
} from './publish.ts'
