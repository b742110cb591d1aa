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
      await read.refresh()
    } finally {
      setChosen(undefined)
    }
  }, 'ai.assistant.agentMode.persistFailed')

  if (isDraft) {
    return {
      mode: draftApprovalMode,
      error: undefined,
      isBusy: false,
      change: setDraftApprovalMode,
      retry: () => {},
    }
  }
  const hasNoAnswer = read.error !== undefined && !read.isLoading
  return {
    mode: chosen ?? read.value?.approvalMode,
    error: saving.error ?? (hasNoAnswer ? t('ai.assistant.agentMode.loadFailed') : undefined),
    isBusy: saving.isPending || read.value === undefined,
    change: (mode: ApprovalMode) => void saving.run(mode),
    retry: () => {
      saving.clearError()
      void read.refresh()
    },
  }
}
