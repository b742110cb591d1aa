import * as stylex from '@stylexjs/stylex'
import { useLayoutEffect, useRef, type ReactNode, type RefObject } from 'react'
import { focusOutlineProps } from '../focus/outline.ts'
import { isShown } from '../hooks/is-shown.ts'
import { boxlessWrapper, wrappedElement } from '../layers/wrapped-element.ts'
import { color, layout, spacing } from '../tokens.stylex.ts'
import { useBoundTrigger } from './use-bound-trigger.ts'
import { useTooltip, type TooltipOptions } from './use-tooltip.tsx'

export interface TooltipProps extends Omit<TooltipOptions, 'onShow' | 'onHide'> {
  /** The trigger: plain text, or one element. */
  children?: ReactNode
  /** An existing element to describe instead. */
  anchorRef?: RefObject<Element | null>
  /** Without it there is nothing to show, and no tooltip. */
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
  isEnabled = true,
  ...options
}: TooltipProps) {
  const wrapperRef = useRef<HTMLSpanElement>(null)
  const { ref, describedBy, renderTooltip } = useTooltip({
    ...options,
    isEnabled: isEnabled && isShown(content),
    onShow: () => onOpenChange?.(true),
    onHide: () => onOpenChange?.(false),
  })
  const isText = typeof children === 'string' || typeof children === 'number'

  const findTrigger = () => (anchorRef ? anchorRef.current : wrappedElement(wrapperRef.current))
  // A text is the tooltip's own, and binds itself.
  useBoundTrigger(isText && !anchorRef ? ignore : ref, findTrigger)
  useLayoutEffect(() => {
    const trigger = findTrigger()
    return trigger && describedBy ? describe(trigger, describedBy) : undefined
  })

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

const ignore = () => undefined

/** Adds the tooltip to what describes the element already, and answers the function that takes it away. */
function describe(trigger: Element, id: string): () => void {
  const others = () => {
    const ids = trigger.getAttribute('aria-describedby')?.split(' ') ?? []
    return ids.filter((other) => other !== '' && other !== id)
  }
  trigger.setAttribute('aria-describedby', [...others(), id].join(' '))
  return () => {
    const own = others().join(' ')
    if (own) trigger.setAttribute('aria-describedby', own)
    else trigger.removeAttribute('aria-describedby')
  }
}
