import { Undo2 } from 'lucide-react'
import { useState } from 'react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { Button } from '../../../kit/index.ts'
import { type MessageKey, quillVane, StatusMessage, useTranslation } from '../../../shell/index.ts'
import { errorCodeOf, useRunIdentity } from '../decisions/index.ts'

const REASONS: Record<string, MessageKey> = {
  CONFLICT: 'ai.assistant.continuation.undoWriteConflict',
  NOT_FOUND: 'ai.assistant.continuation.undoWriteExpired',
}

/** Puts back what a write has overwritten, as long as nobody has changed it since. */
export function UndoRow({ item, canUndo }: { item: ToolItem; canUndo: boolean }) {
  const { t } = useTranslation()
  const run = useRunIdentity()
  const [state, setState] = useState<'undoing' | 'undone' | { failure: MessageKey }>()
  if (state === 'undone')
    return <StatusMessage tone="success">{t('ai.assistant.continuation.undoWriteDone')}</StatusMessage>
  const failure = typeof state === 'object' && state.failure
  if (!canUndo && !failure) return null

  async function undo() {
    setState('undoing')
    try {
      await quillVane.undoToolWrite({ ...run, toolInstanceId: item.toolInstanceId! })
      setState('undone')
    } catch (error) {
      setState({
        failure: REASONS[String(errorCodeOf(error))] ?? 'ai.assistant.continuation.undoWriteFailed',
      })
    }
  }
  return (
    <div className="flex flex-col items-start gap-2">
      <Button
        size="sm"
        icon={Undo2}
        label={t('ai.assistant.continuation.undoWrite')}
        isDisabled={state === 'undoing' || !canUndo}
        onClick={() => void undo()}
      />
      {failure && <StatusMessage tone="error">{t(failure)}</StatusMessage>}
    </div>
  )
}
