import { createContext } from 'react'
import type { ControlSize } from '../../hooks/size.ts'
import type { InputStatus } from '../../input/use-input-status-icon.tsx'

/** What a radio list tells its items. */
interface RadioListSettings {
  name: string
  /** The chosen item; the empty text while there is none. */
  value: string
  onChange: (value: string) => void
  isDisabled: boolean
  hasDisabledMessage: boolean
  isRequired: boolean
  size: ControlSize
  status?: InputStatus
}

export const RadioListContext = createContext<RadioListSettings | undefined>(undefined)
