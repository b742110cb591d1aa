import type { ReactNode, Ref, RefObject } from 'react'
import type { StyledProps } from '../../hooks/merge-props.ts'
import type { SnapPoint } from './detents.ts'

export interface BottomSheetProps extends StyledProps {
  isOpen?: boolean
  onOpenChange?: (isOpen: boolean) => void
  /** The name by which a switcher shows the sheet; `isOpen` and `onOpenChange` then mean nothing. */
  sheetId?: string
  /** The accessible name. */
  label: string
  /** As high as the window allows, or as its content needs. */
  height?: 'capped' | 'hug'
  /** Heights at which the sheet also rests. */
  snapPoints?: readonly SnapPoint[]
  /** Told how much of the sheet can be seen, in CSS pixels, where a drag has left it. */
  onSnap?: (visibleHeight: number) => void
  /** Only a sheet for information can be swiped away. */
  purpose?: 'info' | 'form' | 'required'
  /** Gets focus after the sheet has closed. */
  finalFocusRef?: RefObject<HTMLElement | null>
  ref?: Ref<HTMLElement>
  children?: ReactNode
}
