/**
 * Without ports to hand over, it resolves only once the backend has started.
 */
export function startLocalBackend(options: {
  folder: string
  env?: NodeJS.ProcessEnv
}): Promise<{ addresses: Record<string, string>; hasStarted: Promise<unknown>; stop(): Promise<void> }>
