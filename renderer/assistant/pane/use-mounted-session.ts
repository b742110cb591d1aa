/*
 * An effect chooses a conversation anew whenever the project in the path or the store's
 * chatIntentRevision changes. A waiting pane request wins; without one, the first session listed
 * for the scope is mounted, and an empty or failed list leads to a draft. Each of these choices
 * goes through mount, which tells the store before the state here changes. The hook hands out the
 * result together with the function that stores a draft.
 */
import { useLocation } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import type { AssistantScope } from '../../../shared/assistant/index.ts'
import { quillVane } from '../../shell/index.ts'
import { useAiAssistantStore } from '../assistant-store.ts'
import { draftSessionId, endDraft } from '../composer/index.ts'
import { useAgentRunRegistry } from '../runs/index.ts'

export interface MountedSession {
  sessionId: string
  scope: AssistantScope
  /** Not stored yet: that happens with its first message. */
  isDraft: boolean
}

/** The conversation that belongs to the page: the latest of its novel, or of no novel, else a new one. */
export function useMountedSession() {
  const registry = useAgentRunRegistry()
  const [mounted, setMounted] = useState<MountedSession>()
  // A path like /projects/p7/notes gives p7; /projects alone gives undefined, and with it the
  // global scope.
  const projectId = useLocation({ select: ({ pathname }) => /^\/projects\/([^/]+)/.exec(pathname)?.[1] })
  const intent = useAiAssistantStore(({ chatIntentRevision }) => chatIntentRevision)

  useEffect(() => {
    let isCurrent = true
    const mount = (session: MountedSession) => {
      if (session.isDraft) registry.beginDraft(session.sessionId)
      useAiAssistantStore.getState().setActiveSession(session.sessionId)
      setMounted(session)
    }
    const begin = (scope: AssistantScope) => mount({ sessionId: draftSessionId(scope), scope, isDraft: true })
    const request = useAiAssistantStore.getState().takePaneRequest()
    if (request?.kind === 'draft') begin(request.scope)
    else if (request) mount({ sessionId: request.sessionId, scope: request.scope, isDraft: false })
    else {
      const scope: AssistantScope = projectId ? { scopeType: 'project', projectId } : { scopeType: 'global' }
      quillVane.listAiAssistantSessions(scope).then(
        ([latest]) => {
          // An answer that comes after the project or intent changed belongs to an earlier choice,
          // and would otherwise replace the newer conversation.
          if (!isCurrent) return
          if (latest) mount({ sessionId: latest.id, scope, isDraft: false })
          else begin(scope)
        },
        () => {
          if (isCurrent) begin(scope)
        },
      )
    }
    return () => {
      isCurrent = false
    }
  }, [registry, projectId, intent])

  /** Before the first message of a new conversation. */
  const persistDraft = async () => {
    if (!mounted?.isDraft) return
    // Creation comes first: if it fails, the draft is not ended and isDraft stays true, so another
    // call tries again with the same id.
    await quillVane.createAiAssistantSession({ id: mounted.sessionId, ...mounted.scope })
    endDraft(mounted.scope)
    setMounted({ ...mounted, isDraft: false })
  }
  return { mounted, persistDraft }
}
