import { create } from 'zustand'

/** `hasSelection` is what was chosen when the palette opened: its search field takes the selection over. */
export const useCommandPaletteStore = create<{ isOpen: boolean; hasSelection: boolean }>()(() => ({
  isOpen: false,
  hasSelection: false,
}))

export function closeCommandPalette(): void {
  useCommandPaletteStore.setState({ isOpen: false })
}

/**
 * An open dialog wants to be answered first: no key reaches the page behind it. Asked last, since the browser goes through
 * the whole page for it, and no letter should wait for that.
 */
export const isDialogOpen = (): boolean => document.querySelector('dialog[open]') !== null

export function toggleCommandPalette(): void {
  if (useCommandPaletteStore.getState().isOpen) closeCommandPalette()
  else if (!isDialogOpen()) {
    useCommandPaletteStore.setState({ isOpen: true, hasSelection: hasSelectedText() })
  }
}

function hasSelectedText(): boolean {
  const selection = document.getSelection()
  return selection !== null && !selection.isCollapsed
}
