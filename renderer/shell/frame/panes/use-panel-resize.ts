import { type KeyboardEvent, type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { clamp } from './pane-widths.ts'

interface PanelResizeOptions {
  /** The width on screen, from which a drag starts. */
  getWidth: () => number
  getBounds: () => { min: number; max: number }
  /** 1 when dragging to the right widens the panel, -1 when it narrows it. */
  direction?: 1 | -1
  keyboardStep?: number
  /** Shows a width for now; called at most once a frame, so it must not draw the page anew. */
  onPreview: (width: number) => void
  onCommit: (width: number) => void
  /** Takes the preview away, however it ended: from now on the panel has the width that was last committed. */
  onPreviewEnd?: () => void
}

interface Drag {
  startX: number
  startWidth: number
  nextWidth: number
  frame: number | undefined
  min: number
  max: number
}

/** The pointer and the keys for the handle at a panel's edge. Escape, or a lost pointer, gives the width back. */
export function usePanelResize(options: PanelResizeOptions) {
  const [dragging, setDragging] = useState(false)
  const drag = useRef<Drag>(null)
  const latest = useRef(options)
  useLayoutEffect(() => {
    latest.current = options
  })

  const widthAt = ({ startX, startWidth, min, max }: Drag, x: number) =>
    clamp(startWidth + (latest.current.direction ?? 1) * (x - startX), min, max)

  function finish(isCancelled: boolean) {
    const ended = drag.current
    if (!ended) return
    drag.current = null
    if (ended.frame !== undefined) cancelAnimationFrame(ended.frame)
    const width = isCancelled ? ended.startWidth : ended.nextWidth
    latest.current.onPreview(width)
    setDragging(false)
    if (width !== ended.startWidth) latest.current.onCommit(width)
  }

  useEffect(
    () => () => {
      const { current } = drag
      if (!current) return
      drag.current = null
      if (current.frame !== undefined) cancelAnimationFrame(current.frame)
      latest.current.onPreview(current.startWidth)
    },
    [],
  )

  // A drag can end in many ways; each of them ends the preview.
  useEffect(() => (dragging ? () => latest.current.onPreviewEnd?.() : undefined), [dragging])

  return {
    dragging,
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (event.button !== 0 || drag.current) return
      const handle = event.currentTarget
      handle.focus({ preventScroll: true })
      handle.setPointerCapture(event.pointerId)
      const width = options.getWidth()
      const bounds = options.getBounds()
      drag.current = {
        startX: event.clientX,
        startWidth: width,
        nextWidth: width,
        frame: undefined,
        ...bounds,
      }
      setDragging(true)
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      const { current } = drag
      if (!current) return
      current.nextWidth = widthAt(current, event.clientX)
      current.frame ??= requestAnimationFrame(() => {
        current.frame = undefined
        latest.current.onPreview(current.nextWidth)
      })
    },
    onPointerUp(event: PointerEvent<HTMLElement>) {
      const { current } = drag
      if (!current) return
      current.nextWidth = widthAt(current, event.clientX)
      finish(false)
    },
    onPointerCancel: () => finish(true),
    onLostPointerCapture: () => finish(true),
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      if (drag.current) {
        if (event.key !== 'Escape') return
        event.preventDefault()
        finish(true)
        return
      }
      const { min, max } = options.getBounds()
      const step = (options.keyboardStep ?? 20) * (options.direction ?? 1)
      const wanted: Partial<Record<string, () => number>> = {
        ArrowLeft: () => options.getWidth() - step,
        ArrowRight: () => options.getWidth() + step,
        Home: () => min,
        End: () => max,
      }
      const next = wanted[event.key]?.()
      if (next === undefined) return
      event.preventDefault()
      const width = clamp(next, min, max)
      options.onPreview(width)
      options.onCommit(width)
      options.onPreviewEnd?.()
    },
  }
}
