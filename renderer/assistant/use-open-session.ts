import { useRouter } from '@tanstack/react-router'
import { useRef } from 'react'
import { quillVane } from '../shell/index.ts'
import { useAiAssistantStore } from './assistant-store.ts'
import { ASSISTANT_PAGE } from './use-shown-page.ts'

/** Shows a conversation where the author is: beside their page, or on the assistant's own. */
export function useOpenSession(): (sessionId: string) => Promise<void> {
  const router = useRouter()
  const latest = useRef(0)
  return async (sessionId) => {
    const call = ++latest.current
    const placeNow = () =>
      `${router.state.location.href} ${useAiAssistantStore.getState().chatIntentRevision} ${latest.current}`
    const asked = placeNow()
    const [{ scopeOfSession }, groups] = await Promise.all([
      import('./pane/mounting/scope.ts'),
      quillVane.listAiAssistantSessionGroups().catch(() => []),
    ])
    // Meanwhile the author has gone elsewhere, or wants to see something else.
    if (call !== latest.current || placeNow() !== asked) return
    const session = groups.flatMap(({ sessions }) => sessions).find(({ id }) => id === sessionId)
    if (!session || router.state.location.pathname === ASSISTANT_PAGE) {
      await router.navigate({ to: ASSISTANT_PAGE, search: { session: sessionId } })
      return
    }
    const { openSessionFromHistory, openAssistant } = useAiAssistantStore.getState()
    openSessionFromHistory(session.id, scopeOfSession(session))
    openAssistant()
  }
}
