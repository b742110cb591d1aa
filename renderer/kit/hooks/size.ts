import { createContext, use } from 'react'

export type ControlSize = 'sm' | 'md' | 'lg'

const SizeContext = createContext<ControlSize | undefined>(undefined)

/** Gives every control below it a size, unless the control has its own. */
export const SizeProvider = SizeContext.Provider

/** A control's size: its own, else that of the nearest provider, else the fallback. */
export function useSize(size: ControlSize | undefined, fallback: ControlSize = 'md'): ControlSize {
  const provided = use(SizeContext)
  return size ?? provided ?? fallback
}
