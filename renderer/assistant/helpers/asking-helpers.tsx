import { isTerminalRunStatus } from '../../../shared/assistant/records.ts'
import { StatusMessage, useTranslation } from '../../shell/index.ts'
import { useAgentRunSelector } from '../runs/index.ts'
import { HelperLine } from './helper-line.tsx'
import { isAtWork } from './helper-status.tsx'
import { useHelpers } from './use-helpers.ts'

/** Behind the end of an answer: helpers that go on without it. One that has asked something waits for the next message. */
export function HelpersAtWork({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation()
  const status = useAgentRunSelector(sessionId, (snapshot) => snapshot.status)
  const runId = useAgentRunSelector(sessionId, (snapshot) => snapshot.runId)
  const hasEnded = status !== null && isTerminalRunStatus(status)
  const helpers = useHelpers(sessionId, hasEnded)?.filter(isAtWork) ?? []
  // Those of the latest answer have their line there.
  const earlier = helpers.filter(({ parentRunId }) => parentRunId !== runId)
  if (!hasEnded || helpers.length === 0) return null
  return (
    <div className="flex flex-col gap-2 py-2">
      {earlier.map((helper) => (
        <HelperLine key={helper.id} helper={helper} />
      ))}
      {helpers.some((helper) => helper.status === 'waiting_parent') && (
        <StatusMessage>{t('ai.assistant.subagent.asksYou')}</StatusMessage>
      )}
    </div>
  )
}
