import type { ToolName } from '../../../shared/assistant/index.ts'
import type { CheckedToolInput } from '../../../shared/assistant/tool-input/index.ts'
import type { ToolInstance } from '../record/index.ts'

/** A tool of one turn: what the model is offered, and how the turn has a call run. */
export interface AssistantTool {
  name: ToolName
  description: string
  inputSchema: Record<string, unknown>
  /** Repairs and judges what a model sent. The gate asks before anything else, so that no author sees a broken call. */
  check(args: unknown): CheckedToolInput<unknown>
  /**
   * Has a stored call run, and settles it. Whatever the tool does wrong becomes the call's result; what rejects is a
   * failed save, and ends the turn.
   */
  run(call: ToolInstance, signal: AbortSignal): Promise<void>
}
