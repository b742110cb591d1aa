import { type RefObject, useEffect } from 'react'
import { useAiAssistantStore } from '../assistant-store.ts'
import {
  appendPrefillParts,
  type InvocableCommand,
  replaceComposerTextWithSuggestion,
} from '../message/index.ts'
import type { ComposerFieldHandle } from './field/composer-field.tsx'

/** Takes what another page has prepared for this conversation, unless that would mix with the author's own words. */
export function useComposerPrefill(
  sessionId: string,
  hasContent: boolean,
  field: RefObject<ComposerFieldHandle | null>,
  commands: readonly InvocableCommand[],
) {
  const prefill = useAiAssistantStore((store) => store.prefill)
  const isLeaving = useAiAssistantStore(({ paneRequest }) => paneRequest !== null)
  const isPending = prefill !== null && prefill.mode === 'empty-only' && hasContent
  const isForThis = prefill !== null && (prefill.sessionId === null || prefill.sessionId === sessionId)

  const apply = () => {
    const taken = useAiAssistantStore.getState().consumeComposerPrefill(sessionId)
    if (!taken) return
    const { text, references, mode, onTaken } = taken
    field.current?.change((parts) =>
      mode === 'replace'
        ? replaceComposerTextWithSuggestion(parts, text)
        : appendPrefillParts(parts, text, references, commands),
    )
    onTaken?.()
    field.current?.focus()
  }
  useEffect(() => {
    if (isForThis && !isPending && !isLeaving) apply()
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- once for each text that comes
  }, [prefill, isForThis, isPending, isLeaving])
  return {
    /** It waits until the author has made room or says what to do with it. */
    isPending: isForThis && isPending,
    append: apply,
    cancel: () => void useAiAssistantStore.getState().consumeComposerPrefill(sessionId),
  }
}
