/** What lies over the page has its own. */
const layerOf = (element: Element) => element.closest('dialog, [popover]')

/**
 * Many authors double-click whatever they open. The page or dialog is often there before the second click, which
 * then meets something else at the same place; so that one is heard by nobody.
 */
export function ignoreStrayClicks(): void {
  let first: { address: string; layer: Element | null; control: Element } | undefined
  let isStray = false
  const note = ({ target, detail }: MouseEvent) => {
    if (!(target instanceof Element)) return
    const layer = layerOf(target)
    if (!first || detail < 2) {
      first = { address: location.href, layer, control: target.closest('a, button') ?? target }
    }
    const isElsewhere = location.href !== first.address && !first.control.contains(target)
    isStray = layer !== first.layer || isElsewhere
  }
  const judge = (event: MouseEvent) => {
    if (event.type === 'mousedown') note(event)
    // A click by a key counts none.
    if (!isStray || event.detail === 0) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  for (const type of ['mousedown', 'click', 'dblclick'] as const) window.addEventListener(type, judge, true)
}
