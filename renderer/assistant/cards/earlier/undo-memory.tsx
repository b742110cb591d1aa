/*
 * Offers to delete a memory that a tool call created, from the novel's list when `scope` is
 * `project` and otherwise from the user's. The list is read first and searched for that memory; a
 * delete reads it again, and the new list decides whether the button stays.
 */
import { Undo2 } from 'lucide-react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { Button } from '../../../kit/index.ts'
import { quillVane, StatusMessage, useAction, useRead, useTranslation } from '../../../shell/index.ts'
import { textOf } from '../result.ts'
import type { Told } from './changes.ts'
import { useConversationNovel } from './names.ts'

/** The way back from a memory, as long as it still says what the assistant has noted down. */
export function UndoMemory({ item, told: { args, result } }: { item: ToolItem; told: Told }) {
  const { t } = useTranslation()
  const projectId = useConversationNovel()
  const isOfNovel = args.scope === 'project'
  const id = textOf(result.memoryId)
  const { value: memories, refresh } = useRead(
    isOfNovel ? `novel memories:${projectId}` : 'user-memories',
    async () =>
      isOfNovel
        ? await quillVane.listAgentMemories({ projectId: projectId! })
        : await quillVane.listUserMemories(),
    {
      shows: ['memories'],
      ...(isOfNovel && projectId && { projectId }),
      isEnabled: item.state === 'completed' && id !== undefined && (!isOfNovel || Boolean(projectId)),
    },
  )
  const undo = useAction(async () => {
    await (isOfNovel ? quillVane.deleteAgentMemory(id!) : quillVane.deleteUserMemory(id!))
    await refresh()
  }, 'settings.aiMemory.deleteFailed')
  // Id and text must both match, so a memory reworded since is not offered for deletion. The noted
  // text is trimmed first: ` likes rain ` matches a stored `likes rain`.
  const isSame = memories?.some(
    (memory) => memory.id === id && memory.content === textOf(args.content)?.trim(),
  )
  // An error keeps the button and its message up even when the match is gone.
  if (result.mode !== 'created' || (!isSame && !undo.error)) return null
  return (
    <div className="mt-1 flex flex-col items-start gap-2 ps-5">
      <Button
        size="sm"
        icon={Undo2}
        label={t('ai.assistant.continuation.undoWrite')}
        isDisabled={undo.isPending}
        onClick={() => void undo.run()}
      />
      {undo.error && <StatusMessage tone="error">{undo.error}</StatusMessage>}
    </div>
  )
}
