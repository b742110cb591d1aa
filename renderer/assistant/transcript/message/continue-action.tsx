/*
 * Offers the way on below an answer that was cut off: a button that has the run registry continue
 * the source run, or a notice that comes with a delay when continuing is ruled out. A refusal
 * arrives as the message of a thrown Error, and the known ones are turned into a translated text
 * for the author. The action holds the pending state and the error that the button and the line
 * beside it show.
 */
import type { ContinueRefusal } from '../../../../shared/assistant/index.ts'
import { Button } from '../../../kit/index.ts'
import {
  Delayed,
  errorForAuthor,
  type MessageKey,
  StatusMessage,
  useAction,
  useTranslation,
} from '../../../shell/index.ts'
import { useAgentRunRegistry } from '../../runs/index.ts'

interface AssistantContinueActionProps {
  sessionId: string
  sourceRunId: string
  /** Otherwise something may have been changed, and only the author can see whether it was. */
  canContinue: boolean
}

const REFUSALS: Record<ContinueRefusal, MessageKey | undefined> = {
  REQUEST_FORMAT_CHANGED: 'ai.assistant.work.formatChanged',
  OUTCOME_UNKNOWN: 'ai.assistant.work.blocked',
  NOT_CONTINUABLE: 'ai.assistant.work.notContinuable',
}

/** Below an answer that the end of the program has cut off. */
export function AssistantContinueAction({
  sessionId,
  sourceRunId,
  canContinue,
}: AssistantContinueActionProps) {
  const { t } = useTranslation()
  const registry = useAgentRunRegistry()
  const continuing = useAction(async () => {
    try {
      await registry.continueRun(sessionId, sourceRunId)
    } catch (error) {
      // The cast checks nothing: a message without an entry in the table gives undefined, and the
      // error is then thrown on as it came.
      const refusal = error instanceof Error && REFUSALS[error.message as ContinueRefusal]
      throw refusal ? errorForAuthor(t(refusal)) : error
    }
  }, 'ai.assistant.work.continueFailed')
  // It takes a moment to know.
  if (!canContinue)
    return (
      <Delayed>
        <StatusMessage>{t('ai.assistant.work.blocked')}</StatusMessage>
      </Delayed>
    )
  return (
    <div className="flex flex-wrap items-center gap-3">
      <Button
        size="sm"
        label={t('ai.assistant.work.continue')}
        isLoading={continuing.isPending}
        onClick={() => {
          if (!continuing.isPending) void continuing.run()
        }}
      />
      {continuing.error && <StatusMessage tone="error">{continuing.error}</StatusMessage>}
    </div>
  )
}
