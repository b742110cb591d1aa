import type { ReactNode } from 'react'
import { isShown } from '../../hooks/is-shown.ts'
import { useTooltip } from '../../tooltip/use-tooltip.tsx'

interface DisabledMessageOptions {
  isDisabled: boolean
  /** Why the control cannot be used, and what would change that. */
  disabledMessage?: ReactNode
}

/**
 * Lets a disabled control explain itself. The browser hides a disabled control from the keyboard and with it
 * the reason, so a control with a reason only calls itself disabled, keeps its place in the Tab order and
 * leaves its form, which would submit it otherwise.
 */
export function useDisabledMessage({ isDisabled, disabledMessage }: DisabledMessageOptions) {
  const hasMessage = isDisabled && isShown(disabledMessage)
  const tooltip = useTooltip({ placement: 'above', focusTrigger: 'always', isEnabled: hasMessage })
  return {
    hasMessage,
    describedBy: tooltip.describedBy,
    /** The element whose hover, and the focus inside it, shows the message; and, where it is another one, the
     * element beside which the message stands. `ref` is for one that is both. */
    ref: tooltip.ref,
    interactionRef: tooltip.interactionRef,
    positionRef: tooltip.positionRef,
    /** For the native control. It must ignore changes on its own account while it is disabled. */
    disabledProps: disabledControlProps(isDisabled, hasMessage),
    messageElement: hasMessage && tooltip.renderTooltip(disabledMessage),
  }
}

export function disabledControlProps(isDisabled: boolean, isReachable: boolean) {
  if (!isDisabled) return {}
  return isReachable ? { 'aria-disabled': true, form: '' } : { disabled: true }
}
