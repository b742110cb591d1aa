import { useRouter } from '@tanstack/react-router'
import { useAiAssistantStore } from './assistant-store.ts'
import { ASSISTANT_PAGE } from './use-shown-page.ts'

declare module '@tanstack/history' {
  interface HistoryState {
    /** The page from which the author has come to the assistant's own, with the pane beside it. */
    assistantCameFrom?: string
    /** The conversation has come along from its other place, whatever this page is about. */
    keepsConversation?: boolean
  }
}

/** Takes the conversation from the pane to the assistant's own page, and remembers the way back. */
export function useExpandAssistant(): () => void {
  const router = useRouter()
  return () => {
    const { mounted } = useAiAssistantStore.getState()
    void router.navigate({
      to: ASSISTANT_PAGE,
      search: mounted && !mounted.isDraft ? { session: mounted.sessionId } : {},
      state: { assistantCameFrom: router.state.location.href, keepsConversation: true },
    })
  }
}
