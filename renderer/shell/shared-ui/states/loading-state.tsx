/*
 * Puts a spinner beside its children in a status region; the spinner is hidden from assistive
 * technology, so the children must say what loads.
 */
import type { ReactNode } from 'react'
import { Spinner } from '../../../kit/index.ts'

export function LoadingState({ children }: { children: ReactNode }) {
  return (
    <div role="status" className="flex items-center gap-2 wrap-anywhere text-(--color-text-secondary)">
      <span aria-hidden="true" className="flex">
        <Spinner shade="subtle" />
      </span>
      {children}
    </div>
  )
}
