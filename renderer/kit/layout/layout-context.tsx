import { createContext, type ReactNode } from 'react'

/** Which slots the layout around a component has. */
interface LayoutSlots {
  hasHeader: boolean
  hasFooter: boolean
  hasStart: boolean
  hasEnd: boolean
}

type LayoutArea = 'header' | 'start' | 'content' | 'end' | 'footer'

export const LayoutSlotsContext = createContext<LayoutSlots>({
  hasHeader: false,
  hasFooter: false,
  hasStart: false,
  hasEnd: false,
})

/** Whether headers and footers show their divider when they do not say so themselves. */
export const LayoutDividerContext = createContext(false)

/** The slot that a component stands in; a component may look different in a panel than in the content. */
const LayoutAreaContext = createContext<LayoutArea | undefined>(undefined)

export function Area({ name, children }: { name: LayoutArea; children: ReactNode }) {
  return <LayoutAreaContext value={name}>{children}</LayoutAreaContext>
}
