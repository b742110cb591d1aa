import { registerAllowedIpcHandler } from '../../ipc/index.ts'
import { localDataPaths } from '../../runtime/index.ts'
import { applicationPorts } from './ports.ts'

export function registerAppHandlers(): void {
  const { application } = applicationPorts
  if (!application) return
  registerAllowedIpcHandler('appGetVersion', () => application.version)
  registerAllowedIpcHandler('appOpenLocalDataDir', async () => {
    await application.openFolder(localDataPaths().accountDataRoot)
  })
}
