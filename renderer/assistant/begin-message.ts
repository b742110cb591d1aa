import type { AiAgentTaskReference, AssistantScope } from '../../shared/assistant/index.ts'
import { useAiAssistantStore } from './assistant-store.ts'

interface BegunMessage {
  /** Hears when the text is kept in its field, or turned down there. Until then, whoever has it must not forget it. */
  onTaken?: () => void
  references?: AiAgentTaskReference[]
}

/** Puts a text into the message field of a new conversation, from where only its author sends it. */
export function beginMessage(
  text: string,
  scope: AssistantScope,
  { onTaken, references }: BegunMessage = {},
): void {
  const { requestNewDraft, openAssistantWithComposerPrefill } = useAiAssistantStore.getState()
  requestNewDraft(scope)
  openAssistantWithComposerPrefill(text, { references })
  const { prefill: mine } = useAiAssistantStore.getState()
  const stop = useAiAssistantStore.subscribe(({ prefill }) => {
    if (prefill === mine) return
    stop()
    // Another text that has taken its place was not written by the author. The field has this one only in a moment.
    if (prefill === null && onTaken) queueMicrotask(onTaken)
  })
}
