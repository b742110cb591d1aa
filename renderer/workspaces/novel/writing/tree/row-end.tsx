import type { ReactNode } from 'react'
import { cn } from '../../../../shell/index.ts'

/** What can be done with a row, shown at its end while the author is there. */
export function RowEnd({ isShown = false, children }: { isShown?: boolean; children: ReactNode }) {
  return (
    <div
      className={cn(
        'absolute end-1 bottom-0.5 opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 has-aria-expanded:opacity-100',
        isShown && 'opacity-100',
      )}
    >
      {children}
    </div>
  )
}
