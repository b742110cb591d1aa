import { createContext, useContext, type KeyboardEvent } from 'react'

/** What a command palette tells the search field and the list inside it. */
export interface CommandPalette {
  search: string
  setSearch: (text: string) => void
  isOpen: boolean
  listId: string
  /** −1 for none. */
  highlightedIndex: number
  getItemId: (index: number) => string
  onKeyDown: (event: KeyboardEvent) => void
  isBusy: boolean
}

export const CommandPaletteContext = createContext<CommandPalette | undefined>(undefined)

/** The command palette around the component, if there is one. */
export function useCommandPaletteContext(): CommandPalette | undefined {
  return useContext(CommandPaletteContext)
}
