import type { ReactNode, RefObject } from 'react'
// Stands in until the kit's tooltip is in the tree.
export function Tooltip(_: {
  anchorRef: RefObject<HTMLElement | null>
  placement?: string
  content: ReactNode
}) {
  return null
}
