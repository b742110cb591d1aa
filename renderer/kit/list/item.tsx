import * as stylex from '@stylexjs/stylex'
import {
  useRef,
  type ElementType,
  type FocusEvent,
  type HTMLAttributes,
  type MouseEvent,
  type ReactNode,
  type Ref,
  type RefObject,
} from 'react'
import { EnvironmentLink } from '../button/link.tsx'
import { overlayStyles } from '../button/overlay.ts'
import { isShown } from '../hooks/is-shown.ts'
import { mergeProps, type StyledProps } from '../hooks/merge-props.ts'
import { useMergedRefs } from '../hooks/merge-refs.ts'
import { bareControl } from '../input/bare-control.ts'
import { themeProps } from '../theme/theme-props.ts'
import { color, focus, font, radius, spacing, text } from '../tokens.stylex.ts'
import { useClickableContainer } from './clickable-container.ts'
import { ItemContent, ItemEnd, type ItemContentProps } from './item-content.tsx'
import { computeTargetAndRel } from './link-target.ts'

export type ItemDensity = 'compact' | 'balanced' | 'spacious'

export interface ItemProps
  extends StyledProps, ItemContentProps, Omit<HTMLAttributes<HTMLElement>, 'className' | 'style'> {
  /** Before everything else: a list's own mark. */
  marker?: ReactNode
  density?: ItemDensity
  /** Makes the row a link. */
  href?: string
  target?: string
  rel?: string
  /** The control inside the row that a click anywhere on the row goes to. */
  interactiveRef?: RefObject<HTMLElement | null>
  isSelected?: boolean
  as?: ElementType
  ref?: Ref<HTMLElement>
}

const inset = `calc(${focus.width} * -1)`

const styles = stylex.create({
  base: {
    display: 'flex',
    alignItems: 'center',
    gap: spacing[2],
    position: 'relative',
    boxSizing: 'border-box',
    minWidth: 0,
    paddingInline: spacing[2],
    borderRadius: radius.element,
    color: color.textPrimary,
    fontSize: text.bodySize,
    lineHeight: text.bodyLeading,
    listStyle: 'none',
    cursor: 'default',
  },
  compact: { paddingBlock: spacing[1] },
  balanced: { paddingBlock: spacing['1_5'] },
  spacious: { paddingBlock: spacing[3] },
  selected: { backgroundColor: color.accentMuted, fontWeight: font.weightMedium },
  // The row wears the ring of its own control, and of no other control inside it.
  ring: {
    outlineColor: { default: null, ':has([data-item-control]:focus-visible)': focus.color },
    outlineOffset: { default: null, ':has([data-item-control]:focus-visible)': inset },
    outlineStyle: { default: 'none', ':has([data-item-control]:focus-visible)': focus.style },
    outlineWidth: { default: null, ':has([data-item-control]:focus-visible)': focus.width },
  },
  control: {
    display: 'flex',
    alignItems: 'center',
    gap: spacing[2],
    flexGrow: 1,
    flexBasis: 0,
    textDecorationLine: 'none',
    cursor: 'default',
  },
  // However much it says, it leaves the label room for its words.
  end: { maxWidth: '60%' },
})

/** For rows that stand for nothing, or for themselves. */
const NO_CONTAINER: RefObject<HTMLElement | null> = { current: null }

/** These describe the control, and move to it from the row. */
const CONTROL_ATTRIBUTES = [
  'aria-current',
  'aria-expanded',
  'aria-haspopup',
  'aria-controls',
  'aria-pressed',
  'aria-label',
] as const

/**
 * One row. With a role of its own (an option, a menu item) the row is the control. Otherwise a clickable row
 * holds a real button or link around its content, which the keyboard reaches and assistive technology names,
 * and a click anywhere on the row goes to it. End content stays outside, so it may hold controls of its own.
 */
export function Item({
  marker,
  startContent,
  label,
  description,
  endContent,
  layout,
  density = 'balanced',
  onClick,
  onMouseUp,
  onFocus,
  href,
  target,
  rel,
  interactiveRef,
  isDisabled = false,
  isSelected = false,
  as: Element = 'div',
  role,
  ref,
  xstyle,
  className,
  style,
  ...attributes
}: ItemProps) {
  const containerRef = useRef<HTMLElement>(null)
  const controlRef = useRef<HTMLButtonElement>(null)
  const mergedRef = useMergedRefs(ref, containerRef)
  const isForwarding = useRef(false)

  const isControl = role !== undefined
  const hasControl = !isControl && !interactiveRef && (onClick !== undefined || href !== undefined)
  const isContainer = hasControl || interactiveRef !== undefined
  const isClickable = isContainer || (isControl && onClick !== undefined)

  const container = useClickableContainer({
    containerRef: isContainer ? containerRef : NO_CONTAINER,
    interactiveRef: interactiveRef ?? controlRef,
    onClick,
    href,
    target,
    disabled: isDisabled,
  })

  function handleRowClick(event: MouseEvent<HTMLElement>) {
    if (isControl) {
      if (!isDisabled) onClick?.(event)
      return
    }
    isForwarding.current = true
    try {
      container.onClick(event)
    } finally {
      isForwarding.current = false
    }
  }

  /** The row has called the owner already when it passes a click on to its link. */
  function handleControlClick(event: MouseEvent<HTMLElement>) {
    if (isDisabled) event.preventDefault()
    else if (!isForwarding.current) onClick?.(event)
  }

  /** A caller who holds the row may focus it; the focus belongs to the control inside. */
  function handleFocus(event: FocusEvent<HTMLElement>) {
    onFocus?.(event)
    if (hasControl && event.target === containerRef.current) controlRef.current?.focus()
  }

  const rowAttributes: HTMLAttributes<HTMLElement> = { ...attributes }
  const controlAttributes: HTMLAttributes<HTMLElement> = {}
  if (hasControl) {
    for (const name of CONTROL_ATTRIBUTES) {
      Object.assign(controlAttributes, { [name]: attributes[name] })
      delete rowAttributes[name]
    }
  }

  const content = (
    <ItemContent
      startContent={startContent}
      label={label}
      description={description}
      layout={layout}
      isDisabled={isDisabled}
    />
  )
  const controlProps = {
    ...controlAttributes,
    ...stylex.props(bareControl.base, styles.control),
    ref: controlRef,
    'data-item-control': '',
    onClick: handleControlClick,
  }
  const isLink = href !== undefined && !isDisabled
  // A disabled row with a description can be reached, so that the reason can be read.
  const hasReason = isDisabled && isShown(description)

  return (
    <Element
      ref={mergedRef}
      role={role}
      tabIndex={hasControl ? -1 : undefined}
      aria-selected={role === 'option' ? isSelected : undefined}
      aria-disabled={isDisabled && isControl ? true : undefined}
      {...rowAttributes}
      onClick={isClickable ? handleRowClick : undefined}
      onMouseUp={(event: MouseEvent<HTMLElement>) => {
        onMouseUp?.(event)
        container.onMouseUp(event)
      }}
      onFocus={handleFocus}
      {...mergeProps(
        themeProps('item', {
          density,
          selected: isSelected ? 'selected' : null,
          disabled: isDisabled ? 'disabled' : null,
        }),
        stylex.props(
          styles.base,
          styles[density],
          hasControl && styles.ring,
          isSelected && styles.selected,
          isClickable && !isDisabled && overlayStyles.onSurface,
          xstyle,
        ),
        className,
        style,
      )}
    >
      {marker}
      {!hasControl ? (
        content
      ) : isLink ? (
        <EnvironmentLink {...controlProps} href={href} {...computeTargetAndRel(target, rel)}>
          {content}
        </EnvironmentLink>
      ) : (
        <button
          {...controlProps}
          type="button"
          disabled={isDisabled && !hasReason}
          aria-disabled={hasReason || undefined}
        >
          {content}
        </button>
      )}
      <ItemEnd xstyle={styles.end}>{endContent}</ItemEnd>
    </Element>
  )
}
