/*
 * Hands the run down through React context; the default is null, so reading it outside a provider
 * throws.
 */
import { createContext, useContext } from 'react'
import type { RunIdentity } from '../../../../shared/assistant/index.ts'

/** The run whose cards these are. */
export const RunContext = createContext<RunIdentity | null>(null)

export function useRunIdentity(): RunIdentity {
  const run = useContext(RunContext)
  if (!run) throw new Error('useRunIdentity must be used within a RunContext')
  return run
}
