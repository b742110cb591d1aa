import type { ReactNode } from 'react'
import { StatusMessage } from './status-message.tsx'

/** Wherever something has failed: what it was, and the way on. */
export const ErrorState = ({ children, action }: { children: ReactNode; action?: ReactNode }) => (
  <StatusMessage tone="error" action={action}>
    {children}
  </StatusMessage>
)
