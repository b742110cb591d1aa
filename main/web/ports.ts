import type { HiddenPage, HiddenPageRequest } from '../../desktop/index.ts'
import { definePorts } from '../runtime/index.ts'

/** The browser of the author's computer, as far as reading the web needs it. */
export interface WebBrowser {
  openHiddenPage(wanted: HiddenPageRequest): Promise<HiddenPage>
  closeHiddenPages(): Promise<void>
  userAgent(): Promise<string>
}

/** Without a desktop around the program there is none, and pages are read without it. */
export const { ports: webPorts, connect: connectWebBrowser } = definePorts<{ browser?: WebBrowser }>({})
