/** What scrolls this element: the page, or the dock in which a report lies open. */
export function scrollOwnerOf(element: Element | null | undefined): HTMLElement | undefined {
  for (let above = element?.parentElement; above; above = above.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(above).overflowY)) return above
  }
  return undefined
}

/** The part of it that is seen, by the window's measure. */
export function visiblePartOf(owner: HTMLElement | undefined): { top: number; bottom: number } {
  const { top, bottom } = owner?.getBoundingClientRect() ?? { top: 0, bottom: window.innerHeight }
  return { top: Math.max(0, top), bottom: Math.min(window.innerHeight, bottom) }
}

/** Calls `look` at most once in a frame, whenever something may have moved. The result ends it. */
export function followMoves(look: () => void, ...events: (keyof DocumentEventMap)[]): () => void {
  let frame: number | undefined
  const schedule = () => {
    frame ??= requestAnimationFrame(() => {
      frame = undefined
      look()
    })
  }
  for (const event of events) document.addEventListener(event, schedule)
  document.addEventListener('scroll', schedule, { capture: true, passive: true })
  window.addEventListener('resize', schedule)
  return () => {
    if (frame !== undefined) cancelAnimationFrame(frame)
    for (const event of events) document.removeEventListener(event, schedule)
    document.removeEventListener('scroll', schedule, { capture: true })
    window.removeEventListener('resize', schedule)
  }
}
