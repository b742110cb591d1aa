import { registerAllowedIpcHandler } from '../../ipc/index.ts'
import { localDataPaths } from '../../runtime/index.ts'
import { novelPorts } from '../ports.ts'

/** Requests about the program itself; without a program around it, as in a test, there is nothing to ask. */
export function registerAppHandlers(): void {
  const { application } = novelPorts
  if (!application) return
  registerAllowedIpcHandler('appGetVersion', () => application.version)
  registerAllowedIpcHandler('appOpenLocalDataDir', async () => {
    await application.openFolder(localDataPaths().accountDataRoot)
  })
}
