import { useRef, useState, type PointerEvent, type RefObject } from 'react'
import { fractionAt } from './geometry.ts'
import { isSame, moveThumb, type SliderScale, type SliderValues } from './values.ts'

interface SliderDragOptions {
  areaRef: RefObject<HTMLElement | null>
  isVertical: boolean
  isDisabled: boolean
  scale: SliderScale
  values: SliderValues
  onChange: (values: SliderValues) => void
  onChangeEnd: (values: SliderValues) => void
}

interface Drag {
  thumb: number
  from: SliderValues
  reached: SliderValues
  /** How far from the thumb's centre the pointer took hold, as a value: the thumb must not jump to it. */
  grip: number
}

/**
 * Moves a thumb with the pointer. A press on the track takes the nearer thumb along. What the drag has reached
 * is shown even when the owner waits for its end; a cancelled drag goes back to where it began.
 */
export function useSliderDrag({
  areaRef,
  isVertical,
  isDisabled,
  scale,
  values,
  onChange,
  onChangeEnd,
}: SliderDragOptions) {
  const drag = useRef<Drag>(undefined)
  const [shown, setShown] = useState<Pick<Drag, 'thumb' | 'reached'>>()

  function valueAt({ clientX, clientY }: PointerEvent): number {
    const area = areaRef.current
    if (!area) return scale.min
    const { left, right, bottom, width, height } = area.getBoundingClientRect()
    const isRightToLeft = getComputedStyle(area).direction === 'rtl'
    const offset = isVertical ? bottom - clientY : isRightToLeft ? right - clientX : clientX - left
    return scale.min + fractionAt(offset, isVertical ? height : width) * (scale.max - scale.min)
  }

  function reach(next: SliderValues) {
    const current = drag.current
    if (!current || isSame(next, current.reached)) return
    current.reached = next
    setShown({ thumb: current.thumb, reached: next })
    onChange(next)
  }

  function follow(event: PointerEvent) {
    const current = drag.current
    if (current) {
      reach(moveThumb(current.from, current.thumb, valueAt(event) - current.grip, scale))
    }
  }

  function end() {
    const current = drag.current
    drag.current = undefined
    setShown(undefined)
    return current
  }

  function cancel() {
    if (!drag.current) return
    reach(drag.current.from)
    end()
  }

  return {
    /** The thumb in the author's hand, and the values to show. */
    draggedThumb: shown?.thumb,
    shownValues: shown?.reached ?? values,
    cancel,
    pointerProps: {
      onPointerDown(event: PointerEvent<HTMLElement>) {
        if (isDisabled || event.button !== 0) return
        // Neither the text around it is selected nor focus lost.
        event.preventDefault()
        const pressed = valueAt(event)
        const held = event.target instanceof Element ? event.target.closest('[data-thumb]') : null
        const thumb = held ? Number(held.getAttribute('data-thumb')) : nearestThumb(values, pressed)
        const grip = held ? pressed - (values[thumb] ?? pressed) : 0
        drag.current = { thumb, from: values, reached: values, grip }
        setShown({ thumb, reached: values })
        areaRef.current?.setPointerCapture(event.pointerId)
        areaRef.current?.querySelector<HTMLElement>(`[data-thumb="${thumb}"]`)?.focus()
        follow(event)
      },
      onPointerMove: follow,
      onPointerUp() {
        const ended = end()
        if (ended && !isSame(ended.from, ended.reached)) onChangeEnd(ended.reached)
      },
      onPointerCancel: cancel,
    },
  }
}

/** Of two thumbs at one place, the one that can go towards the pointer. */
function nearestThumb([low, high]: SliderValues, pressed: number): number {
  if (high === undefined) return 0
  if (low === high) return pressed < low ? 0 : 1
  return Math.abs(pressed - low) <= Math.abs(pressed - high) ? 0 : 1
}
