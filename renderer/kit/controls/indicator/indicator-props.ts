import type { HTMLAttributes, ReactNode, Ref } from 'react'
import type { StyledProps } from '../../hooks/merge-props.ts'
import type { ControlSize } from '../../hooks/size.ts'

type IndicatorState = 'checked' | 'unchecked' | 'indeterminate'

export interface IndicatorProps
  extends StyledProps, Omit<HTMLAttributes<HTMLSpanElement>, 'className' | 'style' | 'color'> {
  state: IndicatorState
  size?: ControlSize
  isDisabled?: boolean
  /** Drawn in place of the built-in mark: a spinner, say. */
  children?: ReactNode
  ref?: Ref<HTMLSpanElement>
}
