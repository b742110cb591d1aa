// What the assistant reads of the open web. Nothing of it is kept, and no page reaches this computer's own network.

import { closePublicFetch, renewPublicFetch } from '../network/index.ts'
import type { Subsystem } from '../runtime/index.ts'
import { registerTools } from '../tools/index.ts'
import { webPorts } from './ports.ts'

export { connectWebBrowser } from './ports.ts'

registerTools(async () => (await import('./tools/index.ts')).webTools)

export const webSubsystem: Subsystem = {
  async closePublicWebReader() {
    await Promise.all([closePublicFetch(), webPorts.browser?.closeHiddenPages()])
  },
  renewPublicWebTransport: renewPublicFetch,
}
