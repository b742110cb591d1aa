import type { AssistantScope } from '../../shared/assistant/index.ts'
import { type PrefillOptions, useAiAssistantStore } from './assistant-store.ts'

/** Puts a text into the message field of a new conversation, from where only its author sends it. */
export function beginMessage(
  text: string,
  scope: AssistantScope,
  options?: Pick<PrefillOptions, 'references' | 'onTaken'>,
): void {
  const { requestNewDraft, openAssistantWithComposerPrefill } = useAiAssistantStore.getState()
  requestNewDraft(scope)
  openAssistantWithComposerPrefill(text, options)
}
