export type { PublishedRelease } from './feed.ts'
export { createUpdater, type Updater } from './updater.ts'
