import { useLayoutEffect, type MouseEvent as ReactMouseEvent, type RefObject } from 'react'

const INTERACTIVE_SELECTORS = [
  'a[href]',
  'button',
  'input',
  'select',
  'textarea',
  'summary',
  'label',
  'audio[controls]',
  'video[controls]',
  '[contenteditable]',
  '[tabindex]',
  '[role="button"]',
  '[role="link"]',
  '[role="checkbox"]',
  '[role="radio"]',
  '[role="switch"]',
  '[role="slider"]',
  '[role="combobox"]',
  '[role="textbox"]',
  '[role="tab"]',
  '[role^="menuitem"]',
  '[role="option"]',
  // What is declared inside a row may stand over the page.
  'dialog',
  '[popover]',
].join(',')

/** Reachable by script only, or editable in name only: nothing there answers a click. */
const NON_INTERACTIVE_SELECTORS = [
  'input[type="hidden"]',
  '[contenteditable="false"]',
  '[tabindex="-1"]:not(a, button, input, select, textarea, summary, [role], [contenteditable])',
].join(',')

/** Whether the element, or one above it and below the root, takes clicks of its own. */
export function hasInteractiveAncestor(element: Element, rootElement: Element): boolean {
  let current: Element | null = element
  while (current && current !== rootElement && current !== current.ownerDocument.body) {
    if (current.matches(INTERACTIVE_SELECTORS) && !current.matches(NON_INTERACTIVE_SELECTORS)) return true
    current = current.parentElement
  }
  return false
}

interface ClickableContainerOptions {
  containerRef: RefObject<HTMLElement | null>
  /** The link or button inside, for which the whole container stands. */
  interactiveRef?: RefObject<HTMLElement | null>
  onClick?: (event: ReactMouseEvent<HTMLElement>) => void
  href?: string
  target?: string
  disabled?: boolean
}

/**
 * Lets a click anywhere on a row or card do what a click on its inner control does, and leaves every other
 * control inside alone. Clicks that this hook makes come back with the inner control as their target and are
 * ignored, so none is handled twice.
 */
export function useClickableContainer({
  containerRef,
  interactiveRef,
  onClick,
  href,
  target,
  disabled = false,
}: ClickableContainerOptions) {
  useLayoutEffect(() => {
    const container = containerRef.current
    container?.setAttribute('data-pressable-container', 'true')
    return () => container?.removeAttribute('data-pressable-container')
  }, [containerRef])

  function handleClick(event: ReactMouseEvent<HTMLElement>) {
    const container = containerRef.current
    if (disabled || !container || hasTextSelection(container)) return
    if (!(event.target instanceof Element) || isInnerControl(event.target, container)) return

    onClick?.(event)
    if (event.defaultPrevented) return

    const control = interactiveRef?.current
    if (href !== undefined) {
      if (target === '_blank' || event.ctrlKey || event.metaKey) window.open(href, '_blank', 'noopener')
      else if (control) control.click()
      else window.location.assign(href)
    } else if (!onClick && control) {
      // As a real press does: the keyboard goes on from here.
      control.focus({ preventScroll: true })
      control.dispatchEvent(copyClick(event.nativeEvent))
      event.stopPropagation()
    }
  }

  function handleMouseUp(event: ReactMouseEvent<HTMLElement>) {
    const container = containerRef.current
    if (disabled || !container || event.button !== 1 || href === undefined) return
    if (!(event.target instanceof Element) || isInnerControl(event.target, container)) return
    window.open(href, '_blank', 'noopener')
  }

  return { onClick: handleClick, onMouseUp: handleMouseUp }
}

function isInnerControl(target: Element, container: HTMLElement): boolean {
  return target !== container && hasInteractiveAncestor(target, container)
}

function hasTextSelection(container: HTMLElement): boolean {
  const selection = container.ownerDocument.getSelection()
  if (!selection || selection.isCollapsed || selection.toString() === '') return false
  return container.contains(selection.anchorNode) || container.contains(selection.focusNode)
}

function copyClick({ bubbles, cancelable, ctrlKey, metaKey, shiftKey, altKey, button }: MouseEvent) {
  return new MouseEvent('click', { bubbles, cancelable, ctrlKey, metaKey, shiftKey, altKey, button })
}
