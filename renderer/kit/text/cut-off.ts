import type { PointerEvent } from 'react'

/**
 * For the words on a control, as `onPointerEnter`: those that end in dots are shown whole by the browser. It costs
 * nothing until the pointer comes, and a page has hundreds of such words that nothing cuts off. Where no room may be
 * left for the words at all, the control takes the pointer for them, and names the `words`.
 */
export function showWholeWhenCutOff(
  { currentTarget }: PointerEvent<HTMLElement>,
  words: HTMLElement = currentTarget,
): void {
  // Half a pixel too few is enough for the dots, and the scroll width knows whole ones only.
  const width = contentBox(words)?.width ?? words.scrollWidth
  const isCutOff = width - words.getBoundingClientRect().width > 0.1
  if (isCutOff) currentTarget.title = words.textContent
  else currentTarget.removeAttribute('title')
}

/** The box that the contents take, or would take where they are cut off; nothing where it cannot be measured. */
export function contentBox(element: HTMLElement): DOMRect | undefined {
  try {
    const range = document.createRange()
    range.selectNodeContents(element)
    return range.getBoundingClientRect()
  } catch {
    return undefined
  }
}
