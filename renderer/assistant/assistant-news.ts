import type { CustomEventName, CustomEvents } from '../../shared/assistant/custom-events.ts'

type Listener = (name: CustomEventName, value: unknown) => void
const listeners = new Set<Listener>()

/** Hears what tools say while they work, whether or not the pane is open. Nothing may depend on it. */
export function onAssistantNews<Name extends CustomEventName>(
  name: Name,
  listener: (value: CustomEvents[Name]) => void,
): () => void {
  const hear: Listener = (said, value) => {
    if (said === name) listener(value as CustomEvents[Name])
  }
  listeners.add(hear)
  return () => void listeners.delete(hear)
}

export function announceAssistantNews(name: CustomEventName, value: unknown): void {
  for (const listener of listeners) listener(name, value)
}
