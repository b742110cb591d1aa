import { createContext, useContext } from 'react'
import type { ControlSize } from '../../hooks/size.ts'

/** What an open menu tells its entries. */
interface DropdownMenuSettings {
  menuSize?: ControlSize
  /** Closes the menu, and with it every menu that it was opened from. */
  closeMenu?: () => void
  /** Written on each entry, so that a menu can tell its own from those of the menus inside it. */
  menuId?: string
}

export const DropdownMenuContext = createContext<DropdownMenuSettings>({})

export function useDropdownMenu() {
  const { menuSize = 'md', closeMenu, menuId = '' } = useContext(DropdownMenuContext)
  return { menuSize, closeMenu, menuId }
}

/** The entries of a menu that the keyboard reaches; disabled ones have no tab index. */
export function menuItemSelector(menuId: string): string {
  return `[data-menu="${menuId}"][tabindex]`
}
