/*
 * Draws a menu entry that opens a further menu at its end side. The entry opens by the trigger
 * props of useMenuPopover or by the arrow key that points inward, and the opposite arrow closes it
 * from within. While it is open, a listener on the document follows focus and hides the submenu
 * once focus has stayed elsewhere for a while.
 */
import * as stylex from '@stylexjs/stylex'
import { useEffect, useId, type KeyboardEvent, type ReactNode } from 'react'
import { Icon, type IconSlot } from '../../icon/icon.tsx'
import { rtlStyles } from '../../layout/rtl-styles.ts'
import { spacing } from '../../tokens.stylex.ts'
import { useDropdownMenu } from '../menu/menu-context.ts'
import { MenuRow } from '../menu/menu-row.tsx'
import { useMenuPopover } from './use-menu-popover.tsx'

interface DropdownMenuSubMenuProps {
  label: ReactNode
  /** Under the label. */
  description?: ReactNode
  icon?: IconSlot
  isDisabled?: boolean
  menuWidth?: number | string
  children: ReactNode
}

const styles = stylex.create({
  // By the padding of the menu, so that its first entry stands beside the one that opened it.
  besideEntry: { marginBlock: `calc(-1 * ${spacing[1]})` },
})

/** How long focus may rest on a neighbour before the submenu gives way: the pointer crosses it on its way in. */
const CROSSING_MS = 200

/** An entry that opens a further menu beside it. */
export function DropdownMenuSubMenu({
  label,
  description,
  icon,
  isDisabled = false,
  menuWidth,
  children,
}: DropdownMenuSubMenuProps) {
  // Names the submenu after the label alone, without the description or the icon.
  const labelId = useId()
  const { menuSize, closeMenu } = useDropdownMenu()
  const menu = useMenuPopover({ menuSize, placement: 'end' })
  const { isOpen, hide, menuRef, getTrigger } = menu

  // Listens on the document because focus may land on a neighbouring entry, outside both the
  // submenu and its trigger. Focus on a neighbour at 0 ms starts the timer; focus inside the
  // submenu at 150 ms clears it, and the menu stays. With no further move, it hides at 200 ms.
  useEffect(() => {
    if (!isOpen) return undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    const followFocus = ({ target }: FocusEvent) => {
      clearTimeout(timer)
      const isInside = (element: Element | null) => target instanceof Node && element?.contains(target)
      if (!isInside(menuRef.current) && !isInside(getTrigger())) timer = setTimeout(hide, CROSSING_MS)
    }
    document.addEventListener('focusin', followFocus)
    return () => {
      // Without this, a timer left from one opening could hide the submenu after it has been
      // opened again.
      clearTimeout(timer)
      document.removeEventListener('focusin', followFocus)
    }
  }, [isOpen, hide, menuRef, getTrigger])

  // Taken out so that the spread below does not pass it on to the row.
  const { popoverTarget: _popoverTarget, ...triggerProps } = menu.triggerProps
  return (
    <>
      <MenuRow
        ref={menu.triggerRef}
        role="menuitem"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        icon={icon}
        label={<span id={labelId}>{label}</span>}
        description={description}
        endContent={<Icon icon="chevronRight" size="sm" xstyle={rtlStyles.mirrored} />}
        isDisabled={isDisabled}
        {...triggerProps}
        onKeyDown={(event) => {
          if (event.key !== inwardKey(event)) return
          event.preventDefault()
          menu.open()
        }}
      />
      {menu.render(
        children,
        {
          'aria-labelledby': labelId,
          menuWidth,
          // The closeMenu of the surrounding menu is handed on, so closing from here ends the
          // whole chain; a submenu with no menu around it closes itself.
          closeMenu: () => (closeMenu ?? menu.close)(),
          onKeyDown: (event) => {
            if (event.key !== outwardKey(event)) return
            event.preventDefault()
            // Closes this level alone, unlike closeMenu above.
            menu.close()
          },
        },
        { alignment: 'start', xstyle: styles.besideEntry },
      )}
    </>
  )
}

/**
 * Read from the element at the time of the key, so a right-to-left part of a left-to-right page
 * works too: there ArrowLeft opens and ArrowRight closes.
 */
const isRightToLeft = ({ currentTarget }: KeyboardEvent<HTMLElement>) =>
  getComputedStyle(currentTarget).direction === 'rtl'
const inwardKey = (event: KeyboardEvent<HTMLElement>) => (isRightToLeft(event) ? 'ArrowLeft' : 'ArrowRight')
const outwardKey = (event: KeyboardEvent<HTMLElement>) => (isRightToLeft(event) ? 'ArrowRight' : 'ArrowLeft')
