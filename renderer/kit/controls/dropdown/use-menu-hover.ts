import {
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
} from 'react'
import { useListFocus } from '../../focus/use-list-focus.ts'
import { useLatest } from '../../hooks/latest.ts'
import { isImeKeyEvent } from '../../layers/stack.ts'
import type { ShowPopoverOptions } from '../../popover/use-popover.tsx'

interface MenuHoverOptions {
  show: (options?: ShowPopoverOptions) => void
  hide: () => void
  isOpen: boolean
  isEnabled?: boolean
  /** Milliseconds that the pointer rests on the trigger before the menu opens, and is away before it closes. */
  showDelay?: number
  hideDelay?: number
  /** How long after it opened by itself a click still means "open it". */
  clickGuardMs?: number
  /** The entries of the menu that can take focus. */
  itemSelector: string
  /** Makes the trigger the browser's own invoker of the menu, whose press is then no press outside it. */
  popoverId?: string
  /** Whether the hook moves focus into the menu. */
  ownsFocus?: boolean
}

/** A menu that the pointer has just left closed does not open again under it. */
const REOPEN_PAUSE_MS = 250

/**
 * Opens a menu from its trigger: by click, by key, and by resting the pointer on it. A menu that came by hover
 * takes no focus until the author says so with a click.
 */
export function useMenuHover<Trigger extends HTMLElement = HTMLElement>({
  show,
  hide,
  isOpen,
  isEnabled = true,
  showDelay = 150,
  hideDelay = 200,
  clickGuardMs = 400,
  itemSelector,
  popoverId,
  ownsFocus = true,
}: MenuHoverOptions) {
  const { listRef: menuRef, handleKeyDown } = useListFocus<HTMLDivElement>({ itemSelector, wrap: true })
  const timers = useRef<{ show?: ReturnType<typeof setTimeout>; hide?: ReturnType<typeof setTimeout> }>({})
  const state = useRef({
    trigger: null as Trigger | null,
    isHovering: false,
    closedAt: -Infinity,
    hoverOpenedAt: -Infinity,
    wantsFocus: false,
  })
  const latest = useLatest({ show, hide, isOpen })

  const clearTimers = useCallback(() => {
    clearTimeout(timers.current.show)
    clearTimeout(timers.current.hide)
  }, [])
  useEffect(() => clearTimers, [clearTimers])

  const focusMenu = useCallback(() => menuRef.current?.focus(), [menuRef])
  const focusFirst = useCallback(() => {
    const first = menuRef.current?.querySelector<HTMLElement>(itemSelector)
    if (first) first.focus()
    else focusMenu()
  }, [menuRef, itemSelector, focusMenu])

  const resetHover = useCallback(() => {
    clearTimers()
    state.current.isHovering = false
    state.current.hoverOpenedAt = -Infinity
  }, [clearTimers])

  const close = useCallback(() => {
    clearTimers()
    const hadFocus = menuRef.current?.contains(document.activeElement) ?? false
    latest.current.hide()
    if (hadFocus) state.current.trigger?.focus()
  }, [clearTimers, menuRef, latest])

  const openWithFocus = useCallback(() => {
    resetHover()
    state.current.wantsFocus = ownsFocus
    latest.current.show(ownsFocus ? { skipAutoFocus: true } : undefined)
  }, [resetHover, ownsFocus, latest])

  /** The author has taken up a menu that hover opened: it now stays until it is closed. */
  const confirmHoverOpen = useCallback(() => {
    resetHover()
    if (ownsFocus) focusFirst()
  }, [resetHover, ownsFocus, focusFirst])

  const wasOpen = useRef(isOpen)
  useLayoutEffect(() => {
    const current = state.current
    if (wasOpen.current && !isOpen) {
      current.isHovering = false
      current.hoverOpenedAt = -Infinity
      current.closedAt = performance.now()
    }
    wasOpen.current = isOpen
    if (isOpen && current.wantsFocus) {
      current.wantsFocus = false
      focusFirst()
    }
  }, [isOpen, focusFirst])

  const leave = () => {
    if (!isEnabled) return
    state.current.closedAt = -Infinity
    if (!state.current.isHovering) return
    clearTimers()
    timers.current.hide = setTimeout(() => latest.current.hide(), hideDelay)
  }

  const triggerProps = {
    onClick: (event: MouseEvent) => {
      if (!isEnabled) return
      if (popoverId !== undefined) event.preventDefault()
      clearTimers()
      const isByKey = event.detail === 0
      const isConfirming = performance.now() - state.current.hoverOpenedAt < clickGuardMs
      if (!isOpen) openWithFocus()
      else if (isByKey || isConfirming) confirmHoverOpen()
      else close()
    },
    onPointerEnter: ({ pointerType }: PointerEvent) => {
      if (!isEnabled || pointerType === 'touch' || !canHover()) return
      if (performance.now() - state.current.closedAt < REOPEN_PAUSE_MS) return
      clearTimers()
      if (isOpen) return
      state.current.isHovering = true
      const open = () => {
        state.current.hoverOpenedAt = performance.now()
        latest.current.show({ skipAutoFocus: true })
      }
      if (showDelay === 0) open()
      else timers.current.show = setTimeout(open, showDelay)
    },
    onPointerLeave: leave,
    ...(popoverId !== undefined && { popoverTarget: popoverId }),
  }

  const menuProps = {
    onPointerEnter: () => {
      if (isEnabled) clearTimers()
    },
    onPointerLeave: leave,
    onKeyDown: (event: KeyboardEvent) => {
      if (!isEnabled || event.defaultPrevented) return
      if (event.key !== 'Escape') handleKeyDown(event)
      else if (!isImeKeyEvent(event)) {
        event.preventDefault()
        close()
      }
    },
  }

  const setTrigger = useCallback((trigger: Trigger | null) => {
    state.current.trigger = trigger
  }, [])

  return {
    triggerProps,
    menuProps,
    menuRef,
    setTrigger,
    focusFirst,
    focusMenu,
    confirmHoverOpen,
    open: openWithFocus,
    close,
  }
}

function canHover(): boolean {
  return window.matchMedia('(hover: hover)').matches
}
