import { createContext, use, type ComponentType } from 'react'
import type { BottomSheetProps } from '../sheet/bottom-sheet-props.ts'
import type { SheetPhase } from './sheet-stack.ts'

export interface RegisteredSheet extends Pick<BottomSheetProps, 'label' | 'finalFocusRef'> {
  panel: HTMLElement
  purpose: NonNullable<BottomSheetProps['purpose']>
}

/** What a switcher tells the sheets in it, and hears from them. It moves a sheet that lies beneath another by
 * `--_sheet-alignment` of the panel. */
export interface SheetSwitcher {
  /** Draws one of the sheets. It comes with the switcher, so that it is not loaded without one. */
  Item: ComponentType<BottomSheetProps & { switcher: SheetSwitcher }>
  /** With a scrim the sheets hold focus and the page. */
  hasScrim: boolean
  getPhase: (sheetId: string) => SheetPhase
  /** Answers the function that takes the sheet back. */
  registerSheet: (sheetId: string, sheet: RegisteredSheet) => () => void
  onMotionStart: (sheetId: string, phase: 'entering') => void
  onMotionEnd: (sheetId: string, phase: SheetPhase) => void
  onScrimOpacityChange: (sheetId: string, opacity: number) => void
  /** Leaves no sheet in use. */
  close: () => void
}

export const SheetSwitcherContext = createContext<SheetSwitcher | undefined>(undefined)

export function useSheetSwitcher(): SheetSwitcher | undefined {
  return use(SheetSwitcherContext)
}
