/*
 * Runs an undo and keeps track of how far it is. useUndo builds the request for one tool call, and
 * useWayBack wraps that or another async step in a single state which goes from idle to undoing
 * and then to undone or a failure. The state lives in the component that calls the hook, so a
 * remount starts at idle again.
 */
import { useState } from 'react'
import type { RunIdentity } from '../../../../shared/assistant/index.ts'
import { type MessageKey, quillVane } from '../../../shell/index.ts'
import { refreshConversation } from '../../refresh-conversation.ts'
import { errorCodeOf } from '../decisions/index.ts'

const REASONS: Record<string, MessageKey> = {
  CONFLICT: 'ai.assistant.continuation.undoWriteConflict',
  NOT_FOUND: 'ai.assistant.continuation.undoWriteExpired',
  PROJECT_UNAVAILABLE: 'ai.assistant.toolFailure.novelDeleted',
  DOCUMENT_NOT_FOUND: 'ai.assistant.dock.chapterDeleted',
}

export interface Undo {
  isPending: boolean
  isDone: boolean
  failureKey: MessageKey | undefined
  run: () => Promise<void>
}

/** Puts back what a call has overwritten, as long as nobody has changed it since. */
export const useUndo = (run: RunIdentity, toolInstanceId: string | undefined): Undo =>
  useWayBack(
    toolInstanceId === undefined
      ? undefined
      : async () => {
          await quillVane.undoToolWrite({ ...run, toolInstanceId })
          // Not awaited: the undo counts as done once the write is back, however long the refresh
          // takes.
          void refreshConversation(run.sessionId)
        },
  )

/** Follows a way back, and says why there was none. */
export function useWayBack(goBack: (() => Promise<unknown>) | undefined): Undo {
  // One value instead of three flags, so pending, done and failed can't hold at once. Undefined
  // means that nothing was tried yet.
  const [state, setState] = useState<'undoing' | 'undone' | { failureKey: MessageKey }>()
  return {
    isPending: state === 'undoing',
    isDone: state === 'undone',
    failureKey: typeof state === 'object' ? state.failureKey : undefined,
    run: async () => {
      if (!goBack) return
      // A new try replaces an earlier failure, which takes its message away.
      setState('undoing')
      try {
        await goBack()
        setState('undone')
      } catch (error) {
        setState({
          failureKey: REASONS[String(errorCodeOf(error))] ?? 'ai.assistant.continuation.undoWriteFailed',
        })
      }
    },
  }
}
