/*
 * Offers to take a write back and tells how that went. UndoRow ties the undo of one tool call to
 * the run it belongs to, and WayBack draws whatever state it is given, so it can serve other ways
 * back as well.
 */
import { Undo2 } from 'lucide-react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { Button } from '../../../kit/index.ts'
import { StatusMessage, useTranslation } from '../../../shell/index.ts'
import { useRunIdentity } from '../decisions/index.ts'
import { type Undo, useUndo } from './use-undo.ts'

/** The way back from a write, where there is one. */
export const UndoRow = ({ item, canUndo }: { item: ToolItem; canUndo: boolean }) => (
  <WayBack undo={useUndo(useRunIdentity(), item.toolInstanceId)} canUndo={canUndo} />
)

export function WayBack({ undo, canUndo }: { undo: Undo; canUndo: boolean }) {
  const { t } = useTranslation()
  const { isPending, isDone, failureKey, run } = undo
  if (isDone)
    return <StatusMessage tone="success">{t('ai.assistant.continuation.undoWriteDone')}</StatusMessage>
  // A failure keeps the row even when canUndo has turned false, or its reason would vanish with
  // the button. The button is then disabled.
  if (!canUndo && !failureKey) return null
  return (
    <div className="flex flex-col items-start gap-2">
      <Button
        size="sm"
        icon={Undo2}
        label={t('ai.assistant.continuation.undoWrite')}
        isDisabled={isPending || !canUndo}
        onClick={() => void run()}
      />
      {failureKey && <StatusMessage tone="error">{t(failureKey)}</StatusMessage>}
    </div>
  )
}
