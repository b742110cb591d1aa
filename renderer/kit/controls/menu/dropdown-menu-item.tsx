/*
 * Draws a menu entry that runs an action: a click goes through `MenuRow` to the caller's handler,
 * then closes the menu through the context.
 */
import type { HTMLAttributes, Ref } from 'react'
import type { StyledProps } from '../../hooks/merge-props.ts'
import { useDropdownMenu } from './menu-context.ts'
import { MenuRow, type MenuRowContent } from './menu-row.tsx'

interface DropdownMenuItemProps
  extends MenuRowContent, StyledProps, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style'> {
  hasCloseOnSelect?: boolean
  variant?: 'default' | 'destructive'
  ref?: Ref<HTMLDivElement>
}

/** One action of a menu. */
export function DropdownMenuItem({ onClick, hasCloseOnSelect = true, ...row }: DropdownMenuItemProps) {
  const { closeMenu } = useDropdownMenu()
  return (
    <MenuRow
      role="menuitem"
      {...row}
      onClick={(event) => {
        // The caller's handler runs first; calling `preventDefault` in it does not keep the menu
        // open.
        onClick?.(event)
        if (hasCloseOnSelect) closeMenu?.()
      }}
    />
  )
}
