import type { ToolItemState } from '../../../shared/assistant/turn/index.ts'
import type { MessageKey } from '../../shell/index.ts'

interface ToolStage {
  /** Something happens right now. */
  moving: boolean
  labelKey?: MessageKey
}

const STAGES: Partial<Record<ToolItemState, ToolStage>> = {
  receiving_input: { moving: true, labelKey: 'ai.assistant.tool.stage.input' },
  running: { moving: true, labelKey: 'ai.assistant.tool.stage.running' },
  awaiting_execution: { moving: false, labelKey: 'ai.assistant.tool.stage.waiting' },
  approval_required: { moving: false, labelKey: 'ai.assistant.activity.waitingApproval' },
  interrupted: { moving: false, labelKey: 'ai.assistant.tool.stage.interrupted' },
}

/** What to say of a call beside its name. A call that is done needs no words. */
export const toolStage = (state: ToolItemState): ToolStage => STAGES[state] ?? { moving: false }
