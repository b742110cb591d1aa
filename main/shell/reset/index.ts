// Clears this device: one program decides on it, the next start moves all data away, and a sweep deletes it.
export { ResetRecoveryHaltError } from './commit.ts'
export { registerLocalDataResetHandlers } from './handlers.ts'
export { recoverFromReset, runResetTrashSweep } from './startup-notice.ts'
export { resetRecoveryCopy } from './texts.ts'
