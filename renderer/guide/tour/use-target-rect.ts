/*
 * Follows the target of a tour's step from frame to frame and reports its element and box, or that
 * it is missing. State is set when the element or its box has changed, so a target at rest causes
 * no renders. Once it is reported missing, the loop stops until the target, the key or the
 * patience changes.
 */
import { useEffect, useState } from 'react'
import { findTourTarget, type TourTarget } from '../../shell/index.ts'
import type { Rect } from './place-tooltip.ts'

/** How long something may take to come. */
export const MOUNT_WAIT_MS = 3000

export type TargetRect =
  | { status: 'pending' | 'missing'; element?: undefined; rect?: undefined }
  | { status: 'found'; element: HTMLElement; rect: Rect }

const PENDING: TargetRect = { status: 'pending' }

/** Where the target of a tour's step is, from frame to frame. `resolveKey` tells steps with the same target apart. */
export function useTargetRect(
  target: TourTarget | undefined,
  resolveKey: number,
  patienceMs = MOUNT_WAIT_MS,
): TargetRect {
  const key = `${target} ${resolveKey}`
  const [found, setFound] = useState<{ key: string; value: TargetRect }>()
  useEffect(() => {
    if (!target) return undefined
    const startedAt = performance.now()
    let frame = 0
    let last: HTMLElement | undefined
    let lastBox = ''
    const look = () => {
      const element = findTourTarget(target)
      // Time counts from the start of the step, not from the last sighting: a target that goes
      // after that is missing at once, while one that goes sooner keeps its last box until then.
      if (!element && performance.now() - startedAt >= patienceMs) {
        setFound({ key, value: { status: 'missing' } })
        return
      }
      if (element) {
        // Just at the first sighting, so that the author can scroll away afterwards.
        if (!last) element.scrollIntoView({ block: 'nearest', inline: 'nearest' })
        // A control stands for its whole field.
        const { x, y, width, height } = (element.closest('.velmor-field') ?? element).getBoundingClientRect()
        const box = [x, y, width, height].join()
        if (element !== last || box !== lastBox)
          setFound({ key, value: { status: 'found', element, rect: { x, y, width, height } } })
        last = element
        lastBox = box
      }
      frame = requestAnimationFrame(look)
    }
    look()
    return () => cancelAnimationFrame(frame)
  }, [target, key, patienceMs])
  // Right after a change of step the state still holds the old result; its key no longer matches,
  // so the old box isn't taken for the new target's.
  return found?.key === key ? found.value : PENDING
}
