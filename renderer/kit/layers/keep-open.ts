import { useMemo, type MouseEvent, type PointerEvent } from 'react'
import { useLatest } from '../hooks/latest.ts'

/**
 * For a control outside a light-dismissing layer whose press must not close it. During the press the control
 * passes as the layer's own invoker; the browser's toggle that would come with that is then prevented.
 */
export function useKeepLayerOpenProps(id: string, isOpen: boolean) {
  const latestIsOpen = useLatest(isOpen)
  return useMemo(
    () => ({
      onPointerDown(event: PointerEvent<HTMLElement>) {
        if (!latestIsOpen.current) return
        const control = event.currentTarget
        const page = control.ownerDocument
        control.setAttribute('popovertarget', id)
        const endPress = () => {
          page.removeEventListener('pointerup', endPress)
          page.removeEventListener('pointercancel', endPress)
          // The click follows the release and still has to find the attribute.
          setTimeout(() => control.removeAttribute('popovertarget'), 0)
        }
        page.addEventListener('pointerup', endPress)
        page.addEventListener('pointercancel', endPress)
      },
      onClickCapture(event: MouseEvent<HTMLElement>) {
        if (!event.currentTarget.hasAttribute('popovertarget')) return
        event.preventDefault()
        event.currentTarget.removeAttribute('popovertarget')
      },
    }),
    [id, latestIsOpen],
  )
}
