import { useLayoutEffect, useState, type RefObject } from 'react'

interface SelectedItemOffsetOptions {
  isOpen: boolean
  selectedItemIndex: number
  listboxId: string
  listboxRef: RefObject<HTMLElement | null>
  anchorRef: RefObject<HTMLElement | null>
}

interface SelectedItemOffset {
  /** CSS pixels by which the list stands higher than right below its trigger. */
  offset: number
  isPositioned: boolean
}

const CLOSED: SelectedItemOffset = { offset: 0, isPositioned: false }
/** Letters look centred a little above the middle of their line. */
const OPTICAL_OFFSET = 1

/** Lays the selected option over the trigger, so that opening the list moves nothing the author reads. */
export function useSelectedItemOffset({
  isOpen,
  selectedItemIndex,
  listboxId,
  listboxRef,
  anchorRef,
}: SelectedItemOffsetOptions): SelectedItemOffset {
  const [state, setState] = useState(CLOSED)

  useLayoutEffect(() => {
    if (!isOpen) return
    const listbox = listboxRef.current
    const anchor = anchorRef.current
    const item = document.getElementById(`${listboxId}-item-${Math.max(selectedItemIndex, 0)}`)
    setState({ offset: listbox && anchor && item ? measure(listbox, anchor, item) : 0, isPositioned: true })
  }, [isOpen, selectedItemIndex, listboxId, listboxRef, anchorRef])

  return isOpen ? state : CLOSED
}

function measure(listbox: HTMLElement, anchor: HTMLElement, item: HTMLElement): number {
  const height = listbox.offsetHeight
  if (height <= 0) return 0
  const itemCentre = layoutTop(item) - layoutTop(listbox) - listbox.scrollTop + item.offsetHeight / 2
  const { top, bottom } = anchor.getBoundingClientRect()
  const wished = (top + bottom) / 2 - itemCentre - OPTICAL_OFFSET
  const highest = Math.max(0, window.innerHeight - height)
  return Math.max(0, bottom - Math.min(Math.max(wished, 0), highest))
}

/** Unlike the box on the screen, it knows nothing of the animation by which the list comes in. */
function layoutTop(element: HTMLElement): number {
  let top = 0
  for (
    let current: Element | null = element;
    current instanceof HTMLElement;
    current = current.offsetParent
  ) {
    top += current.offsetTop
  }
  return top
}
