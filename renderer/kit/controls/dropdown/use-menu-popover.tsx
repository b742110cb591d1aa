/*
 * Joins a popover, hover handling and the room measured beside an anchor into one menu that a
 * caller can open and draw. The element that takes triggerRef becomes the anchor, so it has to be
 * attached before the room can be measured against it. The caller places what render returns in
 * its own output: false until the first show, then the popover's layer, which holds a MenuList
 * only while the popover is open.
 */
import { useCallback, useId, useRef, useState, type ReactNode } from 'react'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import type { ControlSize } from '../../hooks/size.ts'
import type { AnchoredLayerProps } from '../../layers/layer.tsx'
import { usePopover, type PopoverOptions, type ShowPopoverOptions } from '../../popover/use-popover.tsx'
import { menuItemSelector } from '../menu/menu-context.ts'
import { useAnchorRoom } from '../presentation/use-anchor-room.ts'
import { MenuList, type MenuListProps } from './menu-list.tsx'
import { useMenuHover } from './use-menu-hover.ts'

interface MenuPopoverOptions extends Pick<PopoverOptions, 'onShow' | 'onHide' | 'hasLightDismiss'> {
  menuSize: ControlSize
  placement: NonNullable<AnchoredLayerProps['placement']>
}

type MenuProps = Omit<
  MenuListProps,
  'menuId' | 'menuSize' | 'menuRef' | 'room' | 'closeMenu' | 'children'
> & { closeMenu?: () => void }

/** A menu in a layer beside its trigger: what dropdown menus, their submenus and context menus have in common. */
export function useMenuPopover({ menuSize, placement, ...options }: MenuPopoverOptions) {
  const menuId = useId()
  const anchorRef = useRef<HTMLElement>(null)
  const popover = usePopover({ role: 'menu', hasCloseButton: false, hasAutoFocus: false, ...options })
  // A page has many menus and opens few: the layer comes with the first opening.
  const [isDrawn, setIsDrawn] = useState(false)
  const getTrigger = useCallback(() => anchorRef.current, [])
  const { room, measureRoom } = useAnchorRoom(anchorRef, placement, popover.isOpen)
  // Sets isDrawn along with opening, because render yields nothing without it. Hover gets this
  // same function, so what it opens is measured and drawn too.
  const show = (showOptions?: ShowPopoverOptions) => {
    measureRoom()
    setIsDrawn(true)
    popover.show(showOptions)
  }
  const hover = useMenuHover({
    show,
    hide: popover.hide,
    isOpen: popover.isOpen,
    itemSelector: menuItemSelector(menuId),
    popoverId: popover.id,
  })
  // One ref feeds three readers; without anchorRef among them, getTrigger would return null.
  const triggerRef = useMergedRefs<HTMLElement>(popover.triggerRef, hover.setTrigger, anchorRef)

  const render = (
    children: ReactNode,
    { closeMenu = hover.close, onKeyDown, ...menuProps }: MenuProps,
    layerProps: AnchoredLayerProps,
  ) =>
    isDrawn &&
    popover.render(
      popover.isOpen ? (
        <MenuList
          {...menuProps}
          {...hover.menuProps}
          menuId={menuId}
          menuSize={menuSize}
          menuRef={hover.menuRef}
          room={room}
          closeMenu={closeMenu}
          onKeyDown={(event) => {
            // This handler replaces the one spread from hover.menuProps, so it calls that one
            // itself. The caller's runs first.
            onKeyDown?.(event)
            hover.menuProps.onKeyDown(event)
          }}
        >
          {children}
        </MenuList>
      ) : null,
      { placement, ...layerProps },
    )

  return { ...hover, isOpen: popover.isOpen, hide: popover.hide, triggerRef, getTrigger, render }
}
