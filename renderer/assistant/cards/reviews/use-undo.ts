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

/** Puts back what a call has overwritten, as long as nobody has changed it since. */
export function useUndo(run: RunIdentity, toolInstanceId: string | undefined) {
  const [state, setState] = useState<'undoing' | 'undone' | { failureKey: MessageKey }>()
  return {
    isPending: state === 'undoing',
    isDone: state === 'undone',
    failureKey: typeof state === 'object' ? state.failureKey : undefined,
    run: async () => {
      if (toolInstanceId === undefined) return
      setState('undoing')
      try {
        await quillVane.undoToolWrite({ ...run, toolInstanceId })
        setState('undone')
        void refreshConversation(run.sessionId)
      } catch (error) {
        setState({
          failureKey: REASONS[String(errorCodeOf(error))] ?? 'ai.assistant.continuation.undoWriteFailed',
        })
      }
    },
  }
}
