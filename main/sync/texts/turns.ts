import { setImmediate as nextTurn } from 'node:timers/promises'

/** Lets one after the other do its work, and the rest of the program in between. */
export function takeTurns(): <T>(work: () => Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve()
  return (work) => {
    const result = last.then(work)
    last = result.then(
      () => nextTurn(),
      () => nextTurn(),
    )
    return result
  }
}
