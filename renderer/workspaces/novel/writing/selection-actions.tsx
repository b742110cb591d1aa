/*
 * Draws nothing, but registers two commands that act on the selected words and are enabled while
 * there are any.
 */
import { useSyncExternalStore } from 'react'
import { useAiAssistantStore } from '../../../assistant/index.ts'
import type { ProsePassage, ValueStore } from '../../../editor/index.ts'
import { useCommandHandler } from '../../../shell/index.ts'

interface SelectionActionsProps {
  selection: ValueStore<ProsePassage | undefined>
  onKeepAsAsset: () => void
}

/** What the author can do with the words that they have selected in the chapter. */
export function SelectionActions({ selection, onKeepAsAsset }: SelectionActionsProps) {
  // Read again when the command runs, so the assistant gets the current selection.
  const readText = () => selection.getSnapshot()?.text.trim() ?? ''
  // The snapshot is a boolean, so growing a selection word by word causes no new drawing.
  const hasWords = useSyncExternalStore(selection.subscribe, () => readText() !== '')
  useCommandHandler(
    'selection.sendToAi',
    () => useAiAssistantStore.getState().openAssistantWithComposerPrefill(readText(), { mode: 'append' }),
    hasWords,
  )
  useCommandHandler('selection.insertAssetRef', onKeepAsAsset, hasWords)
  return null
}
