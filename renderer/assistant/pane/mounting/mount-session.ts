import type { AssistantScope } from '../../../../shared/assistant/index.ts'
import { quillVane } from '../../../shell/index.ts'
import { type MountedSession, useAiAssistantStore } from '../../assistant-store.ts'
import { draftSessionId, endDraft } from '../../composer/index.ts'
import { agentRunRegistry } from '../../runs/index.ts'
import { findSession } from '../../sessions/index.ts'
import { scopeOfSession } from './scope.ts'

/** Moves on with everything that is mounted or looked for: what is found later is about something else. */
let latest = 0

export function mountSession(mounted: MountedSession): void {
  latest++
  if (mounted.isDraft) agentRunRegistry.beginDraft(mounted.sessionId)
  // The page may have ended while it was being stored.
  else endDraft(mounted.scope, mounted.sessionId)
  useAiAssistantStore.getState().setMounted(mounted)
}

/** A new conversation. One that was begun and not sent is the same again, with what the author has written in it. */
export const mountDraft = (scope: AssistantScope, isWanted: boolean): void =>
  mountSession({ sessionId: draftSessionId(scope), scope, isDraft: true, isWanted })

/** The latest conversation about this, else a new one. */
export const mountLatest = (scope: AssistantScope): Promise<void> =>
  find(async (isCurrent) => {
    const [session] = await quillVane.listAiAssistantSessions(scope)
    if (!isCurrent()) return
    if (session) mountSession({ sessionId: session.id, scope, isDraft: false })
    else mountDraft(scope, false)
  })

/** The conversation of an address, which may have been deleted since. */
export const mountAddressed = (sessionId: string, onMissing: () => void): Promise<void> =>
  find(async (isCurrent) => {
    const groups = await quillVane.listAiAssistantSessionGroups()
    if (!isCurrent()) return
    const session = findSession(groups, sessionId)
    if (session) mountSession({ sessionId, scope: scopeOfSession(session), isDraft: false })
    else onMissing()
  })

/** The pane says when the reading fails, and offers to try again. */
async function find(read: (isCurrent: () => boolean) => Promise<void>): Promise<void> {
  const attempt = ++latest
  const isCurrent = () => attempt === latest
  const { setMountFailure } = useAiAssistantStore.getState()
  setMountFailure(null)
  try {
    await read(isCurrent)
  } catch {
    if (isCurrent()) setMountFailure({ retry: () => void find(read) })
  }
}
