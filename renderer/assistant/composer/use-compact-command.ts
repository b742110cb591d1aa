import { useState } from 'react'
import { quillVane, useAction, useTranslation } from '../../shell/index.ts'
import type { InvocableCommand } from '../message/index.ts'

const COMPACT = 'compact'

/** The author wants the conversation summed up, and asks the model nothing. */
export const isCompactCommand = (text: string): boolean => text.trim() === `/${COMPACT}`

/** Sums up a conversation at the author's word. */
export function useCompactCommand(sessionId: string) {
  const { t, lang } = useTranslation()
  const [outcome, setOutcome] = useState<string>()
  const { run, isPending, error } = useAction(async () => {
    setOutcome(undefined)
    const { compacted } = await quillVane.runAiAssistantSessionCompact({ sessionId, language: lang })
    setOutcome(t(compacted ? 'ai.assistant.compact.done' : 'ai.assistant.compact.nothing'))
  }, 'ai.assistant.compact.failed')
  const command: InvocableCommand = {
    name: COMPACT,
    displayName: t('ai.assistant.compact.name'),
    description: t('ai.assistant.compact.description'),
  }
  return {
    command,
    run,
    isPending,
    /** What is going on, or what came of it. */
    notice: isPending ? t('ai.assistant.compact.inProgress') : (error ?? outcome),
    clear: () => setOutcome(undefined),
  }
}
