import { useAiAssistantStore } from '../../../assistant/index.ts'
import { useCommandHandler } from '../../../shell/index.ts'

/** What the author can do with the words that they have selected in the chapter. */
export function useSelectionActions(selectionText: string) {
  const text = selectionText.trim()
  const handleSelectionSendToAi = () =>
    useAiAssistantStore.getState().openAssistantWithComposerPrefill(text, { mode: 'append' })
  useCommandHandler('selection.sendToAi', handleSelectionSendToAi, text !== '')
}
