import { createContext, useContext } from 'react'
import type { ControlSize } from '../../hooks/size.ts'

interface TabListSettings {
  value: string
  onChange: (value: string) => void
  size: ControlSize
  /** "fill" shares the width out among the tabs. */
  layout: 'hug' | 'fill'
  /** "tabs" swaps panels in place; "navigation" leads to views, perhaps by links. */
  pattern: 'tabs' | 'navigation'
}

export const TabListContext = createContext<TabListSettings | undefined>(undefined)

export function useTabList(): TabListSettings {
  const settings = useContext(TabListContext)
  if (!settings) throw new Error('Tab must be used within a TabList')
  return settings
}
