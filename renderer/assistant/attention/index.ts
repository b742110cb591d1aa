// What the author has seen of runs, and what they should look at.
export { AssistantNotificationVisibility, EndOfRun } from './notification-visibility.tsx'
