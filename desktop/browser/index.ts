export { findBrowser, SWITCHES_OF_ROOT } from './installed.ts'
export { startBrowser, type RunningBrowser } from './process.ts'
export type { DevToolsPipe, Session } from './pipe.ts'
export type { PausedRequest, RemoteObject } from './protocol.ts'
