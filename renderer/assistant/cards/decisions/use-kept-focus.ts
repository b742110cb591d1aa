import { type FocusEvent, useCallback, useEffect, useRef } from 'react'
import { useAiAssistantStore } from '../../assistant-store.ts'

const FIRST_CONTROL = 'input:enabled, textarea:enabled, button:enabled'

/**
 * For cards that make way for the next one. Whoever decides by keyboard goes on there, and behind the last card in the
 * message field; whoever is elsewhere is left alone. `shown` names what can be decided at the moment.
 */
export function useKeptFocus(shown: string) {
  const cards = useRef<HTMLDivElement>(null)
  const focused = useRef<Element>(null)
  const onFocus = useCallback(({ target }: FocusEvent) => {
    focused.current = target
  }, [])
  useEffect(() => {
    if (!focused.current || focused.current.isConnected || !isFocusLost()) return
    cards.current?.querySelector<HTMLElement>(`[data-decision] :is(${FIRST_CONTROL})`)?.focus()
  }, [shown])
  useEffect(
    () => () => {
      if (focused.current && isFocusLost()) useAiAssistantStore.getState().requestComposerFocus()
    },
    [],
  )
  return { ref: cards, onFocus }
}

/** What had it has gone from the page, and the next key would reach nothing. */
const isFocusLost = () => document.activeElement === null || document.activeElement === document.body
