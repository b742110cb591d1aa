import type { RunRole, ToolAgent } from '../../shared/assistant/index.ts'
import { definePorts, type LocalDatabase } from '../runtime/index.ts'
import type { AssistantTool } from './calls/index.ts'

/** Whose tools are wanted, and for which conversation. */
export interface ToolScope {
  database: LocalDatabase
  sessionId: string
  scopeType: 'global' | 'project'
  projectId: string | null
  role: RunRole
  agent: ToolAgent
  /** Of what the program tells the model. */
  language: 'zh-CN' | 'en-US'
  /** Of the author's screen. */
  interfaceLanguage: string
  /** Without a run the list only tells what would be offered. */
  runId: string | null
}

/** What a turn asks of subjects that come after the assistant. */
interface AssistantPorts {
  /** In the order of `shared/assistant/tools.ts`. */
  createAssistantTools(scope: ToolScope): Promise<readonly AssistantTool[]>
}

export const { ports: assistantPorts, connect: connectAssistantPorts } = definePorts<AssistantPorts>({
  createAssistantTools: async () => [],
})
