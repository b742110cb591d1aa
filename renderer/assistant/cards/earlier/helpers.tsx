/*
 * Tells a call that addressed a helper or steered it, with the words that were sent and what came
 * of them. The helper is looked up by id among those of the running session, and its line is drawn
 * below only if it is found there.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { type MessageKey, useTranslation } from '../../../shell/index.ts'
import { HelperLine } from '../../helpers/helper-line.tsx'
import { useHelpers } from '../../helpers/use-helpers.ts'
import { useRunIdentity } from '../decisions/index.ts'
import { hasFailed, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import type { Told } from './changes.ts'

const TOOLS = [
  'send_subagent_message',
  'followup_subagent',
  'control_subagent',
  'cancel_subagent',
  'acknowledge_subagent_message',
  'acknowledge_subagent_result',
]
export const isToHelper = (toolName: string): boolean => TOOLS.includes(toolName)

/** What was said to a helper or done with it, and how that one stands now. */
export function ToHelper({ item, told: { args, result } }: { item: ToolItem; told: Told }) {
  const { t } = useTranslation()
  const { sessionId } = useRunIdentity()
  // Some calls name the helper in their arguments and others only in their result, so both are
  // tried.
  const id = textOf(args.subagentId) ?? textOf(result.subagentId)
  const helper = useHelpers(sessionId, id !== undefined)?.find((one) => one.id === id)
  const words = [args.content, args.instructions, args.message].map(textOf).find(Boolean)
  // Only a completed call that hasn't failed can have an outcome. In the other cases this is
  // falsy, and the disclosure is told to show its stage.
  const outcome = item.state === 'completed' && !hasFailed(item) && outcomeOf(result)
  return (
    <ToolDisclosure
      item={item}
      hasFailed={hasFailed(item)}
      hasStage={!outcome}
      trailing={outcome && t(outcome)}
      note={words && t('ai.assistant.quoted', { text: words })}
    >
      {helper && (
        <div className="mt-2 ps-5">
          <HelperLine helper={helper} />
        </div>
      )}
    </ToolDisclosure>
  )
}

/**
 * The first match wins, so a result that is both handled and cancelled is told as handled. A
 * status other than 'running' has no words of its own.
 */
function outcomeOf(result: Told['result']): MessageKey | undefined {
  if (result.acknowledged === true || result.handled === true) return 'ai.assistant.subagent.messageHandled'
  if (result.cancelled === true) return 'ai.assistant.subagent.resultCancelled'
  return result.status === 'running' ? 'ai.assistant.earlier.continued' : undefined
}
