import { quillVane } from '../../shell/index.ts'
import { createAgentRunRegistry } from './agent-run-registry.ts'
import { passNewsOn } from './news.ts'

export type { AgentRunRegistry } from './agent-run-registry.ts'
export { type AgentRunSnapshot, NO_SESSION_SNAPSHOT } from './snapshot.ts'
export {
  AgentRunRegistryContext,
  useAgentRun,
  useAgentRunRegistry,
  useAgentRunSelector,
} from './use-agent-run.ts'

/** The page's one registry. It begins to follow what lives as soon as somebody loads it. */
export const agentRunRegistry = createAgentRunRegistry(quillVane, passNewsOn)
void agentRunRegistry.hydrate().catch(() => {})
