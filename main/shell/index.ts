// The desktop side of the application: windows, the account, preferences.
export * from './account/index.ts'
export { shellSubsystem } from './subsystem.ts'
export { isUnauthenticated } from './backend/index.ts'
export { confirmDestructiveAction } from './application/confirm.ts'
export { type Application, applicationPorts, connectApplication } from './application/ports.ts'
export { connectPreferencePorts } from './preferences/ports.ts'
export { getAppPreferences, patchAppPreferences } from './preferences/store.ts'
export { type AppWindow, AppWindows } from './windows/app-windows.ts'
export { keepZoom, readZoom } from './windows/zoom.ts'
export {
  ExternalOpenBlockedError,
  ExternalOpenFailedError,
  openExternalStrict,
} from './windows/external-open.ts'
export {
  recoverFromReset,
  ResetRecoveryHaltError,
  resetRecoveryCopy,
  runResetTrashSweep,
} from './reset/index.ts'
export { connectUpdatePorts, initializeUpdater, updateFeed } from './updates/index.ts'
export { createPageFiles } from './windows/page-files.ts'
export * from './media/index.ts'
export * from './notifications/index.ts'
