/** A stretch of a list, in CSS pixels from its first row. */
export interface Stretch {
  start: number
  end: number
}

/** The element in which a list scrolls up and down: itself, one around it, or nothing when it is the window. */
export function findScroller(list: Element): Element | undefined {
  for (let element: Element | null = list; element; element = element.parentElement) {
    const { overflowY } = getComputedStyle(element)
    if (overflowY === 'auto' || overflowY === 'scroll') return element
  }
  return undefined
}

/** What of a list can be seen now. */
export function measureVisiblePart(list: Element, scroller: Element | undefined): Stretch {
  const box = list.getBoundingClientRect()
  const port = scroller === list ? box : scroller?.getBoundingClientRect()
  const firstRow = box.top - (scroller === list ? list.scrollTop : 0)
  return {
    start: Math.max(port?.top ?? 0, 0) - firstRow,
    end: Math.min(port?.bottom ?? window.innerHeight, window.innerHeight) - firstRow,
  }
}
