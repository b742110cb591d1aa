import { cloneElement, isValidElement, type ReactElement, type ReactNode, type Ref } from 'react'
import { type TooltipOptions, useMergedRefs, useTooltip } from '../../../kit/index.ts'

export interface TooltipProps extends Omit<TooltipOptions, 'onShow' | 'onHide'> {
  /** The trigger: one element, which must take a ref, or anything else, which then becomes focusable. */
  children: ReactNode
  /** Absent, empty or false means that there is nothing to say now. */
  content: ReactNode
  onOpenChange?: (isOpen: boolean) => void
}

type TriggerProps = { ref?: Ref<Element>; 'aria-describedby'?: string }

/** Says something short about its child on hover and keyboard focus. */
export function Tooltip({ children, content, onOpenChange, isEnabled = true, ...options }: TooltipProps) {
  const hasContent = content !== undefined && content !== null && content !== '' && content !== false
  const { ref, describedBy, renderTooltip } = useTooltip({
    ...options,
    isEnabled: isEnabled && hasContent,
    onShow: () => onOpenChange?.(true),
    onHide: () => onOpenChange?.(false),
  })
  const trigger: ReactElement<TriggerProps> = isValidElement<TriggerProps>(children) ? (
    children
  ) : (
    // Or the keyboard could not reach it.
    <span tabIndex={0}>{children}</span>
  )
  const mergedRef = useMergedRefs<Element>(trigger.props.ref, ref)
  const description = [trigger.props['aria-describedby'], describedBy].filter(Boolean).join(' ')
  return (
    <>
      {cloneElement(trigger, { ref: mergedRef, 'aria-describedby': description || undefined })}
      {describedBy !== undefined && renderTooltip(content)}
    </>
  )
}
