/*
 * Turns key presses in the window into commands. Handlers lie in a store under their command ids,
 * and a single `keydown` listener hands each event to `dispatch`. That compares the event's chord
 * with the binding in effect for each handler, read from the preferences at that moment, so a
 * changed key works without registering anew. When no command took the event, the listener tries
 * the palette chord itself.
 */
import { useEffect } from 'react'
import { create } from 'zustand'
import { isImeKeyEvent } from '../../kit/index.ts'
import { useAppPreferencesStore } from '../stores/app-preferences-store.ts'
import { eventToChord, isApartFromTyping } from './chord.ts'
import { effectiveBinding } from './commands.ts'
import { isDialogOpen, toggleCommandPalette } from './palette-store.ts'

interface KeyboardShortcuts {
  /** One handler per command, in the order in which the commands were first registered. */
  handlers: ReadonlyMap<string, () => void>
  registerHandler: (commandId: string, handler: () => void) => void
  unregisterHandler: (commandId: string) => void
  /** Whether the key press ran a command. */
  dispatch: (event: KeyboardEvent) => boolean
}

export const useKeyboardShortcutsStore = create<KeyboardShortcuts>()((set, get) => ({
  handlers: new Map(),
  registerHandler: (commandId, handler) => {
    // A new map each time, since subscribers are told of a change by a new reference. An id that
    // is already there keeps its place and gets the new handler.
    set({ handlers: new Map(get().handlers).set(commandId, handler) })
  },
  unregisterHandler: (commandId) => {
    set({ handlers: new Map([...get().handlers].filter(([id]) => id !== commandId)) })
  },
  dispatch(event) {
    if (isImeKeyEvent(event) || event.defaultPrevented) return false
    const chord = eventToChord(event)
    if (chord === null) return false
    const { keymapOverrides } = useAppPreferencesStore.getState().preferences
    for (const [commandId, handler] of get().handlers) {
      if (effectiveBinding(commandId, keymapOverrides) !== chord) continue
      // A chord that might be typing is left to the field: Alt+F does nothing in an input but runs
      // from the page, while F7 runs in both.
      if (!isApartFromTyping(chord) && isEditable(event.target)) continue
      if (isDialogOpen()) return false
      // Marked before the handler runs, so that the browser's own action is stopped even if the
      // handler throws.
      event.preventDefault()
      handler()
      return true
    }
    return false
  },
}))

export const PALETTE_CHORD = 'Mod+K'

/**
 * The one listener for all chords. It hears a key press last, so that whatever has focus can claim the key by
 * preventing its default action.
 */
export function useGlobalShortcuts(): void {
  useEffect(() => {
    const handle = (event: KeyboardEvent) => {
      if (useKeyboardShortcutsStore.getState().dispatch(event)) return
      // `dispatch` also returns false for claimed and composing events, so both are ruled out
      // again here. A command that is bound to this chord has already run by now and goes before
      // the palette.
      if (event.defaultPrevented || isImeKeyEvent(event) || eventToChord(event) !== PALETTE_CHORD) return
      event.preventDefault()
      toggleCommandPalette()
    }
    window.addEventListener('keydown', handle)
    return () => window.removeEventListener('keydown', handle)
  }, [])
}

const NO_TEXT = ['button', 'checkbox', 'color', 'file', 'image', 'radio', 'range', 'reset', 'submit']
/**
 * Names the types that take no text, so an input without a `type` attribute counts as editable.
 */
const EDITABLE = [
  `input${NO_TEXT.map((type) => `:not([type="${type}"])`).join('')}`,
  'textarea',
  '[contenteditable]:not([contenteditable="false"])',
].join()

/**
 * Looks at the ancestors too, because the target may be an element within the editable one.
 */
const isEditable = (target: EventTarget | null) =>
  target instanceof Element && target.closest(EDITABLE) !== null
