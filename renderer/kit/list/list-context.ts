import { createContext } from 'react'
import type { ItemDensity } from './item.tsx'

/** What a list tells its rows. A row outside any list has these defaults. */
export interface ListSettings {
  density: ItemDensity
  hasDividers: boolean
  listStyle: 'none' | 'disc' | 'circle' | 'decimal'
}

export const ListContext = createContext<ListSettings>({
  density: 'balanced',
  hasDividers: false,
  listStyle: 'none',
})
