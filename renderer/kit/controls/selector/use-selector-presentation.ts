/*
 * Shows a selector's list either in a popover or in a bottom sheet, behind one show and one hide.
 * Showing records the surface wanted at that moment, and the record holds while the list is open
 * and, for a sheet, until the trigger has focus again. The popover reports back through its own
 * callbacks, while the sheet's state is kept here and its callbacks are called directly. Both ways
 * prepare the trigger's focus ring before focus returns.
 */
import { useCallback, useRef, useState, type RefObject } from 'react'
import { useLatest } from '../../hooks/latest.ts'
import { usePopover, type PopoverOptions } from '../../popover/use-popover.tsx'
import { useAdaptivePresentation, type ListPresentation } from '../presentation/use-adaptive-presentation.ts'
import { useFocusReturnVisibility } from '../presentation/use-focus-return-visibility.ts'

interface SelectorPresentationOptions {
  presentation?: ListPresentation
  onShow?: () => void
  onHide?: () => void
  popoverOptions?: Omit<PopoverOptions, 'onShow' | 'onHide'>
  triggerRef: RefObject<HTMLElement | null>
}

/** The surface of a selector's list. What it was when the list opened, it stays until focus is back. */
export function useSelectorPresentation({
  presentation,
  onShow,
  onHide,
  popoverOptions,
  triggerRef,
}: SelectorPresentationOptions) {
  const wanted = useAdaptivePresentation(presentation)
  const [recorded, setRecorded] = useState<ListPresentation>(wanted)
  const [isSheetOpen, setIsSheetOpen] = useState(false)
  // Outlives isSheetOpen: hiding the sheet leaves it true, and focus on the trigger clears it.
  const [isSheetPresented, setIsSheetPresented] = useState(false)
  const ring = useFocusReturnVisibility()
  const { prepareFocusReturn, resetFocusReturn } = ring
  // A ref and not state, because show has to read the answer in the same call, before another
  // render.
  const hasPopoverShown = useRef(false)

  const popover = usePopover({
    ...popoverOptions,
    onShow: () => {
      hasPopoverShown.current = true
      resetFocusReturn()
      onShow?.()
    },
    onHide: () => {
      // Comes before returnFocus, since focusing the trigger can run onTriggerFocus at once.
      prepareFocusReturn()
      onHide?.()
      returnFocus(triggerRef.current, popover.contentRef.current)
    },
  })
  // Lets show and hide read the newest props and state without being made anew whenever those
  // change.
  const latest = useLatest({ wanted, isSheetOpen, onShow, onHide, showPopover: popover.show })
  const { hide: hidePopover } = popover

  /** Answers whether the list opened. */
  const show = useCallback((): boolean => {
    const { wanted: surface, onShow: handleShow, showPopover } = latest.current
    setRecorded(surface)
    if (surface === 'bottom-sheet') {
      resetFocusReturn()
      handleShow?.()
      setIsSheetOpen(true)
      setIsSheetPresented(true)
      return true
    }
    setIsSheetPresented(false)
    // Cleared first, then set by onShow if the popover really appears during the call. If it
    // doesn't, show answers false.
    hasPopoverShown.current = false
    showPopover()
    return hasPopoverShown.current
  }, [latest, resetFocusReturn])

  const hide = useCallback(() => {
    // The popover's own onHide prepares the focus return and calls the caller's onHide, so doing
    // either here would do it twice.
    if (!latest.current.isSheetOpen) {
      hidePopover()
      return
    }
    prepareFocusReturn()
    setIsSheetOpen(false)
    latest.current.onHide?.()
  }, [latest, hidePopover, prepareFocusReturn])

  const isOpen = popover.isOpen || isSheetOpen
  return {
    activePresentation: isOpen || isSheetPresented ? recorded : wanted,
    show,
    hide,
    isOpen,
    isSheetOpen,
    isSheetPresented,
    isTriggerFocusRingSuppressed: ring.isFocusRingSuppressed,
    onSheetOpenChange: (isNowOpen: boolean) => {
      if (isNowOpen) show()
      else hide()
    },
    onTriggerFocus: () => {
      ring.onFocusReturnTargetFocus()
      if (!isSheetOpen && isSheetPresented) setIsSheetPresented(false)
    },
    popover,
  }
}

/** A press elsewhere closes the list too; then focus is where the author has put it already. */
function returnFocus(trigger: HTMLElement | null, content: HTMLElement | null): void {
  // With no active element, or with the body as the active one, nothing else holds focus, so the
  // trigger may take it. The same goes for focus still inside the closing list.
  const active = document.activeElement
  if (active === null || active === document.body || content?.contains(active)) trigger?.focus()
}
