import { Button } from '../../../kit/index.ts'
import { Delayed, StatusMessage, useAction, useTranslation } from '../../../shell/index.ts'
import { useAgentRunRegistry } from '../../runs/index.ts'

interface AssistantContinueActionProps {
  sessionId: string
  sourceRunId: string
  /** Otherwise something may have been changed, and only the author can see whether it was. */
  canContinue: boolean
}

/** Below an answer that the end of the program has cut off. */
export function AssistantContinueAction({
  sessionId,
  sourceRunId,
  canContinue,
}: AssistantContinueActionProps) {
  const { t } = useTranslation()
  const registry = useAgentRunRegistry()
  const continuing = useAction(
    () => registry.continueRun(sessionId, sourceRunId),
    'ai.assistant.work.continueFailed',
  )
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
