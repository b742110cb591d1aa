import * as stylex from '@stylexjs/stylex'
import { useLayoutEffect, useRef, type ReactNode, type RefObject } from 'react'
import { focusOutlineProps } from '../focus/outline.ts'
import { isShown } from '../hooks/is-shown.ts'
import { boxlessWrapper, wrappedElement } from '../layers/wrapped-element.ts'
import { color, layout, spacing } from '../tokens.stylex.ts'
import { useTooltip, type TooltipOptions } from './use-tooltip.tsx'

export interface TooltipProps extends Omit<TooltipOptions, 'onShow' | 'onHide'> {
  /** The trigger: plain text, or one element. */
  children?: ReactNode
  /** An existing element to describe instead. */
  anchorRef?: RefObject<Element | null>
  content?: ReactNode
  onOpenChange?: (isOpen: boolean) => void
  /** Underlines a text trigger, unless false. */
  hasHoverIndication?: boolean | 'auto'
}

const styles = stylex.create({
  wrapper: { display: 'contents' },
  hint: {
    textDecorationColor: color.borderEmphasized,
    textDecorationLine: 'underline',
    textDecorationStyle: 'dashed',
    textDecorationThickness: layout.borderWidth,
    textUnderlineOffset: spacing['0_5'],
  },
})

/** Describes an element: one given by reference, a text, or the element it wraps. */
export function Tooltip({
  children,
  anchorRef,
  content,
  onOpenChange,
  hasHoverIndication = 'auto',
  ...options
}: TooltipProps) {
  const wrapperRef = useRef<HTMLSpanElement>(null)
  const { ref, describedBy, renderTooltip } = useTooltip({
    ...options,
    onShow: () => onOpenChange?.(true),
    onHide: () => onOpenChange?.(false),
  })
  const isText = typeof children === 'string' || typeof children === 'number'

  useLayoutEffect(() => {
    const trigger = anchorRef ? anchorRef.current : wrappedElement(wrapperRef.current)
    return trigger ? describe(trigger, ref, describedBy) : undefined
  }, [anchorRef, ref, describedBy])

  return (
    <>
      {isText && (
        <span
          ref={anchorRef ? undefined : ref}
          tabIndex={0}
          aria-describedby={describedBy}
          {...focusOutlineProps.focusVisible(hasHoverIndication !== false && styles.hint)}
        >
          {children}
        </span>
      )}
      {isShown(children) && !isText && (
        <span ref={wrapperRef} {...boxlessWrapper} {...stylex.props(styles.wrapper)}>
          {children}
        </span>
      )}
      {renderTooltip(content)}
    </>
  )
}

/** Binds the tooltip to an element that something else has rendered, and leaves it as it was. */
function describe(
  trigger: Element,
  bind: (trigger: Element | null) => void,
  describedBy: string | undefined,
): () => void {
  bind(trigger)
  const previous = trigger.getAttribute('aria-describedby')
  trigger.setAttribute('aria-describedby', [previous, describedBy].filter(Boolean).join(' '))
  return () => {
    bind(null)
    if (previous === null) trigger.removeAttribute('aria-describedby')
    else trigger.setAttribute('aria-describedby', previous)
  }
}
