import { createContext } from 'react'

/** What a checkbox list tells the checkboxes inside it. */
interface CheckboxListSettings {
  /** The values of the ticked items; absent when each item is ticked on its own account. */
  value?: readonly string[]
  onChange?: (nextValues: string[], toggledValue: string) => void
  isDisabled: boolean
  isReadOnly: boolean
  /** The item whose change is under way. */
  loadingValue?: string
  hasDisabledMessage: boolean
}

export const CheckboxListContext = createContext<CheckboxListSettings | undefined>(undefined)
