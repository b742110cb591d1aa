// New versions of this program: found, fetched and installed, and the notes on what each has brought.
import { connectPreferencePorts } from '../preferences/ports.ts'
import { updateController } from './service.ts'

export { registerUpdateHandlers } from './handlers.ts'
export { connectUpdatePorts } from './ports.ts'
export { initializeUpdater, resumeUpdateChecks, updateFeed } from './service.ts'

connectPreferencePorts({
  reconcileAutomaticUpdates: (isEnabled) => updateController()?.setAutomatic(isEnabled),
})
