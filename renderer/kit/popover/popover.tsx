import * as stylex from '@stylexjs/stylex'
import { useLayoutEffect, useRef, type MouseEvent, type ReactNode } from 'react'
import type { StyledProps } from '../hooks/merge-props.ts'
import type { LayerAlignment, LayerPlacement } from '../layers/position.ts'
import { boxlessWrapper, wrappedElement } from '../layers/wrapped-element.ts'
import { spacing } from '../tokens.stylex.ts'
import { useOverflowMark } from './use-overflow.ts'
import { usePopover } from './use-popover.tsx'
import { useWantedState } from './use-wanted-state.ts'

interface PopoverProps extends StyledProps {
  /** The trigger. */
  children: ReactNode
  /** Drawn only while the popover is open. */
  content: ReactNode
  /** The popover's accessible name. */
  label: string
  /** Given, the page decides; without it the popover keeps its own state. */
  isOpen?: boolean
  onOpenChange?: (isOpen: boolean) => void
  isModal?: boolean
  placement?: LayerPlacement
  alignment?: LayerAlignment
  /** In CSS pixels. */
  width?: number
}

const OVERFLOWING = ':has(> [data-overflowing])'

const styles = stylex.create({
  trigger: { display: 'contents' },
  // What fits nowhere takes the roomiest side, and no more than is there.
  layer: {
    display: { default: null, ':popover-open:has(> [data-overflowing])': 'flex' },
    maxHeight: { default: null, [OVERFLOWING]: `calc(100% - ${spacing[2]})` },
    positionTryOrder: { default: null, [OVERFLOWING]: 'most-block-size' },
  },
  // Where the middle of the trigger is near the edge of the window, the popover moves along, but not up to it.
  beside: { marginInline: spacing[2] },
  surface: {
    maxHeight: `calc(100dvh - ${spacing[4]})`,
    // Only when it must: a scrolling box cuts off the focus rings at its edge.
    overflow: { default: 'visible', ':is([data-overflowing])': 'auto' },
    overscrollBehavior: 'contain',
  },
})

export function Popover({
  children,
  content,
  label,
  isOpen: controlledIsOpen,
  onOpenChange,
  isModal = false,
  placement = 'above',
  alignment = 'center',
  width,
  xstyle,
  className,
  style,
}: PopoverProps) {
  const isCentred = alignment === 'center' && (placement === 'above' || placement === 'below')
  const wrapperRef = useRef<HTMLSpanElement>(null)
  const report = (isNowOpen: boolean) => {
    if (isNowOpen !== controlledIsOpen) onOpenChange?.(isNowOpen)
  }
  const popover = usePopover({
    onShow: () => report(true),
    onHide: () => report(false),
    dialogLabel: label,
    isModal,
    xstyle: [styles.surface, xstyle],
    className,
    style: width === undefined ? style : { width, ...style },
  })
  const { isOpen, id, triggerRef, contentRef } = popover
  useOverflowMark(contentRef, isOpen)

  // After every render: another element may have taken the place of the trigger.
  useLayoutEffect(() => {
    const trigger = wrappedElement(wrapperRef.current)
    triggerRef(trigger)
    trigger?.setAttribute('aria-haspopup', 'dialog')
    trigger?.setAttribute('aria-controls', id)
    trigger?.setAttribute('aria-expanded', String(isOpen))
  })
  useLayoutEffect(() => () => triggerRef(null), [triggerRef])

  useWantedState(controlledIsOpen, popover)

  // Tooltips and dialogs of the trigger stand beside it, and their clicks come by here as well.
  const activate = ({ target, defaultPrevented }: MouseEvent) => {
    const isOnTrigger = target instanceof Node && wrappedElement(wrapperRef.current)?.contains(target)
    if (isOnTrigger && !defaultPrevented) popover.toggle()
  }

  return (
    <>
      <span ref={wrapperRef} onClick={activate} {...boxlessWrapper} {...stylex.props(styles.trigger)}>
        {children}
      </span>
      {popover.render(isOpen ? content : null, {
        placement,
        alignment,
        offset: spacing[1],
        xstyle: [styles.layer, isCentred && styles.beside],
      })}
    </>
  )
}
