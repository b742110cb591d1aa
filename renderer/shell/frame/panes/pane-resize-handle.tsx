import { type RefObject, useRef } from 'react'
import { cn } from '../../cn.ts'
import { clamp } from './pane-widths.ts'
import { usePanelResize } from './use-panel-resize.ts'

interface PaneResizeHandleProps {
  label: string
  /** The edge of the pane on which the handle stands. */
  edge: 'start' | 'end'
  /** Where the handle doesn't stand in the pane itself. */
  pane?: RefObject<HTMLElement | null>
  /** As its author has made it. A narrow window may show it narrower. */
  width: number
  limits: { min: number; max: number }
  /** What the window has for it, beside what else must stay. */
  getRoom?: (shownWidth: number) => number
  keyboardStep?: number
  /** Shows a width for now; null takes it away. Called at most once a frame, so it must not draw the page anew. */
  onPreview: (width: number | null) => void
  onResize: (width: number) => void
}

/** Where a custom property says how wide a pane is: none, once the preview is over. */
export const previewWidth = (element: HTMLElement | null | undefined, name: string, width: number | null) =>
  element?.style.setProperty(name, width === null ? null : `${width}px`)

/** A line between two panes: seven pixels to catch, two to see. */
export function PaneResizeHandle({
  label,
  edge,
  pane,
  width,
  limits,
  getRoom = () => limits.max,
  keyboardStep,
  onPreview,
  onResize,
}: PaneResizeHandleProps) {
  const handle = useRef<HTMLDivElement>(null)
  const getWidth = () =>
    (pane ? pane.current : handle.current?.offsetParent)?.getBoundingClientRect().width || width
  const { dragging, ...handlers } = usePanelResize({
    getWidth,
    getBounds: () => ({ min: limits.min, max: clamp(getRoom(getWidth()), limits.min, limits.max) }),
    direction: edge === 'end' ? 1 : -1,
    keyboardStep,
    onPreview,
    onCommit: onResize,
    onPreviewEnd: () => onPreview(null),
  })
  return (
    <div
      ref={handle}
      role="separator"
      aria-label={label}
      aria-orientation="vertical"
      aria-valuenow={Math.round(width)}
      aria-valuemin={limits.min}
      aria-valuemax={limits.max}
      // Arrow keys move it.
      tabIndex={0}
      data-resizing={dragging || undefined}
      {...handlers}
      className={cn(
        'group absolute inset-y-0 z-10 flex w-[7px] cursor-col-resize touch-none justify-center -outline-offset-2 select-none',
        edge === 'end' ? '-end-[3.5px]' : '-start-[3.5px]',
      )}
    >
      <span
        className={cn(
          'h-full w-0.5 transition-colors duration-(--duration-fast) group-hover:bg-(--color-accent)',
          dragging && 'bg-(--color-accent)',
        )}
      />
    </div>
  )
}
