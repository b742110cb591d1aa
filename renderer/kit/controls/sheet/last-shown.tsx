import { memo, type ReactNode } from 'react'

/** Draws what a sheet held when it closed, for as long as it is on its way out. Its owner may have emptied or
 * changed it by then. */
export const LastShown = memo(
  function LastShown({ children }: { isOpen: boolean; children: ReactNode }) {
    return children
  },
  (_last, next) => !next.isOpen,
)
