// Calls of tools that earlier versions had, told in today's words. Loaded when a conversation has one.
export { EarlierCall } from './earlier-call.tsx'
export { EarlierChanges } from './earlier-changes.tsx'
