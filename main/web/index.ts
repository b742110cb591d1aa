// What the assistant reads of the open web, of which nothing is kept, and which books lead the charts. No page reaches this
// computer's own network.

import { closePublicFetch, renewPublicFetch } from '../network/index.ts'
import { delegateReading } from '../research/index.ts'
import type { Subsystem } from '../runtime/index.ts'
import { registerHelperKind } from '../subagents/index.ts'
import { registerTools } from '../tools/index.ts'
import { registerChartHandlers } from './catalogue/handlers.ts'
import { webPorts } from './ports.ts'

export { connectWebBrowser } from './ports.ts'

registerTools(async () => (await import('./tools/index.ts')).webTools)
registerHelperKind({
  profile: 'web_research',
  role: 'web_helper',
  begin: delegateReading,
  purpose:
    'looks something up on the public web and reports with the addresses of its sources. It can ask nothing back. What you tell it may reach search services: say what is to be found out, and quote nothing of the novel.',
})

export const webSubsystem: Subsystem = {
  registerRankingsHandlers: registerChartHandlers,
  async closePublicWebReader() {
    await Promise.all([closePublicFetch(), webPorts.browser?.closeHiddenPages()])
  },
  renewPublicWebTransport: renewPublicFetch,
}
