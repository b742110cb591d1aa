import type { ToolName } from '../../../shared/assistant/index.ts'
import {
  checkToolInput,
  parseToolArgsJson,
  toolInputSchema,
} from '../../../shared/assistant/tool-input/index.ts'
import { sanitizeErrorText } from '../../ipc/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import {
  type AssistantTool,
  beginToolExecution,
  documentFailure,
  executionSupervisor,
} from '../../assistant/calls/index.ts'
import {
  settleExecution,
  type ToolEnd,
  type ToolInstance,
  writeRunEvents,
} from '../../assistant/record/index.ts'
import type { ToolDefinition } from '../catalogue/tool.ts'

/** Ties a tool to the run of its turn. */
export function bindTool(name: ToolName, definition: ToolDefinition, scope: ToolScope): AssistantTool {
  const { description, input: schema, prepare } = definition
  const { database } = scope
  const inputSchema = toolInputSchema(schema)
  const check = (args: unknown) => checkToolInput(args, schema, inputSchema, prepare)

  async function execute(call: ToolInstance, signal: AbortSignal): Promise<ToolEnd> {
    try {
      const checked = check(parseToolArgsJson(call.args).value)
      if (!checked.ok) throw new Error('The gate has let invalid input pass.')
      const context = { instanceId: call.id, runId: call.runId, toolName: name, signal }
      return { phase: 'succeeded', result: await definition.run(checked.input, context) }
    } catch (error) {
      const refused = documentFailure(error)
      if (refused) return { phase: 'succeeded', result: refused }
      const errorMessage = sanitizeErrorText(error instanceof Error ? error.message : String(error))
      return { phase: 'failed', errorMessage }
    }
  }

  return {
    name,
    description,
    inputSchema,
    check,
    async run(call, signal) {
      if (!(await beginToolExecution(database, call))) return
      const completion = execute(call, signal).then((end) =>
        writeRunEvents(database, (connection, append) => settleExecution(connection, append, call.id, end)),
      )
      executionSupervisor.registerExecution({ runId: call.runId, sessionId: call.sessionId, completion })
      await completion
    },
  }
}
