import { useEffect } from 'react'
import { useLatest } from '../../kit/index.ts'
import { type CommandRegistration, registerCommand } from './palette-registry.ts'
import { useKeyboardShortcutsStore } from './shortcuts-store.ts'

/** Runs the command by its key and from the palette, while the caller is mounted and `enabled`. */
export function useCommandHandler(commandId: string, handler: () => void, enabled = true): void {
  const latest = useLatest(handler)
  useEffect(() => {
    if (!enabled) return undefined
    const run = () => latest.current()
    const { registerHandler, unregisterHandler } = useKeyboardShortcutsStore.getState()
    registerHandler(commandId, run)
    const takeFromPalette = registerCommand(commandId, { run })
    return () => {
      unregisterHandler(commandId)
      takeFromPalette()
    }
  }, [commandId, enabled, latest])
}

/** For the palette alone. The functions must be stable: a new one registers the command anew. */
export function useRegisteredCommand(
  commandId: string,
  run: () => void,
  {
    isAvailable,
    unavailableReasonKey,
    enabled = true,
  }: Omit<CommandRegistration, 'run'> & { enabled?: boolean } = {},
): void {
  useEffect(() => {
    if (!enabled) return undefined
    return registerCommand(commandId, { run, isAvailable, unavailableReasonKey })
  }, [commandId, run, isAvailable, unavailableReasonKey, enabled])
}
