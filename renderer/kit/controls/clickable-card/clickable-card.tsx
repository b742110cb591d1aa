/*
 * Makes a whole card clickable while keeping a real button or link inside it, clipped out of
 * sight, for focus and assistive technology. Clicks on the surface go to useClickableContainer,
 * which knows both the card and the hidden control and may pass a click on to the latter. A flag
 * shared by the card's handler and the link's tells such a passed-on click from a direct one, so
 * that the owner hears of it once.
 */
import * as stylex from '@stylexjs/stylex'
import { useRef, type HTMLAttributeAnchorTarget, type MouseEvent, type Ref } from 'react'
import { EnvironmentLink } from '../../button/link.tsx'
import { overlayStyles } from '../../button/overlay.ts'
import { focusOutlineProps } from '../../focus/outline.ts'
import { mergeProps } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { Card, type CardProps } from '../../layout/card.tsx'
import { useClickableContainer } from '../../list/clickable-container.ts'
import { computeTargetAndRel } from '../../list/link-target.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { color, spacing } from '../../tokens.stylex.ts'

interface ClickableCardProps extends CardProps {
  /** The accessible name of what a click does. */
  label: string
  onClick?: (event: MouseEvent<HTMLElement>) => void
  /**
   * Its presence decides the control: a link with it, a button without it.
   */
  href?: string
  target?: HTMLAttributeAnchorTarget
  isDisabled?: boolean
  ref?: Ref<HTMLDivElement>
}

const styles = stylex.create({
  surface: { position: 'relative', cursor: 'default', textAlign: 'start' },
  bordered: { borderColor: { default: color.border, ':hover': color.borderEmphasized } },
  // Its words may say why, so they stay readable.
  disabled: { backgroundColor: color.backgroundMuted, color: color.textSecondary },
  // Seen by nobody, and still there for the keyboard and for assistive technology.
  control: {
    position: 'absolute',
    top: spacing[0],
    insetInlineStart: spacing[0],
    width: 1,
    height: 1,
    padding: spacing[0],
    overflow: 'hidden',
    clipPath: 'inset(50%)',
    borderStyle: 'none',
  },
})

/** A card that is one button, or one link, and may hold other controls. */
export function ClickableCard({
  label,
  onClick,
  onMouseUp,
  href,
  target,
  isDisabled = false,
  variant = 'default',
  children,
  xstyle,
  className,
  style,
  ref,
  ...card
}: ClickableCardProps) {
  const containerRef = useRef<HTMLDivElement>(null)
  const controlRef = useRef<HTMLElement>(null)
  // The card's element is needed here as well as by the owner, so one ref has to serve both.
  const mergedRef = useMergedRefs(ref, containerRef)
  const container = useClickableContainer({
    containerRef,
    interactiveRef: controlRef,
    onClick,
    href,
    target,
    disabled: isDisabled,
  })
  const isBordered = variant === 'default'
  // The theme's class is taken apart from its other props because mergeProps sets the className
  // further down; it has to be merged there, or one would overwrite the other.
  const { className: themeClass, ...themed } = themeProps('clickable-card', { variant })
  // A ref and not state: the link's handler reads it during the same click, before any render
  // could happen.
  const isForwarding = useRef(false)

  function handleCardClick(event: MouseEvent<HTMLElement>) {
    isForwarding.current = true
    // A click passed on from here runs the link's handler before container.onClick returns, so the
    // flag is still up at that moment. The finally lowers it even if a handler throws; a flag left
    // up would silence later direct clicks on the link.
    try {
      container.onClick(event)
    } finally {
      isForwarding.current = false
    }
  }
  // When disabled, the card gets no mouse handlers at all, so the owner's onMouseUp is held back
  // too. The outline follows focus within the card, since the focused control itself cannot be
  // seen.
  return (
    <Card
      {...card}
      {...themed}
      ref={mergedRef}
      variant={variant}
      onClick={isDisabled ? undefined : handleCardClick}
      onMouseUp={
        isDisabled
          ? undefined
          : (event) => {
              container.onMouseUp(event)
              onMouseUp?.(event)
            }
      }
      xstyle={[
        styles.surface,
        !isDisabled && overlayStyles.onSurface,
        !isDisabled && isBordered && styles.bordered,
        isDisabled && styles.disabled,
        xstyle,
      ]}
      {...mergeProps(themeClass, focusOutlineProps.focusWithin(), className, style)}
    >
      {href === undefined ? (
        <button
          ref={controlRef as Ref<HTMLButtonElement>}
          type="button"
          aria-label={label}
          disabled={isDisabled}
          onClick={onClick}
          {...stylex.props(styles.control)}
        />
      ) : (
        <EnvironmentLink
          ref={controlRef}
          href={href}
          {...computeTargetAndRel(target)}
          aria-label={label}
          aria-disabled={isDisabled || undefined}
          tabIndex={isDisabled ? -1 : 0}
          onClick={(event: MouseEvent<HTMLElement>) => {
            // An anchor has no native disabled state. aria-disabled and a tabIndex of -1 announce
            // it and take it out of the Tab order, but a click would still follow the link if it
            // were not cancelled here.
            if (isDisabled) event.preventDefault()
            // The card has told the owner already when it passes a click on.
            else if (!isForwarding.current) onClick?.(event)
          }}
          {...stylex.props(styles.control)}
        />
      )}
      {children}
    </Card>
  )
}
