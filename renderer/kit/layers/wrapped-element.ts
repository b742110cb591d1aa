/** The element that a boxless wrapper holds. Wrappers may stand in each other, and only a box can anchor. */
export function wrappedElement(wrapper: Element | null): Element | null {
  const child = wrapper?.firstElementChild ?? null
  return child && getComputedStyle(child).display === 'contents' ? wrappedElement(child) : child
}
