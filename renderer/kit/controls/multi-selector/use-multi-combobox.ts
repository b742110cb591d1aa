import { useEffect, useRef } from 'react'
import { isPrintableCharacter } from '../../keyboard/keys.ts'
import { isOptionDisabled, optionText } from '../options/options.ts'
import { useOptionListKeys, type OptionListKeysOptions } from '../options/use-option-list-keys.ts'

export interface MultiComboboxOptions extends OptionListKeysOptions {
  onToggle: (value: string) => void
  hasValue?: boolean
}

/** Letters that follow each other faster than this make one word. */
const TYPING_PAUSE_MS = 500

/** What keys and pointer do to a list from which several values are chosen. Choosing leaves the list open. */
export function useMultiCombobox({ onToggle, hasValue = false, ...options }: MultiComboboxOptions) {
  const { selectableItems, isOpen, hasSearch = false } = options
  const letters = useTypedLetters()
  const { close: _close, ...list } = useOptionListKeys(options, {
    hasValue,
    getFirstIndex: () => 0,
    activate: (option) => onToggle(option.value),
    type: (event, open) => {
      if (hasSearch || !isPrintableCharacter(event)) return
      const typed = letters.get() + event.key.toLowerCase()
      const match = selectableItems.findIndex(
        (option) => !isOptionDisabled(option) && optionText(option).toLowerCase().startsWith(typed),
      )
      if (match !== -1 && !isOpen && !open()) return
      letters.keep(typed)
      if (match !== -1) list.setHighlightedIndex(match)
    },
  })
  return list
}

/** Not `useTypeahead`, which takes every letter: here one opens a closed list, and only if it finds something. */
function useTypedLetters() {
  const letters = useRef('')
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  return {
    get: () => letters.current,
    keep: (typed: string) => {
      letters.current = typed
      clearTimeout(timer.current)
      timer.current = setTimeout(() => {
        letters.current = ''
      }, TYPING_PAUSE_MS)
    },
  }
}
