import { useCallback, useMemo, useState, type KeyboardEvent } from 'react'
import { getEnabledIndices, moveHighlight } from './highlight.ts'
import { isOptionDisabled, type SelectableOption } from './options.ts'

/** What all selectors tell the part of them that hears the keys. */
export interface OptionListKeysOptions {
  /** The rows of the list in their order; while searching, those that are left. */
  selectableItems: readonly SelectableOption[]
  isDisabled?: boolean
  isOpen: boolean
  hasSearch?: boolean
  /** The row that is highlighted until a key or the pointer has chosen another. */
  onlyMatch?: number
  /** Answers false when the list could not be opened. */
  onOpen: () => boolean | void
  onClose: () => void
  onClear?: () => void
  listboxId: string
}

interface Behaviour {
  /** Which row is highlighted when the list opens without an arrow key. */
  getFirstIndex: () => number
  hasValue: boolean
  /** What Enter does to the highlighted row. */
  activate: (option: SelectableOption, close: () => void) => void
  /** Gets every key that is no command. */
  type: (event: KeyboardEvent, open: () => boolean) => void
}

const NOTHING = -1

/** The highlight of a list of options, and the keys that open, walk and close the list wherever focus stands. */
export function useOptionListKeys(
  {
    selectableItems,
    isDisabled = false,
    isOpen,
    hasSearch = false,
    onlyMatch = NOTHING,
    onOpen,
    onClose,
    onClear,
    listboxId,
  }: OptionListKeysOptions,
  { getFirstIndex, hasValue, activate, type }: Behaviour,
) {
  const [reached, setHighlightedIndex] = useState(NOTHING)
  const highlightedIndex = reached === NOTHING ? onlyMatch : reached
  // The browser and the page close lists too.
  const [wasOpen, setWasOpen] = useState(isOpen)
  if (wasOpen !== isOpen) {
    setWasOpen(isOpen)
    if (!isOpen) setHighlightedIndex(NOTHING)
  }
  const enabled = useMemo(() => getEnabledIndices(selectableItems), [selectableItems])
  const getItemId = useCallback((index: number) => `${listboxId}-item-${index}`, [listboxId])

  const open = () => onOpen() !== false
  const close = () => {
    setHighlightedIndex(NOTHING)
    onClose()
  }
  const openOnFirst = () => {
    if (open() && !hasSearch) setHighlightedIndex(getFirstIndex())
  }

  function handleClosedKey(event: KeyboardEvent, key: string) {
    switch (key) {
      case 'ArrowDown':
      case 'ArrowUp':
        event.preventDefault()
        if (open()) setHighlightedIndex(key === 'ArrowDown' ? 0 : selectableItems.length - 1)
        return
      case 'Enter':
        event.preventDefault()
        openOnFirst()
        return
      case 'Home':
      case 'End':
      case 'PageUp':
      case 'PageDown':
        event.preventDefault()
        return
      case 'Delete':
      case 'Backspace':
        if (hasSearch || !onClear || !hasValue) return
        event.preventDefault()
        onClear()
        return
      default:
        type(event, open)
    }
  }

  function handleOpenKey(event: KeyboardEvent, key: string) {
    const target = moveHighlight(key, highlightedIndex, enabled)
    if (target !== undefined) {
      event.preventDefault()
      setHighlightedIndex(target)
      return
    }
    switch (key) {
      case 'Enter': {
        event.preventDefault()
        const option = selectableItems[highlightedIndex]
        if (option && !isOptionDisabled(option)) activate(option, close)
        return
      }
      case 'Escape':
        event.preventDefault()
        close()
        return
      case 'Tab':
        close()
        return
      default:
        type(event, open)
    }
  }

  return {
    /** −1 for none. */
    highlightedIndex,
    setHighlightedIndex,
    getItemId,
    close,
    onTriggerClick: () => {
      if (isDisabled) return
      if (isOpen) close()
      else openOnFirst()
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (isDisabled) return
      // The space bar types into a search field; without one it is a second Enter.
      if (event.key === ' ' && hasSearch) return
      const key = event.key === ' ' ? 'Enter' : event.key
      // The press that opened the list may last, and chooses nothing.
      if (key === 'Enter' && event.repeat) {
        event.preventDefault()
        return
      }
      if (isOpen) handleOpenKey(event, key)
      else handleClosedKey(event, key)
    },
    onItemMouseEnter: (option: SelectableOption, index: number) => {
      if (!isOptionDisabled(option)) setHighlightedIndex(index)
    },
  }
}
