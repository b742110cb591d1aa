/**
 * Marks a wrapper that takes no room of its own. It is told by this mark and not by its computed style: asking
 * for that while a page mounts would lay the page out once for every trigger.
 */
export const boxlessWrapper = { 'data-velmor-boxless': '' } as const

/** The element that a boxless wrapper holds. Wrappers may stand in each other, and only a box can anchor. */
export function wrappedElement(wrapper: Element | null): Element | null {
  const child = wrapper?.firstElementChild ?? null
  return child?.hasAttribute('data-velmor-boxless') ? wrappedElement(child) : child
}
