/*
 * Listens for the search keys on the whole window and shows the find panel inside the given frame.
 * What is searched for lives in a store from outside, so it does not depend on this component
 * staying mounted. A key either moves an open panel on through its matches ref, or opens the panel
 * with a text to look for.
 */
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { $getSelection } from 'lexical'
import { type RefObject, useEffect, useRef, useSyncExternalStore } from 'react'
import { createPortal, flushSync } from 'react-dom'
import { eventToChord, isDialogOpen } from '../../shell/index.ts'
import { $readSelectedWords } from '../place/prose-selection.ts'
import { createValueStore, type ValueStore } from '../workspace/value-store.ts'
import { FindPanel, type FindState } from './find-panel.tsx'

export const createFindStore = () =>
  createValueStore<FindState>({
    isOpen: false,
    isGoingOn: false,
    text: '',
    replacement: '',
    isWholeWords: false,
  })

interface FindAndReplaceProps {
  store: ValueStore<FindState>
  /** What the panel floats in; it is there before the panel opens. */
  frame: RefObject<HTMLElement | null>
  hasWords: boolean
}

/** The browser has these keys for a search of its own, which knows nothing of the chapter. All but the first go on from match to match. */
const KEYS: Partial<Record<string, 0 | 1 | -1>> = {
  'Mod+F': 0,
  'Mod+G': 1,
  F3: 1,
  'Mod+Shift+G': -1,
  'Shift+F3': -1,
}

/** Finds and replaces words of the chapter. */
export function FindAndReplace({ store, frame, hasWords }: FindAndReplaceProps) {
  const [editor] = useLexicalComposerContext()
  const state = useSyncExternalStore(store.subscribe, store.getSnapshot)
  const input = useRef<HTMLInputElement>(null)
  const matches = useRef<{ go: (step: 1 | -1) => void }>(null)
  useEffect(() => {
    const open = (event: KeyboardEvent) => {
      const step = KEYS[eventToChord(event) ?? '']
      // Mod+F has step 0, so only undefined means a key that is not ours.
      if (event.defaultPrevented || step === undefined || isDialogOpen()) return
      event.preventDefault()
      // The ref is empty while the panel is closed; then the key opens it instead.
      if (step !== 0 && matches.current && store.getSnapshot().text !== '') return matches.current.go(step)
      const selected = editor.getEditorState().read(() => $readSelectedWords($getSelection()))
      const isFromProse = editor.getRootElement()?.contains(document.activeElement)
      // A selection counts only while the focus is in the prose and it stays within one line, as
      // matches are looked for line by line. Otherwise the earlier text is kept.
      const text = isFromProse && selected && !selected.text.includes('\n') ? selected.text : undefined
      const before = store.getSnapshot()
      const wanted = { text: text ?? before.text, isGoingOn: step !== 0 }
      // Renders at once, so that the input exists when the next line selects its text.
      flushSync(() => store.set({ ...before, ...wanted, isOpen: true }))
      input.current?.select()
    }
    window.addEventListener('keydown', open)
    return () => window.removeEventListener('keydown', open)
  }, [editor, store])
  if (!state.isOpen || !frame.current) return null
  return createPortal(
    <FindPanel
      state={state}
      onChange={(change) => store.set({ ...store.getSnapshot(), ...change })}
      hasWords={hasWords}
      inputRef={input}
      matchesRef={matches}
    />,
    frame.current,
  )
}
