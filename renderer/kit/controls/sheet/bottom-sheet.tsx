import { lazy, Suspense, useState, type ReactNode, type RefObject } from 'react'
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

// No window of the application is small enough for it, so nobody loads it in vain.
const PresentedSheet = lazy(() => import('./presented-sheet.tsx'))

/** A panel from the lower edge of the window, for places where nothing has room beside anything. */
export function BottomSheet({ isOpen, finalFocusRef, ...props }: BottomSheetProps) {
  // It is drawn until it has left the window.
  const [isPresented, setIsPresented] = useState(isOpen)
  if (isOpen && !isPresented) setIsPresented(true)
  return (
    isPresented && (
      <Suspense fallback={null}>
        <PresentedSheet
          {...props}
          isOpen={isOpen}
          onGone={() => {
            setIsPresented(false)
            requestAnimationFrame(() => finalFocusRef?.current?.focus())
          }}
        />
      </Suspense>
    )
  )
}
