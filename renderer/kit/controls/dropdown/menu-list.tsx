import * as stylex from '@stylexjs/stylex'
import {
  useDeferredValue,
  useMemo,
  type HTMLAttributes,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
} from 'react'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import type { ControlSize } from '../../hooks/size.ts'
import { useTypeahead } from '../../keyboard/use-typeahead.ts'
import { isImeKeyEvent } from '../../layers/stack.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { spacing } from '../../tokens.stylex.ts'
import { DropdownMenuContext, menuItemSelector } from '../menu/menu-context.ts'
import { resolveMenuWidth } from './resolve-menu-width.ts'
import { useMenuOverflow } from './use-menu-overflow.ts'

export interface MenuListProps
  extends StyledProps, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style'> {
  menuId: string
  menuSize: ControlSize
  menuWidth?: number | string
  menuRef: RefObject<HTMLDivElement | null>
  /** CSS pixels between the trigger and the edge of the window. */
  room: number | undefined
  closeMenu: () => void
  children: ReactNode
}

const MAX_WIDTH = `calc(100vw - ${spacing[4]})`

const styles = stylex.create({
  list: {
    boxSizing: 'border-box',
    minWidth: `calc(${spacing[10]} * 4)`,
    maxWidth: `min(${MAX_WIDTH}, ${spacing[12]} * 10)`,
    maxHeight: `calc(100dvh - ${spacing[3]})`,
    padding: spacing[1],
    overflowX: 'hidden',
    overflowY: 'auto',
    overscrollBehavior: 'contain',
    outlineStyle: 'none',
  },
  within: (room: number) => ({ maxHeight: `calc(${room}px - ${spacing[3]})` }),
})

/** The entries of an open menu, and what the keys do among them. Drawn only while the menu is open. */
export function MenuList({
  menuId,
  menuSize,
  menuWidth,
  menuRef,
  room,
  closeMenu,
  children,
  onKeyDown,
  xstyle,
  className,
  style,
  ...attributes
}: MenuListProps) {
  // Only the look depends on it, so the first frame does not wait.
  const isPainted = useDeferredValue(true, false)
  const isOverflowing = useMenuOverflow(menuRef, children, isPainted)
  const settings = useMemo(() => ({ menuSize, closeMenu, menuId }), [menuSize, closeMenu, menuId])

  const items = () => [...(menuRef.current?.querySelectorAll<HTMLElement>(menuItemSelector(menuId)) ?? [])]
  const typeahead = useTypeahead({
    getItemLabels: () => items().map((item) => item.textContent),
    getCurrentIndex: () => items().findIndex((item) => item === document.activeElement),
    onMatch: (index) => items()[index]?.focus(),
  })

  function handleKeyDown(event: KeyboardEvent<HTMLDivElement>) {
    const { target } = event
    const isOwn =
      target === menuRef.current || (target instanceof Element && target.matches(menuItemSelector(menuId)))
    // A menu may hold other things, such as a field; its keys are its own, except the one that leaves.
    if (isImeKeyEvent(event) || (!isOwn && event.key !== 'Escape')) return
    if (isOwn && typeahead.onKeyDown(event)) event.preventDefault()
    else if (isOwn && (event.key === 'Enter' || event.key === ' ')) {
      event.preventDefault()
      // The key that opened the menu may still be held down.
      if (!event.repeat && target !== menuRef.current) (target as HTMLElement).click()
    } else if (event.key === 'Tab') closeMenu()
    else onKeyDown?.(event)
  }

  return (
    <DropdownMenuContext value={settings}>
      <div
        ref={menuRef}
        role="menu"
        tabIndex={-1}
        aria-orientation="vertical"
        data-overflowing={isOverflowing || undefined}
        {...attributes}
        onKeyDown={handleKeyDown}
        {...mergeProps(
          themeProps('dropdown-menu', { size: menuSize, presentation: 'popover' }),
          stylex.props(styles.list, room !== undefined && styles.within(room), xstyle),
          className,
          { ...resolveMenuWidth(menuWidth, MAX_WIDTH), ...style },
        )}
      >
        {children}
      </div>
    </DropdownMenuContext>
  )
}
