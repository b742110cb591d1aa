import { createContext } from 'react'
import type { ControlSize } from '../../hooks/size.ts'

/** What a segmented control tells its items. */
export interface SegmentedControlSettings {
  value: string
  onChange: (value: string) => void
  size: ControlSize
  /** "fill" shares the width out among the items. */
  layout: 'hug' | 'fill'
  /** Raised out of a filled strip, or marked by a line under it. */
  variant: 'raised' | 'underline'
  isDisabled: boolean
  hasDisabledMessage: boolean
}

export const SegmentedControlContext = createContext<SegmentedControlSettings | undefined>(undefined)
