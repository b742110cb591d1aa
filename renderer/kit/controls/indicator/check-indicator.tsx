/*
 * Shows a check icon, or the given children in its place, for the state 'checked' and nothing for
 * any other.
 */
import type { ControlSize } from '../../hooks/size.ts'
import { Icon, type IconSize } from '../../icon/icon.tsx'
import type { IndicatorProps } from './indicator-props.ts'

const ICON_SIZES: Record<ControlSize, IconSize> = { sm: 'md', md: 'md', lg: 'lg' }

/** The check mark of a chosen row. Other rows show nothing. */
export function CheckIndicator({
  state,
  size = 'md',
  isDisabled = false,
  children,
  ref: _ref,
  ...attributes
}: IndicatorProps) {
  // 'indeterminate' ends here too, unlike in the drawn checkbox, which has a dash for it.
  if (state !== 'checked') return null
  return (
    children ?? (
      <Icon icon="check" size={ICON_SIZES[size]} color={isDisabled ? 'disabled' : 'accent'} {...attributes} />
    )
  )
}
