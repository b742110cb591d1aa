import { useCallback, useMemo, useState, type KeyboardEvent } from 'react'
import { isPrintableCharacter } from '../../keyboard/keys.ts'
import { getEnabledIndices, moveHighlight } from './highlight.ts'
import { isOptionDisabled, type SelectableOption } from './options.ts'

export interface ComboboxOptions {
  /** The rows of the list in their order; while searching, those that are left. */
  selectableItems: readonly SelectableOption[]
  value?: string | null
  isDisabled?: boolean
  isOpen: boolean
  hasSearch?: boolean
  /** Answers false when the list could not be opened. */
  onOpen: () => boolean | void
  onClose: () => void
  onSelect: (value: string) => void
  onClear?: () => void
  /** Gets what is typed before the search field has focus. */
  onSearchSeed?: (character: string) => void
  listboxId: string
}

const NOTHING = -1

/** What keys and pointer do to a list from which one value is chosen, wherever focus stands. */
export function useCombobox({
  selectableItems,
  value,
  isDisabled = false,
  isOpen,
  hasSearch = false,
  onOpen,
  onClose,
  onSelect,
  onClear,
  onSearchSeed,
  listboxId,
}: ComboboxOptions) {
  const [highlightedIndex, setHighlightedIndex] = useState(NOTHING)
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
  const openOnSelected = () => {
    if (!open() || hasSearch) return
    const selected = selectableItems.findIndex((option) => option.value === value)
    setHighlightedIndex(Math.max(selected, 0))
  }
  const onItemSelect = (option: SelectableOption) => {
    if (isOptionDisabled(option)) return
    onSelect(option.value)
    close()
  }

  function handleClosedKey(event: KeyboardEvent) {
    switch (event.key) {
      case 'ArrowDown':
      case 'ArrowUp':
        event.preventDefault()
        if (open()) setHighlightedIndex(event.key === 'ArrowDown' ? 0 : selectableItems.length - 1)
        return
      case ' ':
        if (hasSearch) return
      // falls through: without a search field the space bar is a second Enter.
      case 'Enter':
        event.preventDefault()
        openOnSelected()
        return
      case 'Home':
      case 'End':
      case 'PageUp':
      case 'PageDown':
        event.preventDefault()
        return
      case 'Delete':
      case 'Backspace':
        if (hasSearch || !onClear || !value) return
        event.preventDefault()
        onClear()
        return
      default:
        if (hasSearch && onSearchSeed && isPrintableCharacter(event) && open()) onSearchSeed(event.key)
    }
  }

  function handleOpenKey(event: KeyboardEvent) {
    const target = moveHighlight(event.key, highlightedIndex, enabled)
    if (target !== undefined) {
      event.preventDefault()
      setHighlightedIndex(target)
      return
    }
    switch (event.key) {
      case ' ':
        if (hasSearch) return
      // falls through: without a search field the space bar is a second Enter.
      case 'Enter': {
        event.preventDefault()
        const option = selectableItems[highlightedIndex]
        if (option) onItemSelect(option)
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
        if (hasSearch && onSearchSeed && isPrintableCharacter(event)) onSearchSeed(event.key)
    }
  }

  return {
    /** −1 for none. */
    highlightedIndex,
    setHighlightedIndex,
    getItemId,
    onTriggerClick: () => {
      if (isDisabled) return
      if (isOpen) close()
      else openOnSelected()
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (isDisabled) return
      if (isOpen) handleOpenKey(event)
      else handleClosedKey(event)
    },
    onItemSelect,
    onItemMouseEnter: (option: SelectableOption, index: number) => {
      if (!isOptionDisabled(option)) setHighlightedIndex(index)
    },
  }
}
