import type { ToolItemState } from '../../../shared/assistant/turn/index.ts'
import type { MessageKey } from '../../shell/index.ts'

const STAGES: Partial<Record<ToolItemState, MessageKey>> = {
  receiving_input: 'ai.assistant.tool.stage.input',
  running: 'ai.assistant.tool.stage.running',
  awaiting_execution: 'ai.assistant.tool.stage.waiting',
  approval_required: 'ai.assistant.activity.waitingApproval',
  interrupted: 'ai.assistant.tool.stage.interrupted',
}

/** What to say of a call beside its name. A call that is done needs no words. */
export const toolStageKey = (state: ToolItemState): MessageKey | undefined => STAGES[state]
