import { z } from 'zod'
import { answer, noInput } from '../../ipc/index.ts'
import { localDataPaths } from '../../runtime/index.ts'
import { applicationPorts } from './ports.ts'

export function registerAppHandlers(): void {
  const { application } = applicationPorts
  if (!application) return
  answer('appGetVersion', noInput, () => application.version)
  answer('appOpenLocalDataDir', noInput, async () => {
    await application.openFolder(localDataPaths().accountDataRoot)
  })
  answer('appZoomWindow', z.strictObject({ key: z.enum(['+', '-', '0']) }), ({ key }, { page }) =>
    application.zoomWindow(key, page.windowId),
  )
}
