import { lazy, Suspense, useState } from 'react'
import type { BottomSheetProps } from './bottom-sheet-props.ts'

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
