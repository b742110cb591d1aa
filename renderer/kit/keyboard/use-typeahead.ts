import { useEffect, useMemo } from 'react'
import { useLatest } from '../hooks/latest.ts'
import { isPrintableCharacter } from './keys.ts'

type KeyPress = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey'>

export interface TypeaheadOptions {
  /** The labels of all items in their order; an item may have none. */
  getItemLabels: () => readonly (string | null | undefined)[]
  onMatch: (index: number) => void
  /** The highlighted item, −1 for none. */
  getCurrentIndex?: () => number
  resetMs?: number
  isDisabled?: (index: number) => boolean
}

export interface Typeahead {
  /** Answers whether the key was taken as typing. */
  onKeyDown: (event: KeyPress) => boolean
  reset: () => void
}

/** Finds the item whose label begins with what is typed. One letter, repeated, walks through its items. */
export function useTypeahead(options: TypeaheadOptions): Typeahead {
  const latest = useLatest(options)
  const typeahead = useMemo(() => {
    let buffer = ''
    let timer: ReturnType<typeof setTimeout> | undefined

    const reset = () => {
      clearTimeout(timer)
      buffer = ''
    }

    const onKeyDown = (event: KeyPress) => {
      const isSpaceInQuery = event.key === ' ' && !event.ctrlKey && !event.metaKey && buffer !== ''
      if (!isSpaceInQuery && !isPrintableCharacter(event)) return false
      const { getItemLabels, onMatch, getCurrentIndex, resetMs = 750, isDisabled } = latest.current
      const labels = getItemLabels()
      if (labels.length === 0) return false

      const typed = event.key.toLowerCase()
      const isRepeated = buffer !== '' && buffer === typed.repeat(buffer.length)
      buffer = isRepeated ? typed : buffer + typed
      clearTimeout(timer)
      timer = setTimeout(reset, resetMs)

      const current = getCurrentIndex?.() ?? -1
      const start = current < 0 ? 0 : current + (buffer.length === 1 ? 1 : 0)
      const indexes = labels.map((_, step) => (start + step) % labels.length)
      const match = indexes.find(
        (index) => !isDisabled?.(index) && labels[index]?.trim().toLowerCase().startsWith(buffer),
      )
      if (match !== undefined) onMatch(match)
      return true
    }

    return { onKeyDown, reset }
  }, [latest])

  useEffect(() => typeahead.reset, [typeahead])
  return typeahead
}
