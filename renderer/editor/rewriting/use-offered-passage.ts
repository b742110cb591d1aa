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
    /** Null when the author selects anew, maybe the same words. */
    let answered: ProsePassage | undefined | null
    /** Until the next press or key: what was selected may be reported long after its author has let go. */
    let hasLetGo = false
    /** A button may select words as well, and its author has not asked for that. */
    let isOnButton = false
    let waiting: ReturnType<typeof setTimeout> | undefined
    const answer = () => {
      const selected = selection.getSnapshot()
      if (isSame(selected, answered)) return
      // Whoever says what to change has not selected anything else: words from elsewhere have moved these.
      if (document.activeElement?.closest('[data-rewrite]')) return void (answered = selected)
      const isWanted =
        hasLetGo && editor.isEditable() && editor.getRootElement()?.contains(document.activeElement)
      answered = isWanted ? selected : null
      setOffered(isWanted && selected ? trimPassage(selected) : undefined)
    }
    const hold = () => {
      hasLetGo = false
      clearTimeout(waiting)
    }
    const press = ({ target }: PointerEvent) => {
      hold()
      isOnButton = target instanceof Element && target.closest('button') !== null
      if (target instanceof Node && editor.getRootElement()?.contains(target)) answered = null
    }
    const letGo = () => {
      hasLetGo = true
      // Only the next one: no letter after it should wait for this.
      document.addEventListener('keydown', hold, { capture: true, once: true })
      clearTimeout(waiting)
      // A press on selected words takes the selection back a moment after its end.
      waiting = setTimeout(answer)
    }
    const release = () => {
      if (!isOnButton) letGo()
    }
    const releaseKey = ({ key, shiftKey }: KeyboardEvent) => {
      if (!shiftKey && (key === 'Shift' || key === 'a' || key === 'Control' || key === 'Meta')) letGo()
    }
    // What is offered would lie where the words are to go.
    const drag = () => setOffered(undefined)
    const stopWatching = selection.subscribe(answer)
    document.addEventListener('dragstart', drag)
    document.addEventListener('pointerdown', press, true)
    document.addEventListener('pointerup', release)
    document.addEventListener('keyup', releaseKey)
    return () => {
      clearTimeout(waiting)
      stopWatching()
      document.removeEventListener('dragstart', drag)
      document.removeEventListener('pointerdown', press, true)
      document.removeEventListener('pointerup', release)
      document.removeEventListener('keyup', releaseKey)
      document.removeEventListener('keydown', hold, true)
    }
  }, [editor, selection])
  return { offered, withdraw: () => setOffered(undefined) }
}

const isSame = (one: ProsePassage | undefined, other: ProsePassage | undefined | null): boolean =>
  one === other ||
  (!!one && !!other && one.text === other.text && JSON.stringify(one.place) === JSON.stringify(other.place))
