import { lazy, Suspense, useState } from 'react'
import { useSheetSwitcher } from '../sheet-switcher/switcher-context.ts'
import type { BottomSheetProps } from './bottom-sheet-props.ts'

// No window of the application is small enough for it, so nobody loads it in vain.
const PresentedSheet = lazy(() => import('./presented-sheet.tsx'))

/** A panel from the lower edge of the window, for places where nothing has room beside anything. In a switcher
 * it is one of several that lie on each other. */
export function BottomSheet(props: BottomSheetProps) {
  const switcher = useSheetSwitcher()
  return switcher ? <switcher.Item {...props} switcher={switcher} /> : <StandaloneSheet {...props} />
}

function StandaloneSheet({ isOpen = false, ...props }: BottomSheetProps) {
  // It is drawn until it has left the window.
  const [isPresented, setIsPresented] = useState(isOpen)
  if (isOpen && !isPresented) setIsPresented(true)
  return (
    isPresented && (
      <Suspense fallback={null}>
        <PresentedSheet {...props} isOpen={isOpen} onGone={() => setIsPresented(false)} />
      </Suspense>
    )
  )
}
