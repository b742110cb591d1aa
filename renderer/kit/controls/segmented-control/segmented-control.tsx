/*
 * Draws a radio group whose value the owner holds, and hands that value, the callback and the look
 * to the items through a context. A choice by key travels through focus: the list-focus hook moves
 * focus to another item, the focus event bubbles up to the group, and chooseFocused reads the
 * value off the item that received it. A press takes no part in that path.
 */
import * as stylex from '@stylexjs/stylex'
import { useMemo, type FocusEvent, type HTMLAttributes, type ReactNode, type Ref } from 'react'
import { useListFocus } from '../../focus/use-list-focus.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { useSize, type ControlSize } from '../../hooks/size.ts'
import { getInteractionModality, useInteractionModalityTracking } from '../../interaction/modality.ts'
import { useKeyboardHint } from '../../keyboard/use-keyboard-hint.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { color, layout as layoutTokens, radius, spacing } from '../../tokens.stylex.ts'
import { joinIds } from '../field/field-ids.ts'
import { useDisabledMessage } from '../field/use-disabled-message.tsx'
import { SegmentedControlContext, type SegmentedControlSettings } from './segmented-control-context.ts'

export interface SegmentedControlProps
  extends
    StyledProps,
    Partial<Pick<SegmentedControlSettings, 'layout' | 'variant'>>,
    Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style' | 'onChange'> {
  value: string
  onChange: (value: string) => void
  /** Names the group; it is not shown. */
  label: string
  size?: ControlSize
  isDisabled?: boolean
  disabledMessage?: ReactNode
  ref?: Ref<HTMLDivElement>
}

const styles = stylex.create({
  raised: {
    display: 'inline-flex',
    gap: spacing['0_5'],
    boxSizing: 'border-box',
    maxWidth: '100%',
    padding: spacing['0_5'],
    borderRadius: `calc(${radius.element} + ${spacing['0_5']})`,
    backgroundColor: color.neutral,
  },
  underline: {
    display: 'inline-flex',
    maxWidth: '100%',
    borderBlockEndWidth: layoutTokens.borderWidth,
    borderBlockEndStyle: 'solid',
    borderBlockEndColor: color.border,
  },
  fill: { display: 'flex', width: '100%' },
  // With a message the pointer still has to find it.
  disabled: { pointerEvents: 'none' },
})

/** One choice among a few, side by side. Arrow keys choose as they move. */
export function SegmentedControl({
  ref,
  value,
  onChange,
  label,
  size: ownSize,
  layout = 'hug',
  variant = 'raised',
  isDisabled = false,
  disabledMessage,
  onKeyDown,
  onFocus,
  onBlur,
  xstyle,
  className,
  style,
  children,
  'aria-describedby': describedBy,
  ...attributes
}: SegmentedControlProps) {
  useInteractionModalityTracking()
  const size = useSize(ownSize, 'md')
  const { hasMessage: hasDisabledMessage, ...reason } = useDisabledMessage({ isDisabled, disabledMessage })
  // Disabled items do not match the selector, so the arrow keys pass over them, and wrapping leads
  // from the last item back to the first.
  const { listRef, handleKeyDown, handleFocus } = useListFocus<HTMLDivElement>({
    itemSelector: '[role="radio"]:not([aria-disabled="true"])',
    hasRovingTabIndex: true,
    wrap: true,
    orientation: 'horizontal',
  })
  const mergedRef = useMergedRefs<HTMLDivElement>(ref, listRef, reason.ref)
  const hint = useKeyboardHint({ orientation: 'horizontal', isEnabled: !isDisabled })
  // Kept the same object until one of its parts changes, so that a render of the group alone does
  // not render each reader of the context. An owner that passes a new onChange each time gives
  // that up.
  const settings = useMemo(
    () => ({ value, onChange, size, layout, variant, isDisabled, hasDisabledMessage }),
    [value, onChange, size, layout, variant, isDisabled, hasDisabledMessage],
  )

  /** Moving inside the group by key chooses; entering it from outside must not, and a press will by itself. */
  function chooseFocused({ currentTarget, target, relatedTarget }: FocusEvent<HTMLElement>) {
    // A press moves focus before its click arrives. Choosing here as well would report the value
    // twice whenever the owner has not yet passed the new one back.
    if (isDisabled || getInteractionModality() === 'pointer') return
    // The related target is the element that focus left. It is null or lies outside the group when
    // focus comes in by Tab, and then the value must stay as it is.
    if (!(relatedTarget instanceof Node) || !currentTarget.contains(relatedTarget)) return
    // Focus may land on something within an item, so the search goes upwards to the radio that
    // carries the value.
    const item = target.closest<HTMLElement>('[role="radio"][data-value]')
    const next = item?.dataset.value
    // While the value is "light", focus going from Light to Dark gives "dark" and one call; focus
    // coming to Light gives "light" and none. Without an item around the target, next is undefined
    // and nothing is reported.
    if (item?.ariaDisabled !== 'true' && next !== undefined && next !== value) onChange(next)
  }

  // The owner's attributes are spread first, so they cannot replace the role, the name or the
  // handlers set after them.
  return (
    <>
      <div
        {...attributes}
        ref={mergedRef}
        role="radiogroup"
        aria-label={label}
        aria-disabled={isDisabled || undefined}
        aria-describedby={joinIds(describedBy, reason.describedBy)}
        onKeyDown={(event) => {
          onKeyDown?.(event)
          // The owner's handler has run by now, and by preventing the event it keeps the key from
          // both the hint and the move of focus.
          if (event.defaultPrevented) return
          hint.onKeyDown(event)
          handleKeyDown(event)
        }}
        onFocus={(event) => {
          onFocus?.(event)
          // Preventing the focus event also skips chooseFocused, so a move by key then leaves the
          // value unchanged.
          if (event.defaultPrevented) return
          hint.onFocus(event)
          handleFocus(event)
          chooseFocused(event)
        }}
        onBlur={(event) => {
          onBlur?.(event)
          hint.onBlur(event)
        }}
        {...mergeProps(
          themeProps('segmented-control', { size, variant: variant === 'raised' ? null : variant }),
          stylex.props(
            styles[variant],
            layout === 'fill' && styles.fill,
            isDisabled && !hasDisabledMessage && styles.disabled,
            xstyle,
          ),
          className,
          style,
        )}
      >
        <SegmentedControlContext value={settings}>{children}</SegmentedControlContext>
        {hint.hintElement}
      </div>
      {reason.messageElement}
    </>
  )
}
