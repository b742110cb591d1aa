/*
 * Draws a menu button and the bottom sheet it opens, with submenus shown one at a time in the same
 * sheet. The open state belongs to the caller; what is kept here is the path of opened submenus,
 * whose last entry decides title and rows. Opening and closing from button, sheet or chosen row
 * pass through one function, which readies the focus ring before it tells the caller. The view
 * inside then places focus, depending on whether the list has just opened or changed.
 */
import * as stylex from '@stylexjs/stylex'
import {
  useEffect,
  useRef,
  useState,
  type FocusEvent,
  type HTMLAttributes,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
} from 'react'
import { Button } from '../../button/button.tsx'
import { focusableDescendants } from '../../focus/focusable.ts'
import { focusOutlineStyles } from '../../focus/outline.ts'
import { mergeProps } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { Icon } from '../../icon/icon.tsx'
import { getInteractionModality } from '../../interaction/modality.ts'
import { rtlStyles } from '../../layout/rtl-styles.ts'
import { useTranslator } from '../../messages/provider.tsx'
import { Heading } from '../../text/heading.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { overlay, spacing } from '../../tokens.stylex.ts'
import type { DropdownMenuPresentationProps } from '../dropdown/dropdown-menu-props.ts'
import type { MenuSubmenuData } from '../menu/menu-items.ts'
import { useFocusReturnVisibility } from '../presentation/use-focus-return-visibility.ts'
import { LastShown } from '../sheet/last-shown.tsx'
import { MenuBottomSheetActionList } from './menu-action-list.tsx'
import { MenuBottomSheet } from './menu-bottom-sheet.tsx'

const styles = stylex.create({
  open: { backgroundImage: overlay.pressed },
  header: {
    display: 'flex',
    alignItems: 'center',
    gap: spacing[2],
    paddingInline: spacing[2],
    marginBlockEnd: spacing[2],
  },
})

/** The menu as a sheet. A submenu takes the place of the list it was opened from. */
export default function DropdownMenuBottomSheet({
  button,
  items = [],
  isMenuOpen,
  onOpenChange,
  hasChevron = true,
  onClick,
  children: _children,
  menuWidth: _menuWidth,
  placement: _placement,
  alignment: _alignment,
  xstyle,
  className,
  style,
  ...attributes
}: DropdownMenuPresentationProps) {
  const translate = useTranslator()
  // Merged with the ref the caller may have put on the button, because the sheet needs the element
  // too, as the place where focus goes at the end.
  const triggerRef = useRef<HTMLElement>(null)
  const mergedRef = useMergedRefs(button?.ref, triggerRef)
  const ring = useFocusReturnVisibility()
  // The opened submenus, outermost first. It is empty on the menu's own list; opening one appends
  // it, and going back drops the last.
  const [path, setPath] = useState<readonly MenuSubmenuData[]>([])
  // Whoever closed the menu, it opens on its first list again.
  if (!isMenuOpen && path.length > 0) setPath([])
  // Undefined for an empty path, and then title and rows fall back to those of the menu itself.
  const submenu = path.at(-1)
  const triggerLabel = button?.label ?? translate('@velmor.dropdownMenu.label')
  const title = submenu?.label ?? triggerLabel

  // The ring is reset or prepared before onOpenChange, so that it is ready by the time the
  // caller's new state moves focus.
  const change = (isOpen: boolean) => {
    if (isOpen) ring.resetFocusReturn()
    else ring.prepareFocusReturn()
    onOpenChange(isOpen)
  }

  // An endContent of null counts as the caller's own and so leaves out the chevron; only undefined
  // lets it appear, and then not on an icon-only button.
  const hasOwnEnd = button?.endContent !== undefined || button?.isIconOnly || !hasChevron
  return (
    <>
      <Button
        label={triggerLabel}
        {...button}
        ref={mergedRef}
        endContent={hasOwnEnd ? button?.endContent : <Icon icon="chevronDown" size="sm" color="secondary" />}
        tooltip={isMenuOpen ? null : button?.tooltip}
        aria-haspopup="dialog"
        aria-expanded={isMenuOpen}
        onClick={(event: MouseEvent<HTMLElement>) => {
          // The caller's handlers run before the menu is toggled. Both come after the spread of
          // the button's props, which would otherwise replace this handler.
          button?.onClick?.(event)
          onClick?.(event)
          change(!isMenuOpen)
        }}
        onFocus={(event: FocusEvent<HTMLElement>) => {
          ring.onFocusReturnTargetFocus()
          button?.onFocus?.(event)
        }}
        xstyle={[
          button?.xstyle,
          isMenuOpen && styles.open,
          ring.isFocusRingSuppressed && focusOutlineStyles.suppressed,
        ]}
      />
      <MenuBottomSheet
        isOpen={isMenuOpen}
        onOpenChange={change}
        label={typeof title === 'string' ? title : triggerLabel}
        finalFocusRef={triggerRef}
      >
        <MenuView
          title={title}
          isOpen={isMenuOpen}
          depth={path.length}
          onBack={() => setPath(path.slice(0, -1))}
          {...attributes}
          {...mergeProps(
            themeProps('dropdown-menu', { presentation: 'bottom-sheet' }),
            stylex.props(xstyle),
            className,
            style,
          )}
        >
          <MenuBottomSheetActionList
            items={submenu?.items ?? items}
            onOpenSubmenu={(item) => setPath([...path, item])}
            onSelect={({ isDisabled, onClick: act, hasCloseOnSelect = true }) => {
              // A disabled row neither acts nor closes the menu. For others the action runs first,
              // and the sheet stays open if the item sets hasCloseOnSelect to false.
              if (isDisabled) return
              act?.()
              if (hasCloseOnSelect) change(false)
            }}
          />
        </MenuView>
      </MenuBottomSheet>
    </>
  )
}

/**
 * The native title attribute is left out because title here is any node, drawn as the heading.
 */
interface MenuViewProps extends Omit<HTMLAttributes<HTMLDivElement>, 'title'> {
  title: ReactNode
  isOpen: boolean
  /** How many submenus lie between the view and the menu itself. */
  depth: number
  onBack: () => void
}

/** The list that is shown now, under its name and with the way back. */
function MenuView({ title, isOpen, depth, onBack, children, ...attributes }: MenuViewProps) {
  const translate = useTranslator()
  const listRef = useRef<HTMLDivElement>(null)
  const headingRef = useRef<HTMLHeadingElement>(null)
  // The depth at the last run of the effect, by which a step between lists is told from a mere
  // opening. A ref, since changing it must not draw anything.
  const lastDepth = useRef(depth)

  useEffect(() => {
    const hasMoved = depth !== lastDepth.current
    // Recorded even when the menu is closed. Closing at depth 2 empties the path, so 0 is stored
    // here, and the next opening compares 0 with 0 and doesn't pass for a step.
    lastDepth.current = depth
    if (!isOpen) return undefined
    // Waits for the next frame before moving focus. If the menu closes or the depth changes before
    // then, the cleanup cancels it, so an outdated request can't take focus.
    const frame = requestAnimationFrame(() => {
      // After a step the pressed row or back button may be gone, so focus goes to the new heading,
      // whatever the input was. On opening, only keyboard users are taken to the first row.
      if (hasMoved) headingRef.current?.focus()
      else if (getInteractionModality() === 'keyboard') focusFirstEntry(listRef.current)
    })
    return () => cancelAnimationFrame(frame)
  }, [isOpen, depth])

  return (
    <div {...attributes}>
      <LastShown isOpen={isOpen}>
        <div {...stylex.props(styles.header)}>
          {depth > 0 && (
            <Button
              label={translate('@velmor.dropdownMenu.back')}
              icon={<Icon icon="chevronLeft" xstyle={rtlStyles.mirrored} />}
              isIconOnly
              size="sm"
              variant="ghost"
              onClick={onBack}
            />
          )}
          <Heading ref={headingRef} level={3} tabIndex={-1}>
            {title}
          </Heading>
        </div>
        {/* Hears the keys of the rows inside. */}
        <div ref={listRef} onKeyDown={ignoreHeldEnter}>
          {children}
        </div>
      </LastShown>
    </div>
  )
}

function focusFirstEntry(list: HTMLElement | null): void {
  // Disabled rows can still be among the focusable ones, so they are told by aria-disabled and
  // passed over. If all are disabled, focus stays where it is.
  const entries = list ? focusableDescendants(list) : []
  entries.find((entry) => entry.getAttribute('aria-disabled') !== 'true')?.focus()
}

/** The key that opened the menu may still be down when focus is on its first row. */
function ignoreHeldEnter(event: KeyboardEvent): void {
  // Preventing the default of a repeated keydown stops the browser from clicking the focused row.
  // A fresh press has repeat false and goes through.
  if (event.key === 'Enter' && event.repeat) event.preventDefault()
}
