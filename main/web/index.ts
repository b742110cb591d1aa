// What the assistant reads of the open web, of which nothing is kept, and what the program's maker publishes of books. No
// page reaches this computer's own network.

import { closePublicFetch, renewPublicFetch } from '../network/index.ts'
import { connectResearchPorts, delegateReading } from '../research/index.ts'
import type { Subsystem } from '../runtime/index.ts'
import { registerHelperKind } from '../subagents/index.ts'
import { connectTemplatePorts } from '../templates/index.ts'
import { registerTools } from '../tools/index.ts'
import { knownOfficialBooks, listOfficialBooks } from './catalogue/directory.ts'
import { registerRankingsHandlers } from './catalogue/handlers.ts'
import { readOfficialTemplate, readOfficialTemplates } from './catalogue/official-templates.ts'
import { readOfficialPair } from './catalogue/pairs.ts'
import { webPorts } from './ports.ts'

export { connectWebBrowser } from './ports.ts'

// The ports are handed over while this module loads: importing it is what connects the catalogue's
// readers to templates and research.
connectTemplatePorts({ readOfficialTemplate, readOfficialTemplates })
connectResearchPorts({ knownOfficialBooks, listOfficialBooks, readOfficialPair })
// The tools are imported inside the callback, so loading this module doesn't by itself load them.
registerTools(async () => (await import('./tools/index.ts')).webTools)
registerHelperKind({
  profile: 'web_research',
  role: 'web_helper',
  begin: delegateReading,
  purpose:
    'looks something up on the public web and reports with the addresses of its sources. It can ask nothing back. What you tell it may reach search services: say what is to be found out, and quote nothing of the novel.',
})

export const webSubsystem: Subsystem = {
  registerRankingsHandlers,
  async closePublicWebReader() {
    // Both closings start together, so neither waits for the other. Where no browser is connected,
    // the second entry is undefined and the call waits for the fetch side alone. If one of them
    // fails, the call rejects at once, though the other may still be running.
    await Promise.all([closePublicFetch(), webPorts.browser?.closeHiddenPages()])
  },
  renewPublicWebTransport: renewPublicFetch,
}
