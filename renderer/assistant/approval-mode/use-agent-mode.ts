/*
 * Gives the composer the same set of values and actions for a draft and for a stored conversation.
 * A draft's mode lives in the assistant store and nothing is sent; a stored one is read from the
 * settings, and each change is written and then read again. The hooks all run before the draft
 * branch, as React needs them in the same order at every render.
 */
import { useState } from 'react'
import type { AgentSettings } from '../../../shared/assistant/index.ts'
import { quillVane, useAction, useRead, useTranslation } from '../../shell/index.ts'
import { useAiAssistantStore } from '../assistant-store.ts'

type ApprovalMode = AgentSettings['approvalMode']

/** The approval mode of a conversation. What the author chooses shows at once, and goes back if it can't be stored. */
export function useComposerAgentMode(sessionId: string, isDraft: boolean) {
  const { t } = useTranslation()
  const { draftApprovalMode, setDraftApprovalMode } = useAiAssistantStore()
  const read = useRead(`agent-settings:${sessionId}`, () => quillVane.getAgentSettings({ sessionId }), {
    isEnabled: !isDraft,
  })
  const [chosen, setChosen] = useState<ApprovalMode>()
  const saving = useAction(async (approvalMode: ApprovalMode) => {
    setChosen(approvalMode)
    try {
      await quillVane.setAgentSettings({ sessionId, approvalMode })
      // Awaited before `chosen` is dropped, or the old mode would show again until the new one is
      // read.
      await read.refresh()
    } finally {
      // Also runs after a failure: the mode then falls back to the last one read.
      setChosen(undefined)
    }
  }, 'ai.assistant.agentMode.persistFailed')
  const takingBack = useAction(async (capability: string) => {
    await quillVane.setAgentSettings({ sessionId, askAgain: capability })
    await read.refresh()
  }, 'ai.assistant.agentMode.persistFailed')

  if (isDraft) {
    return {
      mode: draftApprovalMode,
      error: undefined,
      isBusy: false,
      change: setDraftApprovalMode,
      allowed: [],
      askAgain: () => {},
      refresh: () => {},
      retry: () => {},
    }
  }
  // An error doesn't count while a new read is under way.
  const hasNoAnswer = read.error !== undefined && !read.isLoading
  return {
    mode: chosen ?? read.value?.approvalMode,
    error:
      saving.error ?? takingBack.error ?? (hasNoAnswer ? t('ai.assistant.agentMode.loadFailed') : undefined),
    isBusy: saving.isPending || takingBack.isPending || read.value === undefined,
    change: (mode: ApprovalMode) => void saving.run(mode),
    /** What the author has allowed for good, in all conversations. */
    allowed: read.value?.alwaysAllowTools ?? [],
    askAgain: (capability: string) => void takingBack.run(capability),
    refresh: () => void read.refresh(),
    retry: () => {
      // These errors come before a failed load in `error`, so without clearing them the menu would
      // stay hidden after a good read.
      saving.clearError()
      takingBack.clearError()
      void read.refresh()
    },
  }
}
