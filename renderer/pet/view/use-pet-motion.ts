/*
 * Decides whether the pet may move and which small gesture it makes while idle. The first hook
 * follows the reduced motion setting and the visibility of the page; the second runs two timers
 * that start each other, a long wait and a short gesture. The caller joins the two by passing
 * isActive.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { PET_GESTURES, type PetGesture } from '../drawing/poses.ts'
import type { PetId } from '../preferences.ts'

const REDUCED = '(prefers-reduced-motion: reduce)'

function subscribe(listener: () => void): () => void {
  const query = matchMedia(REDUCED)
  query.addEventListener('change', listener)
  document.addEventListener('visibilitychange', listener)
  return () => {
    query.removeEventListener('change', listener)
    document.removeEventListener('visibilitychange', listener)
  }
}

/** Whether anything may move. */
export const usePetMotion = (): boolean =>
  useSyncExternalStore(
    subscribe,
    () => document.visibilityState === 'visible' && !matchMedia(REDUCED).matches,
  )

const WAIT_MS = { least: 20_000, more: 25_000 }
const GESTURE_MS = 2800

/** What the animal does now and then, when there is nothing else to do. Never the same twice in a row. */
export function usePetIdleAction(isActive: boolean, character: PetId): PetGesture | undefined {
  // Activity and character in one value, so a change of either restarts the effect and clears its
  // timer.
  const cycle = isActive ? character : undefined
  const [shown, setShown] = useState<{ cycle: typeof cycle; gesture: PetGesture }>()
  useEffect(() => {
    if (!cycle) return undefined
    let last: PetGesture | undefined
    let timer: ReturnType<typeof setTimeout>
    const wait = () => {
      setShown(undefined)
      // Between 20 and 45 seconds.
      timer = setTimeout(begin, WAIT_MS.least + Math.random() * WAIT_MS.more)
    }
    const begin = () => {
      // At first last is undefined, so every gesture can be drawn.
      const others = PET_GESTURES.filter((gesture) => gesture !== last)
      last = others[Math.floor(Math.random() * others.length)] ?? others[0]!
      setShown({ cycle, gesture: last })
      timer = setTimeout(wait, GESTURE_MS)
    }
    wait()
    return () => clearTimeout(timer)
  }, [cycle])
  // State from an earlier cycle can outlive it by a render; the comparison keeps a cat's gesture
  // from being shown on a rabbit.
  return shown && shown.cycle === cycle ? shown.gesture : undefined
}
