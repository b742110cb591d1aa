export { SessionContextUsage } from './session-context-usage.tsx'
