import { isPrintableCharacter } from '../../keyboard/keys.ts'
import { isOptionDisabled, type SelectableOption } from '../options/options.ts'
import { useOptionListKeys, type OptionListKeysOptions } from '../options/use-option-list-keys.ts'

export interface ComboboxOptions extends OptionListKeysOptions {
  value?: string | null
  onSelect: (value: string) => void
  /** Gets what is typed before the search field has focus. */
  onSearchSeed?: (character: string) => void
}

/** What keys and pointer do to a list from which one value is chosen. Choosing closes the list. */
export function useCombobox({ value, onSelect, onSearchSeed, ...options }: ComboboxOptions) {
  const { selectableItems, isOpen, hasSearch = false } = options
  const { close, ...list } = useOptionListKeys(options, {
    hasValue: Boolean(value),
    getFirstIndex: () =>
      Math.max(
        selectableItems.findIndex((option) => option.value === value),
        0,
      ),
    activate: (option) => onItemSelect(option),
    type: (event, open) => {
      if (!hasSearch || !onSearchSeed || !isPrintableCharacter(event)) return
      if (isOpen || open()) onSearchSeed(event.key)
    },
  })

  function onItemSelect(option: SelectableOption) {
    if (isOptionDisabled(option)) return
    onSelect(option.value)
    close()
  }

  return { ...list, onItemSelect }
}
