export { LocalDataDirectorySection } from './data-folder-section.tsx'
export { LocalDataResetSection } from './reset-section.tsx'
export { LocalStorageSection } from './storage-section.tsx'
export { CheckForUpdates, UpdateSettings } from './updates-section.tsx'
