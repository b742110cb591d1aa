import { useNavigate, useRouter } from '@tanstack/react-router'
import { useEffect, useRef, useState } from 'react'
import type { AssistantScope } from '../../../../shared/assistant/index.ts'
import { quillVane, useTranslation } from '../../../shell/index.ts'
import { type MountedSession, useAiAssistantStore } from '../../assistant-store.ts'
import { endDraft, holdDraft, saveWordsOfDeleted, takeWordsAlong } from '../../composer/index.ts'
import { useAgentRunSelector } from '../../runs/index.ts'
import { findSession, useSessionGroups } from '../../sessions/index.ts'
import { ASSISTANT_PAGE, useShownPage } from '../../use-shown-page.ts'
import { mountAddressed, mountDraft, mountLatest, mountSession } from './mount-session.ts'
import { isAbout, resolveMountedSession, routeScopeOf, scopeKey } from './scope.ts'

/**
 * Decides which conversation the pane shows: the one that somebody asked for, the one that the address names, else the
 * latest about what the page shows.
 */
export function useMountedSession(isPage: boolean) {
  const { lang } = useTranslation()
  const navigate = useNavigate()
  const router = useRouter()
  const { pathname, session } = useShownPage()
  const addressed = isPage ? session : undefined
  const { mounted, mountFailure, hasExplicitScopeIntent, chatIntentRevision } = useAiAssistantStore()
  const routeScope = routeScopeOf(pathname)
  const routeKey = scopeKey(routeScope)
  /** What the page was about when the conversation was chosen. */
  const [chosenFor, setChosenFor] = useState(() =>
    mounted && router.state.location.state.keepsConversation ? routeKey : undefined,
  )
  const isAnswering = useAgentRunSelector(mounted?.sessionId ?? null, ({ isLoading }) => isLoading)
  const forgetAddress = () => void navigate({ to: ASSISTANT_PAGE, search: {}, state: true, replace: true })

  useEffect(() => {
    const store = useAiAssistantStore.getState()
    const request = store.takePaneRequest()
    const isActivation = chosenFor === undefined
    const isRouteChange = !isActivation && chosenFor !== routeKey
    // oxlint-disable-next-line react-hooks/set-state-in-effect -- the choice is made here, and shows from here on
    setChosenFor(routeKey)
    if (isRouteChange) store.setExplicitScopeIntent(false)

    if (request?.kind === 'draft') mountDraft(request.scope, true)
    else if (addressed !== undefined) {
      if (store.mounted?.sessionId !== addressed) void mountAddressed(addressed, forgetAddress)
    } else if (request) mountSession({ sessionId: request.sessionId, scope: request.scope, isDraft: false })
    else if (isActivation || isRouteChange || !store.mounted) {
      const outcome = resolveMountedSession(routeScope, store.mounted, isAnswering)
      if (outcome === 'draft') mountDraft(routeScope, true)
      else if (outcome === 'resolve') {
        store.unmount()
        void mountLatest(routeScope)
      }
    }
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the path matters only where its key does
  }, [routeKey, addressed, chatIntentRevision])

  useMovingOn(mounted, (scope) => {
    if (addressed !== undefined) forgetAddress()
    if (mounted && saveWordsOfDeleted(mounted.sessionId, scope)) mountDraft(scope, false)
    else void mountLatest(scope)
  })

  const draftScope = mounted?.isDraft ? mounted.scope : undefined
  useEffect(() => draftScope && holdDraft(draftScope), [draftScope])

  const stored = useRef<string>(null)
  /**
   * Before the first message of a new conversation, or its first file. Of several files each asks for it in its turn, and by
   * then the author may be about to begin another one.
   */
  const persistDraft = async () => {
    if (!mounted?.isDraft || stored.current === mounted.sessionId) return
    const { sessionId, scope } = mounted
    const { draftApprovalMode, setDraftApprovalMode, setMounted } = useAiAssistantStore.getState()
    await quillVane.createAiAssistantSession({ id: sessionId, language: lang, ...scope })
    if (draftApprovalMode !== 'manual')
      await quillVane.setAgentSettings({ sessionId, approvalMode: draftApprovalMode })
    setDraftApprovalMode('manual')
    stored.current = sessionId
    endDraft(scope, sessionId)
    // The author may look at another one by now.
    if (useAiAssistantStore.getState().mounted?.sessionId !== sessionId) return
    setMounted({ sessionId, scope, isDraft: false })
    if (isPage && router.state.location.pathname === ASSISTANT_PAGE)
      void navigate({ to: ASSISTANT_PAGE, search: { session: sessionId }, state: true, replace: true })
  }

  /** The author chooses what to talk about. */
  const open = (scope: AssistantScope) => {
    useAiAssistantStore.getState().setExplicitScopeIntent(true)
    if (addressed !== undefined) void navigate({ to: ASSISTANT_PAGE, search: {}, state: true })
    if (!mounted?.isDraft) return void mountLatest(scope)
    takeWordsAlong(mounted.scope, scope)
    mountDraft(scope, true)
  }
  const { value: groups } = useSessionGroups()
  const madeProjectId = groups && mounted ? findSession(groups, mounted.sessionId)?.madeProjectId : undefined
  const isElsewhere =
    mounted !== null &&
    !hasExplicitScopeIntent &&
    routeScope.scopeType === 'project' &&
    routeScope.projectId !== madeProjectId &&
    !isAbout(mounted, routeScope)
  /** Whoever opens the pane and writes at once means this page, not the conversation that stood here before. */
  const isOutdated =
    addressed === undefined
      ? chosenFor !== routeKey && resolveMountedSession(routeScope, mounted, isAnswering) !== 'keep'
      : mounted?.sessionId !== addressed
  return {
    mounted: isOutdated ? null : mounted,
    failure: mountFailure,
    persistDraft,
    open,
    /** The page shows another novel than the conversation is about. */
    mismatch: isElsewhere ? routeScope : undefined,
  }
}

/** A conversation that was deleted, here or in another window, gives way to another one. */
function useMovingOn(mounted: MountedSession | null, moveOn: (scope: AssistantScope) => void): void {
  const sessionId = mounted?.isDraft === false ? mounted.sessionId : null
  const { value: groups } = useSessionGroups()
  const isUnreadable = useAgentRunSelector(sessionId, ({ reading }) => reading === 'failed')
  const isListed = groups?.some(({ sessions }) => sessions.some(({ id }) => id === sessionId))
  /** A new conversation is listed a moment after it was made. */
  const seen = useRef<string>(null)
  useEffect(() => {
    if (isListed) seen.current = sessionId
    else if (mounted && sessionId && isListed === false && (seen.current === sessionId || isUnreadable)) {
      seen.current = null
      moveOn(mounted.scope)
    }
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- only when it leaves the list
  }, [isListed, isUnreadable, sessionId])
}
