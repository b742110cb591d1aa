/*
 * Offers the composer a command that sums up the stored conversation, together with one line of
 * notice about how that went. `run` passes through `useAction`, which supplies the pending flag
 * and the error, while `outcome` keeps only a message key that is translated on render. Progress
 * hides an error, and an error hides an outcome.
 */
import { useState } from 'react'
import type { SessionCompaction } from '../../../shared/assistant/index.ts'
import {
  describeModelFailure,
  errorForAuthor,
  type MessageKey,
  quillVane,
  useAction,
  useTranslation,
} from '../../shell/index.ts'
import { COMPACT } from '../compact-command.ts'
import type { InvocableCommand } from '../message/index.ts'

/** Sums up a conversation at the author's word. A new one is not even stored. */
export function useCompactCommand(sessionId: string, isNew: boolean) {
  const { t, lang } = useTranslation()
  const [outcome, setOutcome] = useState<MessageKey>()
  const { run, isPending, error } = useAction(async () => {
    // Wipes what an earlier run has left, so that an old outcome can't reappear once this one
    // ends. A new conversation gets its answer here, without a request.
    setOutcome(isNew ? 'ai.assistant.compact.nothing' : undefined)
    if (isNew) return
    try {
      setOutcome(outcomeOf(await quillVane.runAiAssistantSessionCompact({ sessionId, language: lang })))
    } catch (error) {
      const said = await describeModelFailure(error)
      // A failure that can't be described is thrown on unchanged.
      throw said === undefined ? error : errorForAuthor(said)
    }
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

/**
 * `compacted` decides first: a reason is read only when nothing was summed up.
 */
function outcomeOf({ compacted, reason }: SessionCompaction): MessageKey {
  if (compacted) return 'ai.assistant.compact.done'
  return reason ? `ai.assistant.compact.${reason}` : 'ai.assistant.compact.nothing'
}
