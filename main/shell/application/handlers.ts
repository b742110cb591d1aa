/*
 * Answers a page's requests about the program itself: its version, its data folder and the zoom of
 * its window.
 */
import { z } from 'zod'
import { answer, noInput } from '../../ipc/index.ts'
import { accountRuntime, localDataPaths } from '../../runtime/index.ts'
import { applicationPorts } from './ports.ts'

export function registerAppHandlers(): void {
  const { application } = applicationPorts
  // Without a desktop nothing is registered at all.
  if (!application) return
  answer('appGetVersion', noInput, () => application.version)
  answer('appOpenLocalDataDir', noInput, async () => {
    const { accountDataRoot, appDataRoot } = localDataPaths()
    // Signed out there is no folder of an account.
    await application.openOutside(accountRuntime.userId === null ? appDataRoot : accountDataRoot)
  })
  // Zooms the window that asks; the input cannot name another.
  answer('appZoomWindow', z.strictObject({ key: z.enum(['+', '-', '0']) }), ({ key }, { page }) =>
    application.zoomWindow(key, page.windowId),
  )
}
