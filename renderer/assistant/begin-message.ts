import type { AssistantScope } from '../../shared/assistant/records.ts'
import { useAiAssistantStore } from './assistant-store.ts'

/**
 * Puts a text into the message field of a new conversation, from where only its author sends it. `onTaken` hears when it is
 * kept there: until then, whoever has it must not forget it.
 */
export function beginMessage(text: string, scope: AssistantScope, onTaken?: () => void): void {
  const { requestNewDraft, openAssistantWithComposerPrefill } = useAiAssistantStore.getState()
  requestNewDraft(scope)
  openAssistantWithComposerPrefill(text)
  const stop = useAiAssistantStore.subscribe(({ prefill }) => {
    if (prefill?.text === text) return
    stop()
    onTaken?.()
  })
}
