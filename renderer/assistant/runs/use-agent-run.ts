/*
 * Connects React components to the registry found in the context. The selector hook asks for the
 * conversation to be loaded once mounted, listens to it, and reads its snapshot through `select`;
 * `useAgentRun` is the same with the whole snapshot.
 */
import { createContext, useCallback, useContext, useEffect, useSyncExternalStore } from 'react'
import type { AgentRunRegistry } from './agent-run-registry.ts'
import { type AgentRunSnapshot, NO_SESSION_SNAPSHOT } from './snapshot.ts'

export const AgentRunRegistryContext = createContext<AgentRunRegistry | null>(null)

export function useAgentRunRegistry(): AgentRunRegistry {
  const registry = useContext(AgentRunRegistryContext)
  if (!registry) throw new Error('useAgentRunRegistry must be used within an AgentRunRegistryProvider')
  return registry
}

/** What `select` takes from the conversation; draws anew only when that is another value. */
export function useAgentRunSelector<Value>(
  sessionId: string | null,
  select: (snapshot: AgentRunSnapshot) => Value,
): Value {
  const registry = useAgentRunRegistry()
  // Kept the same between renders, since React subscribes anew whenever it is given another
  // function.
  const subscribe = useCallback(
    (listener: () => void) => (sessionId === null ? () => {} : registry.subscribe(sessionId, listener)),
    [registry, sessionId],
  )
  useEffect(() => {
    // A failure shows in the snapshot.
    if (sessionId !== null) registry.ensureSession(sessionId).catch(() => {})
  }, [registry, sessionId])
  // React compares results by identity, so `select` must not build a new object on each call for
  // an unchanged snapshot.
  return useSyncExternalStore(subscribe, () =>
    select(sessionId === null ? NO_SESSION_SNAPSHOT : registry.getSnapshot(sessionId)),
  )
}

export const useAgentRun = (sessionId: string | null): AgentRunSnapshot =>
  useAgentRunSelector(sessionId, (snapshot) => snapshot)
