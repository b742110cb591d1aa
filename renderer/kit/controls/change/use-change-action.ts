import { startTransition, useOptimistic, type SyntheticEvent } from 'react'

export interface ChangeActions<Value, Event> {
  onChange?: (value: Value, event: Event) => void
  /** Work that the change starts. The control shows the new value at once and the owner's again when it ends. */
  changeAction?: (value: Value, event: Event) => void | Promise<void>
}

/** Runs work as a transition, in which the shown value holds until the work has ended. */
export type StartWork = (work: () => Promise<void>) => void

/** The value that a control shows, and how it reports a change of it. An `onChange` that prevents the event's
 * default holds the action back. */
export function useChangeAction<Value, Event extends SyntheticEvent>(
  value: Value,
  { onChange, changeAction }: ChangeActions<Value, Event>,
  start: StartWork = startTransition,
) {
  const [shown, setShown] = useOptimistic(value)
  return {
    shown,
    isPending: !Object.is(shown, value),
    change: (next: Value, event: Event) => {
      onChange?.(next, event)
      if (!changeAction || event.defaultPrevented) return
      start(async () => {
        setShown(next)
        await changeAction(next, event)
      })
    },
  }
}
