/*
 * Draws a word in one of four shapes, chosen from `href`, `onClick` and `onRemove`: a plain span,
 * a span around a button, one whole link, or a span around a link. Token works out the shared root
 * props, the icon, the words and the end content once, then hands them to the shape. Where a
 * control stands inside the root, clicks on the rest of the token are handled by the root, which
 * must leave alone those that already belong to a control.
 */
import * as stylex from '@stylexjs/stylex'
import { useRef, type HTMLAttributes, type MouseEvent, type ReactNode, type Ref } from 'react'
import { useInteractiveRole } from '../../button/interactive-role.ts'
import { EnvironmentLink } from '../../button/link.tsx'
import { overlayStyles } from '../../button/overlay.ts'
import { focusOutlineProps } from '../../focus/outline.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { Icon, renderIconSlot, type IconSlot } from '../../icon/icon.tsx'
import { bareControl } from '../../input/bare-control.ts'
import { useClickableContainer } from '../../list/clickable-container.ts'
import { useTranslator } from '../../messages/provider.tsx'
import { showWholeWhenCutOff } from '../../text/cut-off.ts'
import { VisuallyHidden } from '../../text/visually-hidden.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { tokenColors, tokenSizes, tokenStyles as styles } from './token-styles.ts'

interface TokenProps extends StyledProps, Omit<HTMLAttributes<HTMLElement>, 'className' | 'style'> {
  label: string
  isLabelHidden?: boolean
  /** More about it, for assistive technology. */
  description?: string
  size?: keyof typeof tokenSizes
  color?: keyof typeof tokenColors
  icon?: IconSlot
  endContent?: ReactNode
  isDisabled?: boolean
  /** Gives the token a cross. Pressing that does not press the token. */
  onRemove?: (event: MouseEvent<HTMLButtonElement>) => void
  /** Makes the token a button. */
  onClick?: (event: MouseEvent<HTMLElement>) => void
  /** Makes it a link. */
  href?: string
  ref?: Ref<HTMLElement>
}

/** A word that stands for a thing: it may lead there, act, or be taken away. */
export function Token({
  label,
  isLabelHidden = false,
  description,
  size = 'md',
  color = 'default',
  icon,
  endContent,
  isDisabled = false,
  onRemove,
  onClick,
  href,
  xstyle,
  className,
  style,
  ref,
  ...attributes
}: TokenProps) {
  const role = useInteractiveRole({ href, onClick, isDisabled })
  // Only a link without a cross is itself the element that takes focus, so it draws the ring for
  // its own focus. In the other interactive shapes focus lands on something inside, and the root
  // has to watch for that.
  const isWhole = role !== undefined && href !== undefined && !onRemove
  const ring = isWhole ? focusOutlineProps.focusVisible : focusOutlineProps.focusWithin
  // The caller's attributes come first, so the label and styles set here win. A hidden label
  // becomes the `aria-label` in place of the caller's. `styles.disabled` follows the token's
  // colour because both set the text colour, and `xstyle` comes last to override either.
  const rootProps = {
    ...attributes,
    ref,
    'aria-label': isLabelHidden ? label : attributes['aria-label'],
    'aria-description': description,
    ...mergeProps(
      themeProps('token', { color, size }),
      (role === undefined ? stylex.props : ring)(
        styles.base,
        tokenSizes[size],
        tokenColors[color],
        role !== undefined && !isDisabled && overlayStyles.onSurface,
        isDisabled && styles.disabled,
        xstyle,
      ),
      className,
      style,
    ),
  }
  // An icon is toned down only on an enabled default token. On a hue or a disabled token it takes
  // the colour of the text.
  const start = renderIconSlot(icon, {
    size: 'xsm',
    color: color === 'default' && !isDisabled ? 'secondary' : 'inherit',
  })
  const words = isLabelHidden ? (
    <VisuallyHidden>{label}</VisuallyHidden>
  ) : (
    <span onPointerEnter={showWholeWhenCutOff} {...stylex.props(styles.label)}>
      {label}
    </span>
  )
  const end = (
    <>
      {endContent}
      {onRemove && <RemoveButton label={label} isDisabled={isDisabled} onRemove={onRemove} />}
    </>
  )

  // `href` is tested before `onClick`, so a token with both is a link that also gets the handler.
  if (href !== undefined) {
    const Shape = onRemove ? LinkWithRemove : LinkToken
    return (
      <Shape {...rootProps} href={href} isDisabled={isDisabled} onClick={onClick} start={start} end={end}>
        {words}
      </Shape>
    )
  }
  if (!onClick) {
    return (
      <span {...rootProps}>
        {start}
        {words}
        {end}
      </span>
    )
  }
  return (
    // The keyboard uses the button inside.
    <span
      {...rootProps}
      onClick={(event) => {
        // A press on the inner button calls `onClick` there and then bubbles up to this span;
        // without the check it would count twice. A press on the icon has no control around it and
        // is counted here once. A span knows no `disabled`, so that is tested too.
        if (!isDisabled && !isInsideControl(event.target)) onClick(event)
      }}
    >
      {start}
      <button
        type="button"
        disabled={isDisabled}
        onClick={onClick}
        {...stylex.props(bareControl.base, styles.control)}
      >
        {words}
      </button>
      {end}
    </span>
  )
}

/**
 * Both link shapes take the same props, which lets Token pick one and render it with a single
 * piece of JSX.
 */
interface LinkShapeProps extends Omit<HTMLAttributes<HTMLElement>, 'onClick'> {
  href: string
  isDisabled: boolean
  onClick?: (event: MouseEvent<HTMLElement>) => void
  start: ReactNode
  end: ReactNode
  ref?: Ref<HTMLElement>
}

/** Without an address there is nothing to follow, by any key or button of the mouse. */
const DISABLED_LINK = { role: 'link', 'aria-disabled': true } as const

function LinkToken({ href, isDisabled, start, end, children, ref, ...props }: LinkShapeProps) {
  const content = (
    <>
      {start}
      {children}
      {end}
    </>
  )
  return isDisabled ? (
    <a {...props} {...DISABLED_LINK} ref={ref as Ref<HTMLAnchorElement>}>
      {content}
    </a>
  ) : (
    <EnvironmentLink {...props} ref={ref} href={href}>
      {content}
    </EnvironmentLink>
  )
}

/** A button cannot stand in a link, so the link is the words alone and the token around it passes clicks on. */
function LinkWithRemove({
  href,
  isDisabled,
  onClick,
  onMouseUp,
  start,
  end,
  children,
  ref,
  ...props
}: LinkShapeProps) {
  // The span goes to the container hook and to the caller's `ref`. `linkRef` is filled only while
  // the link is enabled, as the disabled anchor is not given it.
  const containerRef = useRef<HTMLElement>(null)
  const linkRef = useRef<HTMLElement>(null)
  const mergedRef = useMergedRefs(ref, containerRef)
  const container = useClickableContainer({
    containerRef,
    interactiveRef: linkRef,
    onClick,
    href,
    disabled: isDisabled,
  })
  const handlers = isDisabled
    ? { onClick, onMouseUp }
    : {
        onClick: container.onClick,
        // An element has one `onMouseUp`, so the caller's handler is called from here, before the
        // container's, and neither displaces the other.
        onMouseUp: (event: MouseEvent<HTMLElement>) => {
          onMouseUp?.(event)
          container.onMouseUp(event)
        },
      }
  return (
    // The keyboard uses the link inside.
    <span {...props} {...handlers} ref={mergedRef}>
      {start}
      {isDisabled ? (
        <a {...DISABLED_LINK} {...stylex.props(bareControl.base, styles.control)}>
          {children}
        </a>
      ) : (
        <EnvironmentLink ref={linkRef} href={href} {...stylex.props(bareControl.base, styles.control)}>
          {children}
        </EnvironmentLink>
      )}
      {end}
    </span>
  )
}

/**
 * The label is part of the button's name, so several crosses on a page can be told apart: "Lin"
 * gives "Remove Lin" in the tests. The click is stopped before `onRemove` runs, so React handlers
 * further out do not take it for a press on what surrounds the cross.
 */
function RemoveButton({
  label,
  isDisabled,
  onRemove,
}: {
  label: string
  isDisabled: boolean
  onRemove: (event: MouseEvent<HTMLButtonElement>) => void
}) {
  const translate = useTranslator()
  return (
    <button
      type="button"
      aria-label={translate('@velmor.token.remove', { label })}
      disabled={isDisabled}
      onClick={(event) => {
        event.stopPropagation()
        onRemove(event)
      }}
      {...focusOutlineProps.focusVisible(styles.remove)}
    >
      <Icon icon="close" size="xsm" color="inherit" />
    </button>
  )
}

/**
 * `closest` begins with the target itself and climbs, so an icon within a button counts as that
 * button. This works because the clickable root is a span; were it a button, every click would
 * count as inside a control.
 */
function isInsideControl(target: EventTarget): boolean {
  return target instanceof Element && target.closest('button, a') !== null
}
