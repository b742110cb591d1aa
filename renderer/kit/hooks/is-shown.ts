import type { ReactNode } from 'react'

/** Whether content draws anything. A count of 0 does. */
export function isShown(content: ReactNode): boolean {
  return content !== undefined && content !== null && typeof content !== 'boolean' && content !== ''
}
