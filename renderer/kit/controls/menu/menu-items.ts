import type { ReactNode } from 'react'
import type { IconSlot } from '../../icon/icon.tsx'

// A menu given as data. Pages build such lists for row actions and commands; `renderDropdownItems` draws them.

interface MenuEntry {
  /** Keeps the entry's identity when the list changes. */
  id?: string
  label: ReactNode
  icon?: IconSlot
  isDisabled?: boolean
}

export interface MenuActionData extends MenuEntry {
  type?: undefined
  items?: readonly []
  description?: ReactNode
  endContent?: ReactNode
  onClick?: () => void
  hasCloseOnSelect?: boolean
  variant?: 'default' | 'destructive'
}

export interface MenuSubmenuData extends MenuEntry {
  type?: undefined
  items: readonly MenuItemData[]
}

export interface MenuSectionData {
  type: 'section'
  id?: string
  title?: string
  items: readonly (MenuActionData | MenuSubmenuData)[]
}

export interface MenuDividerData {
  type: 'divider'
}

export type MenuItemData = MenuActionData | MenuSubmenuData | MenuSectionData | MenuDividerData

export function isSubmenu(item: MenuActionData | MenuSubmenuData): item is MenuSubmenuData {
  return item.items !== undefined && item.items.length > 0
}
