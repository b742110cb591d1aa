import type { LexicalEditor } from 'lexical'
import { useEffect, useState } from 'react'
import { type ProsePassage, trimPassage } from '../place/prose-selection.ts'
import type { ValueStore } from '../workspace/value-store.ts'

/**
 * The words that an author has selected, once they have let go of the mouse or of the keys that select; until another
 * selection, or until `withdraw`.
 */
export function useOfferedPassage(
  editor: LexicalEditor,
  selection: ValueStore<ProsePassage | undefined>,
): { offered: ProsePassage | undefined; withdraw: () => void } {
  const [offered, setOffered] = useState<ProsePassage>()
  useEffect(() => {
    let answered: ProsePassage | undefined
    let waiting: ReturnType<typeof setTimeout> | undefined
    /** The selection of a press is there a moment after its end. */
    const offerSoon = () => {
      clearTimeout(waiting)
      waiting = setTimeout(() => {
        const selected = selection.getSnapshot()
        if (selected === answered || !editor.isEditable()) return
        if (!editor.getRootElement()?.contains(document.activeElement)) return
        answered = selected
        setOffered(selected && trimPassage(selected))
      })
    }
    const releaseKey = ({ key, shiftKey }: KeyboardEvent) => {
      if (!shiftKey && (key === 'Shift' || key === 'a' || key === 'Control' || key === 'Meta')) offerSoon()
    }
    const stopWatching = selection.subscribe(() => {
      if (selection.getSnapshot() !== answered) setOffered(undefined)
    })
    document.addEventListener('pointerup', offerSoon)
    document.addEventListener('keyup', releaseKey)
    return () => {
      clearTimeout(waiting)
      stopWatching()
      document.removeEventListener('pointerup', offerSoon)
      document.removeEventListener('keyup', releaseKey)
    }
  }, [editor, selection])
  return { offered, withdraw: () => setOffered(undefined) }
}
