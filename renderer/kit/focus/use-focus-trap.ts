import { useCallback, useLayoutEffect, useRef, type RefObject } from 'react'
import { useLayerDismissal } from '../layers/dismissal.ts'
import { isImeKeyEvent } from '../layers/stack.ts'
import { keepCaret } from './caret.ts'
import { attemptFocus, focusableDescendants, focusFirstDescendant, focusLastDescendant } from './focusable.ts'

interface FocusTrapOptions {
  isActive: boolean
  /** Makes the trap a layer that Escape closes. */
  onEscape?: () => void
}

interface FocusTrap<Container extends HTMLElement> {
  containerRef: RefObject<Container | null>
  focusFirst: () => void
}

/**
 * Keeps keyboard focus inside an overlay while it is open, and returns it to where it was when the overlay
 * closes, unless the author has put it somewhere else. A pointer may move focus out.
 */
export function useFocusTrap<Container extends HTMLElement = HTMLElement>({
  isActive,
  onEscape,
}: FocusTrapOptions): FocusTrap<Container> {
  const containerRef = useRef<Container>(null)

  useLayerDismissal({
    isActive: isActive && onEscape !== undefined,
    onDismiss: () => onEscape?.(),
    getContainer: () => containerRef.current,
  })

  useLayoutEffect(() => {
    if (!isActive) return undefined
    const restoreFocus = rememberFocus(containerRef.current)
    const release = holdFocus(containerRef)
    return () => {
      release()
      restoreFocus()
    }
  }, [isActive])

  const focusFirst = useCallback(() => {
    if (containerRef.current) focusFirstDescendant(containerRef.current)
  }, [])
  return { containerRef, focusFirst }
}

type ContainerRef = RefObject<HTMLElement | null>
const activeTraps = new Set<ContainerRef>()

/** Whether focus sits in another trap that is not around this one: its Tab is then that trap's affair. */
function isHeldElsewhere(container: HTMLElement): boolean {
  return [...activeTraps].some(
    ({ current: other }) => other?.contains(document.activeElement) && !other.contains(container),
  )
}

/** Tab goes round inside the container, and focus that left it by Tab comes back. */
function holdFocus(containerRef: ContainerRef): () => void {
  let lastFocus: Element | null = null
  /** Which way the Tab key that was pressed just now leads. */
  let tabbing: 'on' | 'back' | undefined

  const cycle = (event: KeyboardEvent) => {
    const container = containerRef.current
    // With some input methods Tab walks through the suggestions.
    if (event.key !== 'Tab' || isImeKeyEvent(event) || event.defaultPrevented) return
    if (!container || isHeldElsewhere(container)) return
    tabbing = event.shiftKey ? 'back' : 'on'
    const reachable = focusableDescendants(container)
    const active = document.activeElement
    const first = reachable[0]
    const last = reachable.at(-1)
    if (!first || !last) {
      if (!container.contains(active)) return
      event.preventDefault()
      lastFocus = active
      tabbing = undefined
      return
    }
    const isLeaving = active === container || active === (event.shiftKey ? first : last)
    if (!isLeaving) return
    event.preventDefault()
    attemptFocus(event.shiftKey ? last : first)
  }

  const pullBack = (event: FocusEvent) => {
    const container = containerRef.current
    if (!container) return
    if (event.target instanceof Node && container.contains(event.target)) {
      lastFocus = event.target as Element
    } else if (tabbing) {
      // Cleared first: the focus calls below bring their own focus events.
      const enter = tabbing === 'back' ? focusLastDescendant : focusFirstDescendant
      tabbing = undefined
      const hasMoved = enter(container)
      if (!hasMoved && lastFocus && container.contains(lastFocus)) attemptFocus(lastFocus)
      lastFocus = document.activeElement
    }
    tabbing = undefined
  }

  activeTraps.add(containerRef)
  document.addEventListener('keydown', cycle)
  document.addEventListener('focus', pullBack, true)
  return () => {
    activeTraps.delete(containerRef)
    document.removeEventListener('keydown', cycle)
    document.removeEventListener('focus', pullBack, true)
  }
}

/** Answers the function that gives focus back, if it was lost together with the container. */
function rememberFocus(container: HTMLElement | null): () => void {
  const previous = document.activeElement
  const withCaret = keepCaret()
  let wasInside = container?.contains(previous) ?? false
  const noteEntry = () => {
    wasInside = true
  }
  container?.addEventListener('focus', noteEntry, true)
  return () => {
    container?.removeEventListener('focus', noteEntry, true)
    if (!wasInside) return
    const active = document.activeElement
    const isLost =
      active === null ||
      active === document.body ||
      active === document.documentElement ||
      (container?.contains(active) ?? false)
    if (isLost && previous?.isConnected) withCaret(() => attemptFocus(previous))
  }
}
