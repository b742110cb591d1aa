import type { ToolAgent } from '../../shared/assistant/index.ts'
import { definePorts, type LocalDatabase } from '../runtime/index.ts'

/** Whose tools are wanted, and for which conversation. */
export interface ToolScope {
  database: LocalDatabase
  sessionId: string
  scopeType: 'global' | 'project'
  projectId: string | null
  agent: ToolAgent
  language: 'zh-CN' | 'en-US'
  /** Without a run the list only tells what would be offered. */
  runId: string | null
}

/** A tool as the model is offered it. */
export interface AssistantTool {
  name: string
  description: string
  /** Plain JSON Schema: with any other form the agent framework answers wrong input itself, and nobody hears of it. */
  inputSchema: Record<string, unknown>
  execute(input: unknown, context: { toolCallId: string; abortSignal: AbortSignal }): Promise<unknown>
}

/** What a turn asks of subjects that come after the assistant. */
export interface AssistantPorts {
  /** In the order of `shared/assistant/tools.ts`. */
  createAssistantTools(scope: ToolScope): readonly AssistantTool[]
}

export const { ports: assistantPorts, connect: connectAssistantPorts } = definePorts<AssistantPorts>({
  createAssistantTools: () => [],
})
