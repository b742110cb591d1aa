import type { ReactNode } from 'react'

/** In place of what could not be shown: what failed, and the way to try again. */
export function ErrorState({ children, action }: { children: ReactNode; action?: ReactNode }) {
  return (
    <div role="alert" className="flex flex-wrap items-center gap-3">
      <span className="wrap-anywhere text-(--color-text-error)">{children}</span>
      {action}
    </div>
  )
}
