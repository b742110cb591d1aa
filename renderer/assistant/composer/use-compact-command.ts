import { useState } from 'react'
import type { SessionCompaction } from '../../../shared/assistant/index.ts'
import { type MessageKey, quillVane, useAction, useTranslation } from '../../shell/index.ts'
import { COMPACT } from '../compact-command.ts'
import type { InvocableCommand } from '../message/index.ts'

/** Sums up a conversation at the author's word. */
export function useCompactCommand(sessionId: string) {
  const { t, lang } = useTranslation()
  const [outcome, setOutcome] = useState<MessageKey>()
  const { run, isPending, error } = useAction(async () => {
    setOutcome(undefined)
    setOutcome(outcomeOf(await quillVane.runAiAssistantSessionCompact({ sessionId, language: lang })))
  }, 'ai.assistant.compact.failed')
  const refuse = () => setOutcome('ai.assistant.compact.alone')
  const command: InvocableCommand = {
    name: COMPACT,
    displayName: t('ai.assistant.compact.name'),
    description: t('ai.assistant.compact.description'),
    refuseBeside: refuse,
  }
  return {
    command,
    run,
    refuse,
    stop: () => quillVane.stopAiAssistantRun({ sessionId }),
    isPending,
    /** What is going on, or what came of it. */
    notice: isPending ? t('ai.assistant.compact.inProgress') : (error ?? (outcome && t(outcome))),
    clear: () => setOutcome(undefined),
  }
}

function outcomeOf({ compacted, reason }: SessionCompaction): MessageKey {
  if (compacted) return 'ai.assistant.compact.done'
  return reason ? `ai.assistant.compact.${reason}` : 'ai.assistant.compact.nothing'
}
