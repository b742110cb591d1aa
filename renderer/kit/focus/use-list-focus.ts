import {
  useCallback,
  useLayoutEffect,
  useRef,
  type FocusEvent,
  type KeyboardEvent,
  type RefObject,
} from 'react'
import { isImeKeyEvent } from '../layers/stack.ts'

interface ListFocusOptions {
  /** Which descendants of the list take part. */
  itemSelector: string
  /** One item is in the Tab order: the one that had focus last, else the selected one, else the first. */
  hasRovingTabIndex?: boolean
  /** Whether an arrow at one end goes on at the other. */
  wrap?: boolean
  orientation?: 'horizontal' | 'vertical' | 'both'
  /** For a list that closes on Escape; the key then goes no further. */
  onEscape?: () => void
}

interface ListFocus<List extends HTMLElement> {
  listRef: RefObject<List | null>
  /** Answers true when it used the key. */
  handleKeyDown: (event: KeyboardEvent) => boolean
  handleFocus: (event: FocusEvent) => void
}

const SELECTED = '[aria-selected="true"], [aria-checked="true"], [aria-current]:not([aria-current="false"])'

/** Arrow keys, Home and End move focus among the items of a list. */
export function useListFocus<List extends HTMLElement = HTMLElement>({
  itemSelector,
  hasRovingTabIndex = false,
  wrap = false,
  orientation = 'vertical',
  onEscape,
}: ListFocusOptions): ListFocus<List> {
  const listRef = useRef<List>(null)
  const lastFocused = useRef<HTMLElement>(undefined)

  const items = useCallback(
    () => [...(listRef.current?.querySelectorAll<HTMLElement>(itemSelector) ?? [])],
    [itemSelector],
  )

  const giveTabStop = useCallback(
    (wanted?: HTMLElement) => {
      const all = items()
      const tabStop =
        all.find((item) => item === wanted) ??
        all.find((item) => item.matches(SELECTED)) ??
        all.find((item) => item === lastFocused.current) ??
        all[0]
      for (const item of all) item.tabIndex = item === tabStop ? 0 : -1
    },
    [items],
  )

  // After every render: items come and go, and a new selection is where the author expects to arrive.
  useLayoutEffect(() => {
    if (!hasRovingTabIndex) return
    const focused = document.activeElement
    giveTabStop(items().find((item) => item === focused))
  })

  const handleKeyDown = useCallback(
    (event: KeyboardEvent) => {
      if (event.defaultPrevented || isImeKeyEvent(event)) return false
      if (event.metaKey || event.ctrlKey || event.altKey || event.shiftKey) return false
      if (event.key === 'Escape' && onEscape) {
        event.preventDefault()
        onEscape()
        return true
      }
      const all = items()
      const current = all.findIndex((item) => item.contains(document.activeElement))
      const next = nextIndex(event.key, current, all.length, {
        wrap,
        orientation,
        isRightToLeft: isRtl(listRef.current),
      })
      const target = next === undefined ? undefined : all[next]
      if (!target) return false
      event.preventDefault()
      target.focus()
      return true
    },
    [items, wrap, orientation, onEscape],
  )

  const handleFocus = useCallback(
    (event: FocusEvent) => {
      const focused = items().find((item) => item.contains(event.target as Node))
      if (!focused) return
      lastFocused.current = focused
      if (hasRovingTabIndex) giveTabStop(focused)
    },
    [items, hasRovingTabIndex, giveTabStop],
  )

  return { listRef, handleKeyDown, handleFocus }
}

interface Movement {
  wrap: boolean
  orientation: NonNullable<ListFocusOptions['orientation']>
  isRightToLeft: boolean
}

/** Where a key leads from the current item (-1 for none); nothing when the key does not move or is at an end. */
function nextIndex(key: string, current: number, count: number, movement: Movement): number | undefined {
  if (count === 0) return undefined
  if (key === 'Home') return 0
  if (key === 'End') return count - 1
  const step = stepOf(key, movement)
  if (step === 0) return undefined
  if (current === -1) return step > 0 ? 0 : count - 1
  const next = current + step
  if (next >= 0 && next < count) return next
  return movement.wrap ? (next + count) % count : undefined
}

function stepOf(key: string, { orientation, isRightToLeft }: Movement): number {
  if (orientation !== 'horizontal') {
    if (key === 'ArrowDown') return 1
    if (key === 'ArrowUp') return -1
  }
  if (orientation !== 'vertical') {
    if (key === 'ArrowRight') return isRightToLeft ? -1 : 1
    if (key === 'ArrowLeft') return isRightToLeft ? 1 : -1
  }
  return 0
}

function isRtl(list: HTMLElement | null): boolean {
  return list !== null && getComputedStyle(list).direction === 'rtl'
}
