import { tabbable } from 'tabbable'

/** Whether an element can take focus by its own nature, wherever it stands. */
export function isFocusable(element: Element): boolean {
  if (element.hasAttribute('tabindex')) return (element as HTMLElement).tabIndex >= 0
  if (['A', 'BUTTON', 'INPUT', 'SELECT', 'TEXTAREA'].includes(element.tagName)) {
    return !(element as HTMLButtonElement).disabled
  }
  return isEditable(element)
}

export function isEditable(element: Element): boolean {
  return element instanceof HTMLElement && element.isContentEditable
}

/** False for whatever is inert or hidden, by itself or by an ancestor. */
export function isVisiblyFocusable(element: Element): boolean {
  if (element.closest('[inert], [hidden], [aria-hidden="true"]')) return false
  const { visibility, display } = getComputedStyle(element)
  return visibility !== 'hidden' && display !== 'none'
}

/** The elements of a container that the Tab key reaches, in its order. A part that is not displayed, such as a
 * closed popover, holds none of them. */
export function focusableDescendants(container: Element): (HTMLElement | SVGElement)[] {
  const controls = tabbable(container, { displayCheck: 'none' }).filter(
    (element) => isVisiblyFocusable(element) && element.checkVisibility(),
  )
  const texts = scrolledTexts(container).filter(isVisiblyFocusable)
  if (texts.length === 0) return controls
  return [...controls, ...texts].toSorted((one, other) =>
    one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1,
  )
}

const CONTROL = 'a[href], button, input, select, textarea, [contenteditable], [tabindex], [role="option"]'

/** What scrolls and holds no control is reached as well, or nobody could read it to the end without a mouse. */
function scrolledTexts(container: Element): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>('*')].filter(
    (element) =>
      element.scrollHeight > element.clientHeight + 1 &&
      !element.matches(CONTROL) &&
      !element.querySelector(CONTROL) &&
      ['auto', 'scroll'].includes(getComputedStyle(element).overflowY),
  )
}

export function focusFirstDescendant(container: Element): boolean {
  return attemptFocus(focusableDescendants(container)[0])
}

export function focusLastDescendant(container: Element): boolean {
  return attemptFocus(focusableDescendants(container).at(-1))
}

/** Focuses an element and says whether it took focus. */
export function attemptFocus(element: Element | null | undefined): boolean {
  if (!(element instanceof HTMLElement || element instanceof SVGElement)) return false
  element.focus()
  return document.activeElement === element
}
