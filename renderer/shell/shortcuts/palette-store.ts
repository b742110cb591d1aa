import { create } from 'zustand'

/** `hasSelection` is what was chosen when the palette opened: its search field takes the selection over. */
export const useCommandPaletteStore = create<{ isOpen: boolean; hasSelection: boolean }>()(() => ({
  isOpen: false,
  hasSelection: false,
}))

export function closeCommandPalette(): void {
  useCommandPaletteStore.setState({ isOpen: false })
}

/** Closes an open palette. Nothing happens over a dialog, which wants to be answered first. */
export function toggleCommandPalette(): void {
  if (useCommandPaletteStore.getState().isOpen) closeCommandPalette()
  else if (!document.querySelector('dialog[open]')) {
    useCommandPaletteStore.setState({ isOpen: true, hasSelection: hasSelectedText() })
  }
}

function hasSelectedText(): boolean {
  const selection = document.getSelection()
  return selection !== null && !selection.isCollapsed
}
