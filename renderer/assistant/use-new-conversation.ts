import { useNavigate } from '@tanstack/react-router'
import type { AssistantScope } from '../../shared/assistant/index.ts'
import { useAiAssistantStore } from './assistant-store.ts'
import { ASSISTANT_PAGE, useShownPage } from './use-shown-page.ts'

/** Begins another conversation in the place of the one that is shown, which is stored with its first message. */
export function useNewConversation(): (scope: AssistantScope) => Promise<void> {
  const navigate = useNavigate()
  const isPage = useShownPage().pathname === ASSISTANT_PAGE
  return async (scope) => {
    // The address would lead back to the earlier one.
    if (isPage) await navigate({ to: ASSISTANT_PAGE, search: {}, state: true })
    const { requestNewDraft, requestComposerFocus } = useAiAssistantStore.getState()
    requestNewDraft(scope)
    requestComposerFocus()
  }
}
