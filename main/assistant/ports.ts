import { definePorts } from '../runtime/index.ts'
import type { AssistantTool } from './calls/index.ts'
import type { ToolScope } from './tool-scope.ts'

/** What a turn asks of subjects that come after the assistant. */
interface AssistantPorts {
  /** In the order of `shared/assistant/tools.ts`. */
  createAssistantTools(scope: ToolScope): Promise<readonly AssistantTool[]>
}

export const { ports: assistantPorts, connect: connectAssistantPorts } = definePorts<AssistantPorts>({
  createAssistantTools: async () => [],
})
