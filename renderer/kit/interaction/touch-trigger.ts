import { useEffect, useLayoutEffect, useMemo, useRef, type RefObject } from 'react'
import { isEditable } from '../focus/focusable.ts'
import { useLatest } from '../hooks/latest.ts'
import { getInteractionModality } from './modality.ts'

/** What a tap on a trigger does to its hover layer. "auto" is "none" for a trigger that acts itself. */
export type TouchTriggerMode = 'auto' | 'tap' | 'none'

const TOUCH_POINTER_TYPES = new Set(['touch', 'pen'])

const ACTION_ROLES = new Set(
  (
    'button checkbox combobox link menuitem menuitemcheckbox menuitemradio option radio searchbox slider ' +
    'spinbutton switch tab textbox treeitem'
  ).split(' '),
)

const ACTION_TAGS = new Set(['BUTTON', 'INPUT', 'LABEL', 'SELECT', 'SUMMARY', 'TEXTAREA'])

/** Whether pressing the element does something of its own. */
export function isActionTrigger(element: Element): boolean {
  const role = element.getAttribute('role')
  if (role) return ACTION_ROLES.has(role)
  if (element.tagName === 'A' || element.tagName === 'AREA') return element.hasAttribute('href')
  return ACTION_TAGS.has(element.tagName) || isEditable(element)
}

interface TouchTriggerOptions {
  touchTrigger: TouchTriggerMode
  isEnabled: boolean
  /** The owner decides alone whether the layer is open. */
  isControlled: boolean
  isOpen: boolean
  layerId: string
  triggerRef: RefObject<Element | null>
  show: () => void
  hide: () => void
}

/**
 * Gives a hover layer to fingers: a tap opens it, a second tap or a press anywhere else closes it. A tap on
 * a button performs the button's action and never shows its hint.
 */
export function useTouchTrigger(options: TouchTriggerOptions) {
  const latest = useLatest(options)
  const isTouchPointerRef = useRef(false)

  const trigger = useMemo(() => {
    let stopListening: (() => void) | undefined

    const clearTapOpen = () => {
      stopListening?.()
      stopListening = undefined
    }
    const close = () => {
      clearTapOpen()
      latest.current.hide()
    }
    const closeOnOutsidePress = ({ target }: PointerEvent) => {
      const { triggerRef, layerId } = latest.current
      const isInside =
        target instanceof Node &&
        (triggerRef.current?.contains(target) || document.getElementById(layerId)?.contains(target))
      if (!isInside) close()
    }
    const startTapOpen = () => {
      if (stopListening) return
      document.addEventListener('pointerdown', closeOnOutsidePress, true)
      stopListening = () => document.removeEventListener('pointerdown', closeOnOutsidePress, true)
    }
    return {
      clearTapOpen,
      isTouchInteraction: () => isTouchPointerRef.current && getInteractionModality() === 'pointer',
      handlePointerEnter(event: Pick<PointerEvent, 'pointerType'>) {
        isTouchPointerRef.current = event.pointerType === 'touch'
      },
      /** Answers true when the press was a tap and is dealt with. */
      handlePointerDown(event: Pick<PointerEvent, 'pointerType'>): boolean {
        isTouchPointerRef.current = TOUCH_POINTER_TYPES.has(event.pointerType)
        const { touchTrigger, isEnabled, isControlled, isOpen, triggerRef, show } = latest.current
        if (!isTouchPointerRef.current || isControlled) return false
        const element = triggerRef.current
        const opensByTap =
          touchTrigger === 'tap' || (touchTrigger === 'auto' && !(element && isActionTrigger(element)))
        if (!opensByTap || !isEnabled || isOpen || stopListening) {
          close()
        } else {
          startTapOpen()
          show()
        }
        return true
      },
    }
  }, [latest])

  const { isOpen } = options
  useLayoutEffect(() => (isOpen ? trigger.clearTapOpen : undefined), [isOpen, trigger])
  useEffect(() => trigger.clearTapOpen, [trigger])

  return { isTouchPointerRef, ...trigger }
}
