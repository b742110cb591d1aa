/*
 * Draws a button and a menu in a layer beside it, while the parent holds the open state. The
 * layer's own changes travel up through report, and the parent's wish travels down through
 * useWantedState, which is given the functions that open and close. The click and key handlers run
 * those of the page first, so the page can stop the menu from reacting.
 */
import type { FocusEvent, KeyboardEvent, MouseEvent } from 'react'
import { Button } from '../../button/button.tsx'
import { focusOutlineStyles } from '../../focus/outline.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { useSize } from '../../hooks/size.ts'
import { Icon } from '../../icon/icon.tsx'
import { useTranslator } from '../../messages/provider.tsx'
import { useWantedState } from '../../popover/use-wanted-state.ts'
import { spacing } from '../../tokens.stylex.ts'
import { useFocusReturnVisibility } from '../presentation/use-focus-return-visibility.ts'
import type { DropdownMenuPresentationProps } from './dropdown-menu-props.ts'
import { renderDropdownItems } from './render-dropdown-items.tsx'
import { useMenuPopover } from './use-menu-popover.tsx'

/** The menu in a layer beside its trigger. */
export function DropdownMenuPopover({
  button,
  items,
  children,
  isMenuOpen,
  onOpenChange,
  hasChevron = true,
  placement = 'below',
  alignment = 'start',
  onClick,
  ...menuProps
}: DropdownMenuPresentationProps) {
  const translate = useTranslator()
  const menuSize = useSize(button?.size, 'md')
  const label = button?.label ?? translate('@velmor.dropdownMenu.label')
  const ring = useFocusReturnVisibility()
  // The parent hears only of a difference. If it set isMenuOpen to true itself, the show that
  // follows reports true against true and onOpenChange stays silent; a press outside reports false
  // against true and is passed on.
  const report = (isOpen: boolean) => {
    if (isOpen) ring.resetFocusReturn()
    else ring.prepareFocusReturn()
    if (isOpen !== isMenuOpen) onOpenChange(isOpen)
  }
  const menu = useMenuPopover({
    menuSize,
    placement,
    onShow: () => report(true),
    onHide: () => report(false),
  })
  const { isOpen, open, close } = menu
  // Both the page and the layer need the same element, so neither ref may replace the other.
  const triggerRef = useMergedRefs(button?.ref, menu.triggerRef)

  useWantedState(isMenuOpen, { isOpen, show: open, hide: close })

  const { onClick: toggle, popoverTarget } = menu.triggerProps
  const triggerProps = {
    label,
    ...button,
    popoverTarget,
    // The toggle comes last: a preventDefault in either handler before it leaves the menu as it
    // is.
    onClick: (event: MouseEvent<HTMLElement>) => {
      button?.onClick?.(event)
      onClick?.(event)
      if (!event.defaultPrevented) toggle(event)
    },
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
      button?.onKeyDown?.(event)
      // ArrowDown opens a closed menu only; the preventDefault below keeps the page from
      // scrolling.
      if (event.defaultPrevented || isOpen || event.key !== 'ArrowDown') return
      event.preventDefault()
      open()
    },
    onFocus: (event: FocusEvent<HTMLElement>) => {
      ring.onFocusReturnTargetFocus()
      button?.onFocus?.(event)
    },
  }
  // Compared with undefined, so an endContent of null counts as given and leaves the button
  // without a chevron.
  const hasOwnEnd = button?.endContent !== undefined
  return (
    <>
      <Button
        {...triggerProps}
        ref={triggerRef}
        endContent={
          hasOwnEnd || button?.isIconOnly || !hasChevron ? (
            button?.endContent
          ) : (
            <Icon icon="chevronDown" size="sm" color="secondary" />
          )
        }
        // What the menu covers needs no explaining.
        tooltip={isOpen ? null : button?.tooltip}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        xstyle={[button?.xstyle, ring.isFocusRingSuppressed && focusOutlineStyles.suppressed]}
      />
      {menu.render(
        items ? renderDropdownItems(items) : children,
        { 'aria-label': label, ...menuProps },
        { alignment, offset: spacing[1] },
      )}
    </>
  )
}
