import type { ReactNode, RefObject } from 'react'
import type { StyledProps } from '../../hooks/merge-props.ts'
import type { SnapPoint } from './detents.ts'

export interface BottomSheetProps extends StyledProps {
  isOpen: boolean
  onOpenChange?: (isOpen: boolean) => void
  /** The accessible name. */
  label: string
  /** As high as the window allows, or as its content needs. */
  height?: 'capped' | 'hug'
  /** Heights at which the sheet also rests. */
  snapPoints?: readonly SnapPoint[]
  /** Only a sheet for information can be swiped away. */
  purpose?: 'info' | 'form' | 'required'
  /** Gets focus after the sheet has closed. */
  finalFocusRef?: RefObject<HTMLElement | null>
  children?: ReactNode
}
