/*
 * Draws a small ghost button with a close icon and keeps a press on it from taking the focus. The
 * handlers come from the caller, who also does the clearing; the label serves as the tooltip as
 * well.
 */
import * as stylex from '@stylexjs/stylex'
import type { MouseEvent, PointerEvent, SyntheticEvent } from 'react'
import { Button } from '../../button/button.tsx'
import type { KitStyles } from '../../hooks/merge-props.ts'
import { Icon } from '../../icon/icon.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { radius, spacing } from '../../tokens.stylex.ts'

interface InputClearButtonProps {
  label: string
  onClick?: (event: MouseEvent<HTMLElement>) => void
  onPointerDown?: (event: PointerEvent<HTMLElement>) => void
  onClickCapture?: (event: MouseEvent<HTMLElement>) => void
  /**
   * Listed after the button's own styles, so the caller's value wins where both set a property.
   */
  xstyle?: KitStyles
  iconClassName?: string
}

const styles = stylex.create({
  // Fits inside the smallest input, and its cross lines up with the text of the widest.
  button: {
    width: spacing[5],
    height: spacing[5],
    marginInlineEnd: `calc(${spacing['0_5']} * -1)`,
    borderRadius: radius.inner,
  },
})

/**
 * Browsers move the focus as the default action of a mouse press. Preventing that does not hold
 * back the click, so `onClick` still runs.
 */
const keepFocus = (event: SyntheticEvent) => event.preventDefault()

/** The cross at the end of an input. Pressing it leaves the caret where it is. */
export function InputClearButton({
  label,
  onClick,
  onPointerDown,
  onClickCapture,
  xstyle,
  iconClassName,
}: InputClearButtonProps) {
  const icon = themeProps('input-clear-icon').className
  return (
    <Button
      variant="ghost"
      size="sm"
      isIconOnly
      label={label}
      tooltip={label}
      icon={
        <Icon
          icon="close"
          size="sm"
          color="secondary"
          className={iconClassName ? `${icon} ${iconClassName}` : icon}
        />
      }
      className={themeProps('input-clear-button').className}
      xstyle={[styles.button, xstyle]}
      onPointerDown={(event) => {
        // Runs before the caller's handler, which therefore finds the event already
        // default-prevented.
        keepFocus(event)
        onPointerDown?.(event)
      }}
      onMouseDown={keepFocus}
      onClick={onClick}
      onClickCapture={onClickCapture}
    />
  )
}
