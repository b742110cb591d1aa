import {
  useEffect,
  useLayoutEffect,
  useRef,
  type HTMLAttributes,
  type MouseEvent,
  type PointerEvent,
  type Ref,
} from 'react'
import { keepCaret } from '../focus/caret.ts'
import { attemptFocus } from '../focus/focusable.ts'
import { useFocusTrap } from '../focus/use-focus-trap.ts'
import { useLatest } from '../hooks/latest.ts'
import { useMergedRefs } from '../hooks/merge-refs.ts'
import { LayerDepthProvider, useLayerDismissal } from '../layers/dismissal.ts'
import { getDialogDirection } from '../layers/position.ts'
import { useScrollLock } from '../layers/scroll-lock.ts'
import { addDialogRegions } from '../tooltip/live-regions.ts'

interface ModalDialogProps extends HTMLAttributes<HTMLElement> {
  purpose: 'info' | 'form' | 'required'
  onCloseRequest: () => void
  ref?: Ref<HTMLElement>
}

/** The browser makes everything else inert and keeps the dialog on top; who may close it is decided here. */
export function ModalDialog({
  purpose,
  onCloseRequest,
  ref,
  children,
  onPointerDown,
  onClick,
  ...attributes
}: ModalDialogProps) {
  const dialogRef = useRef<HTMLElement>(null)
  const { containerRef } = useFocusTrap({ isActive: true })
  const mergedRef = useMergedRefs<HTMLElement>(dialogRef, containerRef, ref)

  const isTopmost = useLayerDismissal({
    isActive: true,
    onDismiss: onCloseRequest,
    escapeBehavior: purpose === 'required' ? 'block' : 'close',
    getContainer: () => dialogRef.current,
  })
  const requestClose = useLatest(() => {
    if (purpose !== 'required' && isTopmost()) onCloseRequest()
  })

  useLayoutEffect(() => {
    const dialog = dialogRef.current
    if (!(dialog instanceof HTMLDialogElement)) return undefined
    const opener = document.activeElement
    const menuId = opener?.closest('[popover]')?.id
    const withCaret = keepCaret()
    enterFrom(dialog, opener)
    dialog.showModal()
    const removeRegions = addDialogRegions(dialog)

    const stop = new AbortController()
    const { signal } = stop
    // Ways to leave that are not the Escape key: a system gesture, or a form that closes its dialog. File
    // fields inside send a "cancel" of their own.
    const ask = (event: Event) => {
      if (event.target !== dialog) return
      // Word of a closing comes late. Development mounts twice, so the dialog may long be shown again.
      if (event.type === 'close' && dialog.open) return
      event.preventDefault()
      if (!dialog.open) dialog.showModal()
      requestClose.current()
    }
    dialog.addEventListener('cancel', ask, { signal })
    dialog.addEventListener('close', ask, { signal })
    return () => {
      stop.abort()
      removeRegions()
      withCaret(() => dialog.close())
      // The browser closed the popover that the opener stands in. The way back then ends at its trigger.
      const active = document.activeElement
      if (menuId && (active === document.body || dialog.contains(active))) {
        const trigger = `[aria-controls="${menuId}"], [popovertarget="${menuId}"]`
        attemptFocus(document.querySelector(trigger))
      }
    }
  }, [requestClose])

  // Only now: until it is shown, the dialog lies in the page and may give it a scrollbar that it does not have.
  useScrollLock(true)

  // After the title has taken focus on its own account.
  useEffect(() => {
    attemptFocus(dialogRef.current?.querySelector('[data-autofocus]'))
  }, [])

  // A press counts as outside only if it begins and ends there, with nothing else open above the dialog.
  const beganOutside = useRef(false)
  const notePress = (event: PointerEvent<HTMLElement>) => {
    onPointerDown?.(event)
    beganOutside.current = isOutside(event) && isTopmost()
  }

  return (
    <dialog
      {...attributes}
      ref={mergedRef}
      onPointerDown={notePress}
      onClick={(event) => {
        onClick?.(event)
        if (purpose === 'info' && beganOutside.current && isOutside(event)) onCloseRequest()
      }}
    >
      <LayerDepthProvider>{children}</LayerDepthProvider>
    </dialog>
  )
}

/** The scrim belongs to the dialog element, so only the place of the press tells them apart. */
function isOutside({ target, currentTarget, clientX, clientY }: MouseEvent<HTMLElement>): boolean {
  if (target !== currentTarget) return false
  const box = currentTarget.getBoundingClientRect()
  return clientX < box.left || clientX > box.right || clientY < box.top || clientY > box.bottom
}

/** The dialog comes in from the side of the control that opened it. */
function enterFrom(dialog: HTMLElement, trigger: Element | null): void {
  if (!trigger || trigger === document.body) return
  const { x, y } = getDialogDirection(trigger)
  dialog.style.setProperty('--_dialog-from-x', `${x}px`)
  dialog.style.setProperty('--_dialog-from-y', `${y}px`)
}
