import * as stylex from '@stylexjs/stylex'
import { useLayoutEffect, useState, type HTMLAttributes, type MouseEvent, type ReactNode } from 'react'
import { mergeProps, type KitStyles, type StyledProps } from '../../hooks/merge-props.ts'
import { useSize } from '../../hooks/size.ts'
import { getInteractionModality } from '../../interaction/modality.ts'
import { useTranslator } from '../../messages/provider.tsx'
import type { MenuItemData } from '../menu/menu-items.ts'
import { renderDropdownItems } from './render-dropdown-items.tsx'
import { useMenuPopover } from './use-menu-popover.tsx'

interface ContextMenuProps extends StyledProps, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style'> {
  items: readonly MenuItemData[]
  /** The trigger takes no box of its own unless these styles give it one. */
  triggerXstyle?: KitStyles
  onOpenChange?: (isOpen: boolean) => void
  /** The trigger. */
  children: ReactNode
}

interface Point {
  x: number
  y: number
}

const styles = stylex.create({
  trigger: { display: 'contents' },
  point: { position: 'fixed', width: 0, height: 0, pointerEvents: 'none' },
  at: (x: number, y: number) => ({ left: x, top: y }),
})

/** Opens a menu where the author asks for one over its trigger: by the second mouse button, by the menu key or
 * by a long touch. */
export function ContextMenu({
  items,
  triggerXstyle,
  onOpenChange,
  onContextMenu,
  children,
  xstyle,
  className,
  style,
  ...attributes
}: ContextMenuProps) {
  const [point, setPoint] = useState<Point>()

  function openHere(event: MouseEvent<HTMLDivElement>) {
    onContextMenu?.(event)
    if (event.defaultPrevented) return
    event.preventDefault()
    setPoint({ x: event.clientX, y: event.clientY })
    if (!point) onOpenChange?.(true)
  }

  return (
    <>
      <div
        {...attributes}
        onContextMenu={openHere}
        {...mergeProps({}, stylex.props(styles.trigger, triggerXstyle, xstyle), className, style)}
      >
        {children}
      </div>
      {point && (
        <MenuAt
          // Asked for again elsewhere, it is another menu.
          key={`${point.x} ${point.y}`}
          point={point}
          items={items}
          onClose={() => {
            setPoint(undefined)
            onOpenChange?.(false)
          }}
        />
      )}
    </>
  )
}

function MenuAt({
  point,
  items,
  onClose,
}: {
  point: Point
  items: readonly MenuItemData[]
  onClose: () => void
}) {
  const translate = useTranslator()
  const menuSize = useSize(undefined, 'md')
  // The press that asks for the menu is released outside it, which the browser would take as dismissal.
  const menu = useMenuPopover({ menuSize, placement: 'below', hasLightDismiss: false, onHide: onClose })
  const { isOpen, open, hide, menuRef, focusMenu } = menu

  useLayoutEffect(open, [open])

  useLayoutEffect(() => {
    if (!isOpen) return undefined
    // The pointer chooses for itself; only the keyboard needs a place to start from.
    if (getInteractionModality() === 'pointer') focusMenu()
    const hideOnPressOutside = ({ target }: PointerEvent) => {
      if (target instanceof Node && !menuRef.current?.contains(target)) hide()
    }
    document.addEventListener('pointerdown', hideOnPressOutside, true)
    return () => document.removeEventListener('pointerdown', hideOnPressOutside, true)
  }, [isOpen, hide, menuRef, focusMenu])

  return (
    <>
      <span ref={menu.triggerRef} {...stylex.props(styles.point, styles.at(point.x, point.y))} />
      {menu.render(
        renderDropdownItems(items),
        { 'aria-label': translate('@velmor.dropdownMenu.label') },
        { alignment: 'start' },
      )}
    </>
  )
}
