import { useEffect } from 'react'

// How is the author working right now: with keys or with a pointer? Focus rings and hints depend on it. The
// record hangs on the document itself, so that everything drawn in that document shares it.

type InteractionModality = 'keyboard' | 'pointer'

interface ModalityStore {
  modality: InteractionModality
  /** The key pressed last was Tab together with Shift. */
  isGoingBack: boolean
  isListening: boolean
  onPointerDown: () => void
  onKeyDown: (event: KeyboardEvent) => void
}

const interactionModalityStoreKey = Symbol.for('velmor.interaction-modality')

function storeOf(owner: Document & { [interactionModalityStoreKey]?: ModalityStore }): ModalityStore {
  const existing = owner[interactionModalityStoreKey]
  if (existing) return existing
  const store: ModalityStore = {
    modality: 'keyboard',
    isGoingBack: false,
    isListening: false,
    onPointerDown: () => {
      store.modality = 'pointer'
    },
    // A shortcut says nothing about how the author moves around.
    onKeyDown: (event) => {
      store.isGoingBack = event.key === 'Tab' && event.shiftKey
      if (!event.metaKey && !event.altKey && !event.ctrlKey) store.modality = 'keyboard'
    },
  }
  Object.defineProperty(owner, interactionModalityStoreKey, { value: store, enumerable: false })
  return store
}

/** Starts the record for this document, once. It lives as long as the document, so the cleanup does nothing. */
export function trackInteractionModality(): () => void {
  if (typeof document !== 'undefined') {
    const store = storeOf(document)
    if (!store.isListening) {
      store.isListening = true
      document.addEventListener('pointerdown', store.onPointerDown, { capture: true, passive: true })
      document.addEventListener('keydown', store.onKeyDown, { capture: true, passive: true })
    }
  }
  return () => undefined
}

export function useInteractionModalityTracking(): void {
  useEffect(trackInteractionModality, [])
}

/** "keyboard" until a pointer is pressed, then whichever was pressed last. */
export function getInteractionModality(): InteractionModality {
  return typeof document === 'undefined' ? 'keyboard' : storeOf(document).modality
}

export const isKeyboardGoingBack = (): boolean =>
  typeof document !== 'undefined' && storeOf(document).isGoingBack
