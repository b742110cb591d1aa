import { lazy, Suspense, useState, type ReactNode } from 'react'

// Loaded with the first sheet that is shown.
const SheetSwitcher = lazy(() => import('./sheet-switcher.tsx'))

export interface BottomSheetSwitcherProps {
  /** The `sheetId` of the sheet in front, or null for none. Those that were in front before stay beneath it
   * until one of them is again, or all are closed. */
  activeSheet: string | null
  onActiveSheetChange: (sheetId: string | null) => void
  /** Without a scrim the page behind the sheets stays in use. */
  hasScrim?: boolean
  /** The sheets. They are drawn while one of them can be seen. */
  children: ReactNode
}

/** Shows one of several bottom sheets, and moves from one to another. */
export function BottomSheetSwitcher(props: BottomSheetSwitcherProps) {
  const [isNeeded, setIsNeeded] = useState(false)
  if (props.activeSheet !== null && !isNeeded) setIsNeeded(true)
  return (
    isNeeded && (
      <Suspense fallback={null}>
        <SheetSwitcher {...props} />
      </Suspense>
    )
  )
}
